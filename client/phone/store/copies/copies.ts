// All copies on the phone: which one answers an address, how it is read, and how new ones come.
import { savedMark } from '../../../core/net/copy-marks.ts';
import { type HeaderSource, readHeader } from '../../index/cache-rules.ts';
import { blobPath, keyOf, lookupKeys } from '../../index/keys.ts';
import { SAVES } from '../../index/named-files.ts';
import { looseRow, OfflineIndex } from '../../index/offline-index.ts';
import { SafeFiles } from '../../index/safe-files.ts';
import type { CacheVerdict, SavedEntry } from '../../records.ts';
import { noStats, type StoreEnv, type StoreStats } from '../store-env.ts';
import { createFastRead } from './fast-read.ts';
import { Journal } from './journal.ts';
import { loadIndex } from './load.ts';
import { createRoom, type Room } from './room.ts';
import { createSaveWriter, type SaveWriter } from './save-writer.ts';
import { Unsettled } from './unsettled.ts';
import { type Body, WriteQueue } from './write-queue.ts';

export interface Copy {
  readonly key: string;
  readonly entry: SavedEntry;
  /** It is of another run or release than what was asked for. */
  readonly isOther?: true;
}

export interface Copies
  extends Pick<Room, 'limit' | 'room' | 'hasMapRoom' | 'pause' | 'setLimit' | 'evictAuto'> {
  /** Another one after each `reload`. */
  readonly index: OfflineIndex;
  readonly isLoaded: boolean;
  readonly safe: SafeFiles;
  readonly stats: StoreStats;
  readonly freeBytes: number;
  reload(): Promise<OfflineIndex>;
  /** Asks the phone anew how much room it has. */
  askFree(): Promise<void>;
  keyOf(url: string): string;
  /** Without a network, any copy will do: `mayBeOlder` also one of another run or release. */
  find(url: string, isCutOff: boolean, mayBeOlder?: boolean): Copy | null;
  /** Of a copy that is there, or soon will be. */
  bytesOf(url: string): number | undefined;
  read(entry: SavedEntry): Promise<Uint8Array<ArrayBuffer>>;
  touch(key: string): void;
  /** As good as not saved, until it is written again. */
  isUnreadable(key: string): boolean;
  markUnreadable(key: string): void;
  markWritten(key: string): void;
  queueWrite(url: string, bytes: Uint8Array, headers: HeaderSource, verdict: CacheVerdict): void;
  /** A file has changed on the network. */
  change(copy: Copy, bytes: Uint8Array, ct: string): Promise<void>;
  /** The network gives the same still. */
  confirm(copy: Copy): void;
  /** Once the index has it: also later, when the phone refuses it now. */
  writeSave: SaveWriter['write'];
  flushJournal(): Promise<void>;
  compactAuto(): Promise<void>;
  /** Deletes all copies, and starts anew. */
  clear(): Promise<void>;
  /** Tells each change of what there is. The answer ends it. */
  on(heard: () => void): () => void;
  tellChange(): void;
}

/** Whatever names a copy goes before it. The tracks that the person has recorded lie beside them, and stay. */
const FOLDERS = [SAVES, 'auto', 'b'];

export function createCopies(env: StoreEnv): Copies {
  const { files, runtime, page, note } = env;
  const stats = noStats();
  const listeners = new Set<() => void>();
  const unreadable = new Set<string>();
  const newIndex = () => new OfflineIndex((blob) => unsettled.add(blob));
  let index = newIndex();
  let isLoaded = false;

  const readFile = createFastRead(env);
  const isNamed = (blob: string) => index.refs.has(blob);
  const unsettled = new Unsettled(files, () => safe, isNamed);
  const safe: SafeFiles = new SafeFiles(files, unsettled);
  const journal = new Journal(env, safe, () => index);
  const saves = createSaveWriter(
    env,
    safe,
    () => index,
    () => room.evictAuto(),
  );
  const room = createRoom(env, safe, journal, { index: () => index, changed });
  const queue = new WriteQueue(env, stats, write);

  function changed(): void {
    for (const heard of listeners) {
      try {
        heard();
      } catch (error) {
        console.error('offline copies:', error);
      }
    }
  }

  const askFree = () => room.askFree().then(changed);

  async function reload(): Promise<OfflineIndex> {
    const next = newIndex();
    const loaded = await loadIndex({ ...env, safe, readFile }, next);
    index = next;
    unreadable.clear();
    isLoaded = true;
    await journal.startWith(loaded.lines, loaded.characters);
    void askFree();
    if (loaded.isWhole) {
      env.whenIdle(() => {
        unsettled.clearAway().catch((error) => note(`leftovers not cleared away: ${error}`));
      });
    }
    return index;
  }

  function noteLoose(key: string): void {
    const entry = index.loose.get(key);
    if (entry) journal.add({ op: 'put', e: looseRow(entry) });
  }

  /** `enter` puts the new file into the index. */
  async function bring(key: string, blob: string, bytes: Uint8Array, enter: () => void) {
    const before = index;
    // Until the index names it, nothing else keeps it from being removed.
    const release = safe.hold(blob);
    try {
      await safe.replace(blob, bytes, isNamed);
      // All copies have been deleted meanwhile: it goes once it is let go.
      if (index !== before) return await safe.remove(blob, isNamed);
      enter();
      unreadable.delete(key);
      noteLoose(key);
    } finally {
      release();
    }
  }

  async function write({ key, bytes, ct, mut }: Body): Promise<void> {
    const blob = blobPath(key);
    await bring(key, blob, bytes, () => {
      const t = runtime.nowMs();
      const hdr = mut ? savedMark(t) : null;
      const orphan = index.putLoose({ key, blob, bytes: bytes.length, ct, mut, t, hdr });
      if (orphan && orphan !== blob) void safe.remove(orphan, isNamed);
    });
    stats.writeDone++;
    room.keepWithin();
    changed();
  }

  function touch(key: string): void {
    const use = index.touch(key, runtime.nowMs());
    if (use) journal.add({ op: 'touch', k: key, t: use.t, n: use.n, d: use.d });
  }

  async function read({ blob }: SavedEntry): Promise<Uint8Array<ArrayBuffer>> {
    const bytes = await readFile(blob);
    index.measure(blob, bytes.length);
    return bytes;
  }

  return {
    get index() {
      return index;
    },
    get isLoaded() {
      return isLoaded;
    },
    get freeBytes() {
      return room.freeBytes;
    },
    safe,
    stats,
    limit: room.limit,
    room: room.room,
    hasMapRoom: room.hasMapRoom,
    pause: room.pause,
    setLimit: room.setLimit,
    evictAuto: room.evictAuto,
    reload,
    askFree,
    keyOf: (url) => keyOf(url, page.base, page.origin),
    find(url, isCutOff, mayBeOlder = isCutOff) {
      const [own, withoutQuery] = lookupKeys(url, page.base, page.origin);
      const copyOf = (key: string | undefined) => {
        const entry = key === undefined ? undefined : index.map.get(key);
        if (!key || !entry || (!isCutOff && unreadable.has(key))) return null;
        return { key, entry };
      };
      // `v` names a file's content, so that a copy from before it may be an old one.
      const isOtherContent = /[?&]v=/.test(own) && !isCutOff;
      const copy = copyOf(own) ?? (isOtherContent ? null : copyOf(withoutQuery));
      if (copy || !mayBeOlder) return copy;
      const other = copyOf(index.otherVersion(own) ?? undefined);
      return other && { ...other, isOther: true };
    },
    bytesOf(url) {
      const key = keyOf(url, page.base, page.origin);
      return index.map.get(key)?.bytes ?? queue.bytesOf(key);
    },
    read,
    touch,
    isUnreadable: (key) => unreadable.has(key),
    markUnreadable: (key) => void unreadable.add(key),
    markWritten: (key) => void unreadable.delete(key),
    queueWrite(url, bytes, headers, { mut }) {
      const key = keyOf(url, page.base, page.origin);
      if (!mut && index.has(key) && !unreadable.has(key)) return touch(key);
      queue.add({ key, bytes, ct: readHeader(headers, 'content-type') || null, mut });
    },
    async change({ key, entry }, bytes, ct) {
      const t = runtime.nowMs();
      const fresh = { blob: entry.blob, bytes: bytes.length, ct, t, hdr: savedMark(t) };
      try {
        await bring(key, fresh.blob, bytes, () => {
          const ids = index.updateMutable(key, fresh);
          if (!ids.length && !index.loose.has(key)) index.putLoose({ key, mut: true, ...fresh });
          saves.later(ids);
        });
      } catch (error) {
        // On a full phone, the newer file comes from the network for as long as there is one.
        unreadable.add(key);
        note(`newer copy not written, asking the network: ${key} (${error})`);
      }
      changed();
    },
    confirm({ key, entry }) {
      // It has gone meanwhile.
      if (!index.has(key)) return;
      const t = runtime.nowMs();
      // A loose copy is one line in the journal. Whole lists of saves would find no place on a full phone, and make room.
      index.putLoose({ ...index.loose.get(key), key, ...entry, t, hdr: savedMark(t) });
      noteLoose(key);
    },
    writeSave: saves.write,
    async flushJournal() {
      await Promise.all([journal.flush(), saves.flush()]);
    },
    compactAuto: () => journal.compact(),
    async clear() {
      // From now on nothing counts on a file that is about to go, and whatever comes is written after the others went.
      index = newIndex();
      unreadable.clear();
      queue.clear();
      journal.clear();
      let isEmpty = true;
      await safe.alone(async () => {
        for (const folder of FOLDERS) {
          await files.remove(folder).catch((error) => note(`${folder} not deleted: ${error}`));
          isEmpty &&= !(await files.list(folder).catch(() => [])).length;
        }
      });
      if (!isEmpty) await reload();
      else await askFree();
    },
    on(heard) {
      listeners.add(heard);
      return () => void listeners.delete(heard);
    },
    tellChange: changed,
  };
}
