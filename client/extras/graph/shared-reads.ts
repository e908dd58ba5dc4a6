// The map, lists, pages and opened tours ask for the same files of the tours' network. Each is downloaded once for all.
import { LRU } from '../../core/net/lru.ts';
import { isStale } from '../../core/net/scheduler.ts';

/** By their addresses. Some are large: those that nobody has come back to for long are read anew. */
const files = new LRU<object>(60);

/** The same way of reading, for files that others may have read. What failed is asked for anew. */
export const sharing =
  <How extends unknown[]>(read: (url: string, ...how: How) => Promise<unknown>) =>
  async (url: string, ...how: How): Promise<unknown> => {
    let isOwn = false;
    const load = () =>
      files.load(url, () => {
        isOwn = true;
        return read(url, ...how) as Promise<object>;
      });
    try {
      return await load();
    } catch (error) {
      // Whoever began to read it has moved on.
      if (isOwn || !isStale(error)) throw error;
      return load();
    }
  };
