// Files that never change, kept within budgets of bytes: the longest unused go first.
import { loadOnce } from '../core/load-once.ts';
import type { MakeRoom, Put } from './full-device.ts';

/** Stored beside the files themselves, under an address that no request can have. */
const INDEX_URL = 'https://store.invalid/field-index';
/** Each use changes the order, and a new picture uses hundreds of files of the thousands that are listed. */
const SAVE_MS = 5000;

/** Files that have a budget of their own. */
export interface Share<Kind> {
  readonly limitBytes: number;
  /** So much of it stays, however full the device is. */
  readonly leastBytes?: number;
  /** All files of a kind go before those of the next one. */
  readonly kinds: readonly Kind[];
}

export interface BoundedStore {
  /** Counts as a use. */
  read(url: string): Promise<Response | undefined>;
  /** Takes the body of the answer. */
  put(url: string, answer: Response): Promise<void>;
  remove(url: string): Promise<void>;
  /** The addresses of all its files. */
  list(): Promise<readonly string[]>;
  /** For files of other stores that a full device would not take otherwise. */
  makeRoom: MakeRoom;
  /** What it holds now. */
  size(): Promise<{ files: number; bytes: number }>;
}

export interface BoundedStoreParts<Kind> {
  open(): Promise<Cache>;
  /** The first gives way first on a full device. What is of no share's kind never goes. */
  readonly shares: readonly Share<Kind>[];
  /** May change with time, but for the share. */
  kindOf(url: string): Kind;
  readonly putFile: Put;
  pause(waitMs: number): Promise<void>;
  /** The worker must live until this has ended. */
  hold(work: Promise<unknown>): void;
  /** Where the store's own files are too dear. */
  makeRoom?: MakeRoom;
  /** Told of each file that had to go. */
  evicted?(): void;
}

export function createBoundedStore<Kind>(parts: BoundedStoreParts<Kind>): BoundedStore {
  const { shares, kindOf } = parts;
  const kinds = shares.flatMap((share) => share.kinds);
  let isSaving = false;
  const heldBytes = new Map<Share<Kind> | undefined, number>();
  /** Read since the index was last put in order: a page that starts must not wait for that. */
  const used = new Set<string>();

  const shareOf = (kind: Kind) => shares.find((share) => share.kinds.includes(kind));
  const held = (share: Share<Kind> | undefined) => heldBytes.get(share) ?? 0;

  function count(url: string, bytes: number): void {
    const share = shareOf(kindOf(url));
    heldBytes.set(share, held(share) + bytes);
  }

  /** Sizes in bytes by address, in the order of use. */
  const getIndex = loadOnce(readIndex);

  async function readIndex(): Promise<Map<string, number>> {
    const cache = await parts.open();
    const keys = (await cache.keys()).map(({ url }) => url).filter((url) => url !== INDEX_URL);
    const stored = new Set(keys);
    const index = new Map((await savedRows(cache)).filter(([url]) => stored.has(url)));
    // Stored, but the worker ended before its index was.
    for (const url of keys) if (!index.has(url)) index.set(url, await sizeOf(cache, url));
    heldBytes.clear();
    for (const [url, bytes] of index) count(url, bytes);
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
    count(url, -(index.get(url) ?? 0));
    index.delete(url);
  }

  /** One kind after the other, and of each the longest unused first. */
  async function letGo(
    going: readonly Kind[],
    isEnough: (goneBytes: number) => boolean,
    newest = '',
  ): Promise<number> {
    const index = await getIndex();
    const cache = await parts.open();
    sortUsed(index);
    let goneBytes = 0;
    for (const kind of going) {
      const share = shareOf(kind);
      // A map may be changed while it is walked through.
      for (const [url, bytes] of index) {
        if (isEnough(goneBytes) || held(share) <= (share?.leastBytes ?? 0)) break;
        if (url === newest || kindOf(url) !== kind) continue;
        goneBytes += bytes;
        forget(index, url);
        parts.evicted?.();
        await cache.delete(url);
      }
    }
    return goneBytes;
  }

  /** A file never drives out what is worth more than itself. */
  function makeRoomFor(url: string): MakeRoom {
    const worth = kinds.indexOf(kindOf(url));
    const lesser = worth < 0 ? kinds : kinds.slice(0, worth + 1);
    return (bytes) => letGo(lesser, (goneBytes) => goneBytes >= bytes);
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
      await parts.putFile(cache, url, answer, parts.makeRoom ?? makeRoomFor(url));
      const bytes = await sizeOf(cache, url);
      sortUsed(index);
      forget(index, url);
      index.set(url, bytes);
      count(url, bytes);
      const share = shareOf(kindOf(url));
      if (share) await letGo(share.kinds, () => held(share) <= share.limitBytes, url);
      saveSoon();
    },

    makeRoom: (bytes) => letGo(kinds, (goneBytes) => goneBytes >= bytes),

    async remove(url) {
      const index = await getIndex();
      await (await parts.open()).delete(url);
      forget(index, url);
      saveSoon();
    },

    list: async () => [...(await getIndex()).keys()],

    async size() {
      const files = (await getIndex()).size;
      return { files, bytes: [...heldBytes.values()].reduce((sum, bytes) => sum + bytes, 0) };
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
