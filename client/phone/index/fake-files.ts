// A phone's offline folder in memory. It can stop after any number of changes, as an app does that is killed.
import type { OfflineFiles } from './safe-files.ts';

export interface FakeFiles extends OfflineFiles {
  readonly content: Map<string, string | Uint8Array>;
  /** Changes from now until the app is killed: the last one is left half done, and nothing answers after it. */
  killAfter(changes: number): void;
  readonly isKilled: boolean;
  /** Whatever is written now fails half way. */
  isFull: boolean;
  /** How many changes were made. */
  readonly changes: number;
  readBytes(path: string): Promise<Uint8Array>;
}

/**
 * Rounding down leaves 2 of 5 characters or bytes, and an empty file of a single one.
 */
const half = (data: string | Uint8Array) => data.slice(0, Math.floor(data.length / 2));
const bytesOf = (data: string | Uint8Array) =>
  typeof data === 'string' ? new TextEncoder().encode(data) : data;

/**
 * Two texts stay text, so that a test can compare them as strings; a mix becomes bytes, the text
 * as UTF-8.
 */
function joined(before: string | Uint8Array, after: string | Uint8Array): string | Uint8Array {
  if (typeof before === 'string' && typeof after === 'string') return before + after;
  const [first, second] = [bytesOf(before), bytesOf(after)];
  const all = new Uint8Array(first.length + second.length);
  all.set(first);
  all.set(second, first.length);
  return all;
}

/**
 * A promise that doesn't settle: code that waits for it gets no error to catch and runs no
 * cleanup, just as in a killed app.
 */
const never = () => new Promise<never>(() => {});

export function createFakeFiles(content: Map<string, string | Uint8Array> = new Map()): FakeFiles {
  let left = Infinity;
  let changes = 0;

  // After killAfter(2) the first change runs whole, the second brings `left` to 0, is done by half
  // and hangs, and a third hangs without being counted. Without killAfter, `left` stays Infinity.
  async function change(run: () => void, runHalf: () => void = () => {}): Promise<void> {
    await Promise.resolve();
    if (left <= 0) return never();
    changes++;
    left--;
    if (left > 0) return run();
    runHalf();
    return never();
  }

  const found = (path: string) => {
    const data = content.get(path);
    if (data === undefined) throw new Error(`${path} does not exist`);
    return data;
  };

  const files: FakeFiles = {
    content,
    isFull: false,
    killAfter(count) {
      left = count;
    },
    get isKilled() {
      return left <= 0;
    },
    get changes() {
      return changes;
    },
    write(path, data, { append = false } = {}) {
      const before = append ? content.get(path) : undefined;
      const put = (part: string | Uint8Array) =>
        content.set(path, before === undefined ? part : joined(before, part));
      const putHalf = () => void put(half(data));
      // isFull is looked up when the change runs, not when write is called. A kill at this change
      // leaves the same half, but hangs where a full disk throws.
      return change(() => {
        if (!files.isFull) return void put(data);
        putHalf();
        throw new Error('no space left on device');
      }, putHalf);
    },
    // No half is given, so a kill at this change leaves both names as they were.
    rename: (from, to) =>
      change(() => {
        content.set(to, found(from));
        content.delete(from);
      }),
    remove: (path) =>
      change(() => {
        // The slash keeps `b/6` from taking `b/6f/x` along; an empty path takes everything.
        const inside = [...content.keys()].filter((key) => !path || key.startsWith(`${path}/`));
        for (const key of inside) content.delete(key);
        if (!inside.length && !content.delete(path)) throw new Error(`${path} does not exist`);
      }),
    async list(folder) {
      // Folders exist only as parts of paths: `b/6f/x` and `b/6f/y` give one `6f` under `b`, and
      // an unknown folder gives an empty list.
      const names = [...content.keys()]
        .filter((path) => path.startsWith(`${folder}/`))
        .map((path) => path.slice(folder.length + 1).split('/')[0]);
      return [...new Set(names)].map((name = '') => ({ name }));
    },
    async read(path) {
      const data = found(path);
      return typeof data === 'string' ? data : new TextDecoder().decode(data);
    },
    readBytes: async (path) => bytesOf(found(path)),
  };
  return files;
}
