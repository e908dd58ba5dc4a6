// Reads the indexes that tell which files a save needs.
import { isUnpublished } from './download.ts';
import type { PlanReader } from './plan/save-plan.ts';
import type { SavesStore } from './saves-env.ts';

/** From the phone's copy where there is one, so that a plan can be made without a network. */
export async function fetchJSONVia(store: SavesStore, url: string): Promise<unknown> {
  return jsonOf(await store.fetch(url, { cache: 'no-cache' }));
}

async function jsonOf(answer: Response): Promise<unknown> {
  if (answer.ok) return answer.json();
  throw Object.assign(new Error(`HTTP ${answer.status}`), { status: answer.status });
}

export interface CountingReader extends PlanReader {
  /** Indexes that may be there, but could not be read: their files are not in the plan. */
  readonly unread: number;
}

/** Yesterday's copy of an index doesn't know today's files: those that change are asked for anew. */
export function freshReader(store: SavesStore): CountingReader {
  let unread = 0;
  const fromNetwork = async (url: string) =>
    jsonOf(await store.netFetch(url, { cache: 'no-cache' }));
  return {
    get unread() {
      return unread;
    },
    async fetchJSON(url) {
      try {
        if (store.get(url)?.mut && !store.forced) {
          return await fromNetwork(url).catch(() => fetchJSONVia(store, url));
        }
        return await fetchJSONVia(store, url);
      } catch (error) {
        if (!isUnpublished((error as { status?: number }).status ?? 0)) unread++;
        throw error;
      }
    },
  };
}
