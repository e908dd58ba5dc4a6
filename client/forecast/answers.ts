// Answers computed from published data, filed under what they were computed from: a day can be
// published again, and requests can finish out of order. Pure but for the clock it is given.
import type { DayRow, ForecastManifest, ProductEntry } from './records.ts';

export function productId(entry: ProductEntry | null | undefined, root: string): string {
  if (!entry) return '-';
  const path =
    entry.path || [entry.product, entry.date, entry.run].map((part) => part ?? '?').join('/');
  return `${entry.root ?? root}|${path}|${entry.run ?? ''}`;
}

export const pairId = (row: Pick<DayRow, 'fine' | 'coarse'>, root: string) =>
  `${productId(row.fine, root)}~${productId(row.coarse, root)}`;

const MOST_PAUSES = 512;

export interface AnswerCache<Value> {
  get(key: string): Value | undefined;
  clear(): void;
  readonly size: number;
  /** Being asked, or resting after a failure: show it as reading and ask no further. */
  pending(key: string): boolean;
  pendingCount(prefix: string): number;
  /** Claims the key; only the newest claim may settle it. */
  start(key: string): symbol;
  /**
   * `undefined` says that the read failed: nothing is stored, and the key rests for `retryMs`.
   * A read that found no data settles null or NaN, which is stored like any answer.
   */
  settle(key: string, token: symbol, value: Value | undefined, retryMs?: number): boolean;
}

export function createAnswers<Value>({
  limit = 64,
  now = Date.now as () => number,
} = {}): AnswerCache<Value> {
  const answers = new Map<string, Value>();
  const claims = new Map<string, symbol>();
  const pauses = new Map<string, number>();

  function rests(key: string): boolean {
    const untilMs = pauses.get(key);
    if (untilMs === undefined) return false;
    if (now() < untilMs) return true;
    pauses.delete(key);
    return false;
  }

  return {
    get: (key) => answers.get(key),
    clear() {
      answers.clear();
      claims.clear();
      pauses.clear();
    },
    get size() {
      return answers.size;
    },
    pending: (key) => claims.has(key) || rests(key),
    pendingCount(prefix) {
      const under = (key: string) => key.startsWith(prefix);
      return (
        [...claims.keys()].filter(under).length +
        [...pauses.keys()].filter(under).filter(rests).length
      );
    },
    start(key) {
      const token = Symbol(key);
      claims.set(key, token);
      pauses.delete(key);
      return token;
    },
    settle(key, token, value, retryMs = 0) {
      if (claims.get(key) !== token) return false;
      claims.delete(key);
      if (value === undefined) {
        if (retryMs <= 0) return true;
        if (pauses.size > MOST_PAUSES) for (const paused of [...pauses.keys()]) rests(paused);
        pauses.set(key, now() + retryMs);
        return true;
      }
      pauses.delete(key);
      answers.delete(key); // so that it becomes the newest
      answers.set(key, value);
      for (const oldest of answers.keys()) {
        if (answers.size <= limit) break;
        answers.delete(oldest);
      }
      return true;
    },
  };
}

/** Only the refresh that began last may apply what it read. */
export function createRefreshGuard() {
  let latest = 0;
  return {
    begin: () => ++latest,
    owns: (generation: number) => generation === latest,
  };
}

export function isOlder(candidate: ForecastManifest, inUse: ForecastManifest): boolean {
  // A stamp that is missing or no date compares as NaN: not older.
  return Date.parse(candidate.generated ?? '') < Date.parse(inUse.generated ?? '');
}

export function isOlderRun(
  candidate: ForecastManifest,
  inUse: ForecastManifest,
  sameRoot: boolean,
): boolean {
  const run = candidate.latest_run ?? '';
  const shown = inUse.latest_run ?? '';
  return run === shown ? sameRoot && isOlder(candidate, inUse) : run < shown;
}

export interface DataChoice {
  current: ForecastManifest;
  root: string;
  source: 'beta' | 'live';
  betaUnavailable?: boolean;
}

/** The test site shows its own forecast unless production's is fresher. */
export function pickBetaData(
  beta: ForecastManifest | null | undefined,
  live: ForecastManifest | null | undefined,
  betaRoot: string,
  liveRoot: string,
): DataChoice | undefined {
  const hasBeta = isUsable(beta);
  const hasLive = isUsable(live);
  if (hasBeta && (!hasLive || (beta.latest_run ?? '') >= (live.latest_run ?? ''))) {
    return { current: beta, root: betaRoot, source: 'beta' };
  }
  if (hasLive) return { current: live, root: liveRoot, source: 'live', betaUnavailable: !hasBeta };
  return undefined;
}

function isUsable(manifest: ForecastManifest | null | undefined): manifest is ForecastManifest {
  if (!manifest || manifest.fixture) return false;
  const run = manifest.latest_run;
  if (typeof run !== 'string' || !/^\d{10}$/.test(run)) return false;
  return Object.entries(manifest.dates ?? {}).some(
    ([date, day]) =>
      /^\d{4}-\d{2}-\d{2}$/.test(date) &&
      [day?.dezorozer_30m, day?.coarse_120m].some(
        (entry) => entry?.run === run && typeof entry.path === 'string' && entry.path !== '',
      ),
  );
}
