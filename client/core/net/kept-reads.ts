// Published files that many ask for: one read serves all, and none is given up for good.
import { whenOnline } from './netcache.ts';

/** A file that is not there will hardly come soon. */
const MISSING_MS = 600_000;
const FAILED_MS = 30_000;

interface KeptRead {
  answer: Promise<unknown>;
  /** Before this nobody asks again. */
  untilMs: number;
  isUnread: boolean;
}

export interface KeptReadsParts {
  read(url: string): Promise<unknown>;
  /** Milliseconds that never jump back. */
  ticksMs?(): number;
  readonly online?: typeof whenOnline;
}

/**
 * The answer is null for a file that is not there (404), and rejects for one that could not be read. That one is
 * read anew when somebody asks after a while, or as soon as the device is back online.
 */
export function keepReads({
  read,
  ticksMs = () => performance.now(),
  online = whenOnline,
}: KeptReadsParts): (url: string) => Promise<unknown> {
  const kept = new Map<string, KeptRead>();
  online(() => {
    for (const [url, { isUnread }] of kept) if (isUnread) kept.delete(url);
  });

  return (url) => {
    const known = kept.get(url);
    if (known && ticksMs() < known.untilMs) return known.answer;
    const entry: KeptRead = { answer: read(url), untilMs: Infinity, isUnread: false };
    entry.answer = entry.answer.catch((error: unknown) => {
      const isMissing = (error as { status?: number }).status === 404;
      entry.untilMs = ticksMs() + (isMissing ? MISSING_MS : FAILED_MS);
      entry.isUnread = !isMissing;
      if (isMissing) return null;
      throw error;
    });
    kept.set(url, entry);
    return entry.answer;
  };
}
