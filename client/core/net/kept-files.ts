// Published files that are read when somebody first asks for them, and then kept. No failure is for ever.
import { whenOnline } from './netcache.ts';

/** A file that is not there will hardly come soon. */
const MISSING_MS = 600_000;
/** Any other failure; being back online ends the pause. */
const FAILED_MS = 60_000;

export interface KeptFiles<File> {
  /** Null for a file that is not there, or cannot be read for now. Never rejects. */
  load(url: string): Promise<File | null>;
  /** What the last read gave; undefined before the first one has ended. */
  get(url: string): File | null | undefined;
  /** Whether the last read failed, though there may be a file. */
  hasFailed(url: string): boolean;
  /** What could not be read may be asked for again at once. */
  retry(): void;
}

interface Kept<File> {
  reading: Promise<File | null> | null;
  value?: File | null;
  hasFailed: boolean;
  /** From when on it may be read again. */
  againMs: number;
}

export interface KeptFilesParts<File> {
  /** Rejects with the `status` of an answer that is no file. */
  readonly read: (url: string) => Promise<File>;
  readonly nowMs: () => number;
  readonly online?: typeof whenOnline;
}

export function createKeptFiles<File>({
  read,
  nowMs,
  online = whenOnline,
}: KeptFilesParts<File>): KeptFiles<File> {
  const all = new Map<string, Kept<File>>();
  function retry(): void {
    for (const kept of all.values()) if (kept.hasFailed) kept.againMs = 0;
  }
  online(retry);

  async function start(url: string, kept: Kept<File>): Promise<File | null> {
    try {
      kept.value = await read(url);
      kept.hasFailed = false;
      kept.againMs = Number.POSITIVE_INFINITY;
    } catch (error) {
      const isMissing = (error as { status?: number } | null)?.status === 404;
      kept.value = null;
      kept.hasFailed = !isMissing;
      kept.againMs = nowMs() + (isMissing ? MISSING_MS : FAILED_MS);
    }
    kept.reading = null;
    return kept.value;
  }

  return {
    async load(url) {
      let kept = all.get(url);
      if (!kept) {
        kept = { reading: null, hasFailed: false, againMs: 0 };
        all.set(url, kept);
      }
      if (!kept.reading && nowMs() < kept.againMs) return kept.value ?? null;
      kept.reading ??= start(url, kept);
      return kept.reading;
    },
    get: (url) => all.get(url)?.value,
    hasFailed: (url) => all.get(url)?.hasFailed ?? false,
    retry,
  };
}
