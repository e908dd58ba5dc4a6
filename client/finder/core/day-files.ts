// The published files that tell of a day's tours. They are written over until the day is past, and together they tell
// one state: the last one stands until all of a newer one has come.
import type { ReadMeta } from '../../core/net/fetches.ts';
import { whenOnline } from '../../core/net/netcache.ts';

/** New ones come once or twice a day, at no certain hour. */
const FRESH_MS = 600_000;
/** After a read that failed, or brought some of what is new: the rest may still be on its way to the site. */
const SOON_MS = 30_000;

export interface DayFilesParts {
  /** Asks the network. Rejects with the `status` of an answer that is no file. */
  readonly read: (path: string, meta: ReadMeta) => Promise<unknown>;
  readonly nowMs: () => number;
  /** What somebody was given is another by now, or can no longer be vouched for. */
  readonly changed: () => void;
  readonly online?: typeof whenOnline;
}

/** `date` is YYYY-MM-DD; a path is under the site's root. */
export interface DayFiles {
  /** Null for a file that is not there, or cannot be read for now. Only the first answer is waited for. */
  load(date: string, path: string): Promise<unknown>;
  /** Null for a file that is not there, undefined where nobody knows. */
  get(date: string, path: string): unknown;
  /** Another number whenever another file of the day is held. */
  edition(date: string): number;
  /** Whether a newer one may be there than what is held, if anything is. */
  hasFailed(date: string, path: string): boolean;
  /** Somebody may be looking at that day: reads it anew if that is due. */
  keepNew(date: string): void;
  /** Somebody says that the file at this address has changed. */
  outdate(address: string): void;
  /** What could not be read is read at once. */
  retry(): void;
}

interface Held {
  /** As `get` has it. */
  readonly file: unknown;
  /** The network has told it, and no copy on the device. */
  readonly isNewest: boolean;
}

interface Day {
  readonly held: Map<string, Held>;
  /** Those that are asked for the first time. */
  readonly coming: Map<string, Promise<void>>;
  edition: number;
  isReading: boolean;
  /** When it was last read as a whole, and how long that is good for. */
  readMs: number;
  waitMs: number;
}

const isSame = (a: unknown, b: unknown) => a === b || JSON.stringify(a) === JSON.stringify(b);

export function createDayFiles({
  read,
  nowMs,
  changed,
  online = whenOnline,
}: DayFilesParts): DayFiles {
  const days = new Map<string, Day>();

  function dayOf(date: string): Day {
    let day = days.get(date);
    if (!day) {
      const [held, coming] = [new Map(), new Map()];
      day = { held, coming, edition: 0, isReading: false, readMs: nowMs(), waitMs: FRESH_MS };
      days.set(date, day);
    }
    return day;
  }

  async function readNow(path: string): Promise<Held> {
    const meta: ReadMeta = {};
    try {
      return { file: await read(path, meta), isNewest: !meta.fromSWCache };
    } catch (error) {
      const isMissing = (error as { status?: number } | null)?.status === 404;
      return { file: isMissing ? null : undefined, isNewest: isMissing };
    }
  }

  function lookSoon(day: Day): void {
    day.waitMs = Math.min(day.waitMs, SOON_MS);
  }

  /** Answers whether it is any news. */
  function take(day: Day, path: string, { file, isNewest }: Held): boolean {
    if (!isNewest) lookSoon(day);
    const last = day.held.get(path);
    // The same object for as long as it says the same: what was worked out from it stays good.
    const isKept = last !== undefined && isSame(file, last.file);
    if (isKept && isNewest === last.isNewest) return false;
    day.held.set(path, { file: isKept ? last.file : file, isNewest });
    day.edition++;
    return true;
  }

  async function readFirst(day: Day, path: string): Promise<void> {
    take(day, path, await readNow(path));
    day.coming.delete(path);
  }

  async function renew(day: Day): Promise<void> {
    day.isReading = true;
    day.readMs = nowMs();
    day.waitMs = FRESH_MS;
    const before = [...day.held];
    const read = await Promise.all(before.map(([path]) => readNow(path)));
    day.isReading = false;
    const isCut = before.some(
      ([, { file }], i) => file !== undefined && read[i]?.file === undefined,
    );
    const news = before.filter(([path, last], i) =>
      take(day, path, isCut ? { ...last, isNewest: false } : read[i]!),
    );
    if (news.length) {
      lookSoon(day);
      changed();
    }
    look(day); // somebody may have told of a newer one meanwhile
  }

  function look(day: Day): void {
    // A clock that was set back is no reason to wait for hours.
    const isDue = Math.abs(nowMs() - day.readMs) >= day.waitMs;
    if (isDue && !day.isReading && day.held.size) void renew(day);
  }

  function retry(): void {
    for (const day of days.values()) {
      day.waitMs = 0; // what began with the old network may fail with it, and is read with the next look
      if ([...day.held.values()].some(({ isNewest }) => !isNewest)) look(day);
    }
  }
  online(retry);

  return {
    async load(date, path) {
      const day = dayOf(date);
      look(day);
      if (!day.held.has(path)) {
        const coming = day.coming.get(path) ?? readFirst(day, path);
        day.coming.set(path, coming);
        await coming;
      }
      return day.held.get(path)?.file ?? null;
    },

    get: (date, path) => days.get(date)?.held.get(path)?.file,
    edition: (date) => days.get(date)?.edition ?? 0,
    hasFailed: (date, path) => days.get(date)?.held.get(path)?.isNewest === false,

    keepNew(date) {
      const day = days.get(date);
      if (day) look(day);
    },

    outdate(address) {
      for (const day of days.values()) {
        if (![...day.held.keys()].some((path) => address.endsWith(`/${path}`))) continue;
        day.waitMs = 0;
        look(day);
      }
    },

    retry,
  };
}
