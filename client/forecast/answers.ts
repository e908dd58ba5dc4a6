// Answers computed from published data, filed under what they were computed from: a day can be
// published again, and requests can finish out of order. Pure but for the clock it is given.
import type { DayRow, ProductEntry } from './records.ts';

function productId(entry: ProductEntry | null | undefined, root: string): string {
  if (!entry) return '-';
  const path =
    entry.path || [entry.product, entry.date, entry.run].map((part) => part ?? '?').join('/');
  return `${entry.root ?? root}|${path}|${entry.run ?? ''}`;
}

export const pairId = (row: Pick<DayRow, 'fine' | 'coarse'>, root: string) =>
  `${productId(row.fine, root)}~${productId(row.coarse, root)}`;

const MOST_PAUSES = 512;
/** Timers may fire a little before the clock says so. */
const SLACK_MS = 50;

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
   * A read that found no data settles null or NaN, which is stored like any answer. One that may soon be another is
   * asked for anew after `retryMs`, and stands until that has succeeded.
   */
  settle(key: string, token: symbol, value: Value | undefined, retryMs?: number): boolean;
}

export function createAnswers<Value>({
  limit = 64,
  now = Date.now as () => number,
} = {}): AnswerCache<Value> {
  const answers = new Map<string, { readonly value: Value; readonly endMs: number }>();
  const claims = new Map<string, symbol>();
  const pauses = new Map<string, number>();

  function rests(key: string): boolean {
    const untilMs = pauses.get(key);
    if (untilMs === undefined) return false;
    if (now() < untilMs) return true;
    pauses.delete(key);
    return false;
  }
  const isPending = (key: string) => claims.has(key) || rests(key);

  return {
    get(key) {
      const { value, endMs = 0 } = answers.get(key) ?? {};
      const isValid = endMs === Infinity || now() < endMs;
      return isValid || isPending(key) ? value : undefined;
    },
    clear() {
      answers.clear();
      claims.clear();
      pauses.clear();
    },
    get size() {
      return answers.size;
    },
    pending: isPending,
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
        pauses.set(key, now() + retryMs - SLACK_MS);
        return true;
      }
      pauses.delete(key);
      answers.delete(key); // so that it becomes the newest
      answers.set(key, { value, endMs: retryMs > 0 ? now() + retryMs - SLACK_MS : Infinity });
      for (const oldest of answers.keys()) {
        if (answers.size <= limit) break;
        answers.delete(oldest);
      }
      return true;
    },
  };
}
