// Files that change in place, as they last came from the network.
import { isRecord } from '../core/foreign-json.ts';

export interface AppStore {
  read(key: string): Promise<Response | undefined>;
  /** Takes the body of the answer. An older edition never replaces a newer one. */
  put(key: string, answer: Response, hasEditions?: boolean): Promise<void>;
  remove(key: string): Promise<void>;
  list(): Promise<readonly string[]>;
}

/** When a file says that it was made, in ms; NaN where it doesn't. */
async function madeMs(answer: Response | undefined): Promise<number> {
  try {
    const file: unknown = await answer?.json();
    return Date.parse(String(isRecord(file) ? file.generated : undefined));
  } catch {
    return Number.NaN;
  }
}

export function createAppStore(
  open: () => Promise<Cache>,
  putFile: (cache: Cache, key: string, answer: Response) => Promise<void>,
): AppStore {
  /** The last write under each key: the next waits for it, since it may have to compare. */
  const writes = new Map<string, Promise<void>>();

  async function write(key: string, answer: Response, hasEditions: boolean): Promise<void> {
    const cache = await open();
    if (hasEditions) {
      const [ownMs, savedMs] = await Promise.all([
        madeMs(answer.clone()),
        madeMs(await cache.match(key)),
      ]);
      if (ownMs < savedMs) return;
    }
    await putFile(cache, key, answer);
  }

  return {
    read: async (key) => (await open()).match(key),
    async put(key, answer, hasEditions = false) {
      const writing = (writes.get(key) ?? Promise.resolve())
        .catch(() => {})
        .then(() => write(key, answer, hasEditions));
      writes.set(key, writing);
      try {
        await writing;
      } finally {
        if (writes.get(key) === writing) writes.delete(key);
      }
    },
    async remove(key) {
      await (await open()).delete(key);
    },
    list: async () => (await (await open()).keys()).map(({ url }) => url),
  };
}
