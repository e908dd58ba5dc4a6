// Files that never change, kept within a budget of bytes: the longest unused go first.
import { loadOnce } from '../core/load-once.ts';
import { type MakeRoom, putWithRoom } from './full-device.ts';

/** Stored beside the files themselves, under an address that no request can have. */
const INDEX_URL = 'https://store.invalid/field-index';
/** Each use changes the order, and a new picture uses hundreds of files of the thousands that are listed. */
const SAVE_MS = 5000;

export interface BoundedStore {
  /** Counts as a use. */
  read(url: string): Promise<Response | undefined>;
  /** Takes the body of the answer. */
  put(url: string, answer: Response): Promise<void>;
  remove(url: string): Promise<void>;
  /** The longest unused go, for what a full device would not take otherwise. */
  makeRoom: MakeRoom;
  /** What it holds now. */
  size(): Promise<{ files: number; bytes: number }>;
}

export interface BoundedStoreParts {
  open(): Promise<Cache>;
  readonly limitBytes: number;
  pause(waitMs: number): Promise<void>;
  /** The worker must live until this has ended. */
  hold(work: Promise<unknown>): void;
  /** Where the store's own files are too dear. */
  makeRoom?: MakeRoom;
  /** Told of each file that had to go. */
  evicted?(): void;
}

export function createBoundedStore(parts: BoundedStoreParts): BoundedStore {
  let isSaving = false;
  let total = 0;
  /** Read since the index was last put in order: a page that starts must not wait for that. */
  const used = new Set<string>();

  /** Sizes in bytes by address, in the order of use. */
  const getIndex = loadOnce(readIndex);

  async function readIndex(): Promise<Map<string, number>> {
    const cache = await parts.open();
    const keys = (await cache.keys()).map(({ url }) => url).filter((url) => url !== INDEX_URL);
    const stored = new Set(keys);
    const index = new Map((await savedRows(cache)).filter(([url]) => stored.has(url)));
    // Stored, but the worker ended before its index was.
    for (const url of keys) if (!index.has(url)) index.set(url, await sizeOf(cache, url));
    total = 0;
    for (const bytes of index.values()) total += bytes;
    return index;
  }

  function saveSoon(): void {
    if (isSaving) return;
    isSaving = true;
    parts.hold(saveLater().catch(() => {})); // what is stored tells as much, but for its order
  }

  async function saveLater(): Promise<void> {
    await parts.pause(SAVE_MS);
    isSaving = false;
    const index = await getIndex();
    sortUsed(index);
    const headers = { 'content-type': 'application/json' };
    const text = JSON.stringify([...index]);
    await (await parts.open()).put(INDEX_URL, new Response(text, { headers }));
  }

  function sortUsed(index: Map<string, number>): void {
    for (const url of used) {
      const bytes = index.get(url);
      if (bytes === undefined) continue;
      index.delete(url);
      index.set(url, bytes);
    }
    used.clear();
  }

  function forget(index: Map<string, number>, url: string): void {
    total -= index.get(url) ?? 0;
    index.delete(url);
  }

  async function trim(
    cache: Cache,
    index: Map<string, number>,
    newest: string,
    limitBytes = parts.limitBytes,
  ): Promise<void> {
    // A map may be changed while it is walked through.
    for (const url of index.keys()) {
      if (total <= limitBytes) return;
      if (url === newest) continue;
      forget(index, url);
      parts.evicted?.();
      await cache.delete(url);
    }
  }

  async function makeRoom(bytes: number): Promise<void> {
    const index = await getIndex();
    sortUsed(index);
    await trim(await parts.open(), index, '', total - bytes);
  }

  return {
    async read(url) {
      const answer = await (await parts.open()).match(url);
      if (answer) {
        used.delete(url);
        used.add(url);
        saveSoon();
      }
      return answer;
    },

    async put(url, answer) {
      const index = await getIndex();
      const cache = await parts.open();
      await putWithRoom(cache, url, answer, parts.makeRoom ?? makeRoom);
      const bytes = await sizeOf(cache, url);
      sortUsed(index);
      forget(index, url);
      index.set(url, bytes);
      total += bytes;
      await trim(cache, index, url);
      saveSoon();
    },

    makeRoom,

    async remove(url) {
      const index = await getIndex();
      await (await parts.open()).delete(url);
      forget(index, url);
      saveSoon();
    },

    async size() {
      return { files: (await getIndex()).size, bytes: total };
    },
  };
}

/** An unreadable index counts as none: the files themselves tell their sizes. */
async function savedRows(cache: Cache): Promise<(readonly [string, number])[]> {
  try {
    const rows = (await (await cache.match(INDEX_URL))?.json()) as unknown;
    if (!Array.isArray(rows)) return [];
    return rows.filter(
      (row): row is [string, number] =>
        Array.isArray(row) && typeof row[0] === 'string' && Number.isFinite(row[1]),
    );
  } catch {
    return [];
  }
}

async function sizeOf(cache: Cache, url: string): Promise<number> {
  const answer = await cache.match(url);
  return Number(answer?.headers.get('content-length')) || ((await answer?.blob())?.size ?? 0);
}
