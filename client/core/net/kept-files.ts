// Published files that are read when somebody first asks for them, and then kept. No failure is for ever.
import { whenOnline } from './netcache.ts';

/** A file that is not there will hardly come soon. */
const MISSING_MS = 600_000;
/** Any other failure; being back online ends the pause. */
export const FAILED_MS = 60_000;

export interface KeptFiles<File> {
  /** Null for a file that is not there, or cannot be read for now. Never rejects. */
  load(url: string): Promise<File | null>;
  /** What the last read gave; undefined before the first one has ended. */
  get(url: string): File | null | undefined;
  /** As `get`, and starts a read where one is due. */
  want(url: string): File | null | undefined;
  /** Whether nothing is there because the last read failed: the file may exist. */
  hasFailed(url: string): boolean;
  /** What could not be read may be asked for again at once, and so may what is due for a look anyway. */
  retry(): void;
}

interface Kept<File> {
  reading: Promise<File | null> | null;
  value?: File | null;
  isMissing: boolean;
  hasFailed: boolean;
  /** Since the read under way began, which may fail with the network that is gone. */
  isRetried: boolean;
  /** From when on it may be read again. */
  againMs: number;
}

export interface KeptFilesParts<File> {
  /** Rejects with the `status` of an answer that is no file. */
  readonly read: (url: string) => Promise<File>;
  readonly nowMs: () => number;
  readonly online?: typeof whenOnline;
  /** How long a file counts as the newest; for ever unless given. */
  readonly freshMs?: (file: File) => number;
  /** The last of the reads under way has ended, well or not. */
  readonly landed?: () => void;
}

export function createKeptFiles<File>({
  read,
  nowMs,
  online = whenOnline,
  freshMs = () => Number.POSITIVE_INFINITY,
  landed,
}: KeptFilesParts<File>): KeptFiles<File> {
  const all = new Map<string, Kept<File>>();
  let underWay = 0;

  function retry(): void {
    for (const kept of all.values()) {
      kept.isRetried = true;
      if (!kept.isMissing && Number.isFinite(kept.againMs)) kept.againMs = 0;
    }
  }
  online(retry);

  async function start(url: string, kept: Kept<File>): Promise<File | null> {
    underWay++;
    kept.isRetried = false;
    try {
      const file = await read(url);
      kept.value = file;
      kept.isMissing = false;
      kept.hasFailed = false;
      kept.againMs = nowMs() + freshMs(file);
    } catch (error) {
      kept.value ??= null;
      kept.isMissing = (error as { status?: number } | null)?.status === 404;
      kept.hasFailed = kept.value === null && !kept.isMissing;
      const pauseMs = kept.isRetried ? 0 : FAILED_MS;
      kept.againMs = nowMs() + (kept.isMissing ? MISSING_MS : pauseMs);
    }
    kept.reading = null;
    if (--underWay === 0) landed?.();
    return kept.value;
  }

  async function load(url: string): Promise<File | null> {
    let kept = all.get(url);
    if (!kept) {
      kept = { reading: null, isMissing: false, hasFailed: false, isRetried: false, againMs: 0 };
      all.set(url, kept);
    }
    if (!kept.reading && nowMs() < kept.againMs) return kept.value ?? null;
    kept.reading ??= start(url, kept);
    return kept.reading;
  }

  const get = (url: string) => all.get(url)?.value;

  return {
    load,
    get,
    want(url) {
      const isFresh = nowMs() < (all.get(url)?.againMs ?? 0);
      if (!isFresh) void load(url);
      return get(url);
    },
    hasFailed: (url) => all.get(url)?.hasFailed ?? false,
    retry,
  };
}
