// How much room the copies on the phone may take, and in which order they go. Sizes in powers of 1024.
import { number, t } from '../../core/language/i18n.ts';

export const MB = 2 ** 20;
export const GB = 2 ** 30;
/** The largest answer that is copied. */
export const MAX_CACHE_BYTES = 8 * MB;
/** What people may choose. */
export const LIMIT_STOPS: readonly number[] = [0.5, 1, 2, 5, 10, 20].map((size) => size * GB);
export const DEFAULT_LIMIT = 2 * GB;
/** What the map around a tour takes, about. */
export const MAP_BYTES = 100 * MB;
/** Free room that the phone gets back before anything else is kept automatically. */
export const MIN_FREE = 400 * MB;
/** Free room that the default limit leaves to the phone, unless it has little more. */
const FREE_MARGIN = GB;
/** Lists of what is published, and the ground that was looked at last: with them the page opens without a network. */
const OPENING_BYTES = 20 * MB;

const REUSE_BONUS_MS = 14 * 86_400_000;
const MAX_REUSE_BONUS_STEPS = 4;
const MAX_DAYS = 5;

/** What automatic copies may take also where the phone has little room. One that is full gets all of it back. */
export const openingBytes = (freeBytes: number): number =>
  Math.min(OPENING_BYTES, Math.round(freeBytes / 10));

export function defaultLimit(freeBytes?: number | null): number {
  if (typeof freeBytes !== 'number' || !Number.isFinite(freeBytes) || freeBytes < 0) {
    return DEFAULT_LIMIT;
  }
  const room = Math.max(freeBytes - FREE_MARGIN, (freeBytes - MIN_FREE) / 2);
  return Math.max(openingBytes(freeBytes), Math.min(DEFAULT_LIMIT, Math.round(room)));
}

export interface KeepFit {
  readonly ok: boolean;
  readonly after: number;
  readonly limit: number;
  readonly over: number;
  readonly message?: string;
}

export function checkKeepFits(keptBytes: number, limit: number, addBytes = 0): KeepFit {
  const after = (keptBytes || 0) + (addBytes || 0);
  if (after <= limit) return { ok: true, after, limit, over: 0 };
  const [kept, added, sum, most] = [keptBytes || 0, addBytes || 0, after, limit].map(fmtBytes);
  const message = t(
    'Does not fit in offline limit: kept {kept} + {added} = {sum} exceeds {limit}',
    { kept, added, sum, limit: most },
  );
  return { ok: false, after, limit, over: after - limit, message };
}

export function fmtBytes(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes < 0) return '?';
  if (bytes >= GB) {
    const size = bytes / GB;
    const whole = Math.round(size);
    return `${Math.abs(size - whole) < 0.05 ? whole : oneDecimal(size)} GB`;
  }
  if (bytes >= 100 * MB) return `${Math.round(bytes / MB)} MB`;
  if (bytes >= MB) return `${oneDecimal(bytes / MB)} MB`;
  return `${Math.max(1, Math.round(bytes / 1024))} KB`;
}

const oneDecimal = (size: number): string =>
  number(size, { minimumFractionDigits: 1, maximumFractionDigits: 1 });

/** What is used on several days outlives what was opened once. The smallest goes first. */
export function effectiveTimestamp(lastUseMs: number, distinctDays = 1): number {
  const steps = Math.min(Math.max((distinctDays || 1) - 1, 0), MAX_REUSE_BONUS_STEPS);
  return (lastUseMs || 0) + steps * REUSE_BONUS_MS;
}

/** The UTC day, YYYY-MM-DD. */
export const dayKey = (ms = Date.now()): string => new Date(ms).toISOString().slice(0, 10);

/** Of a save or a copy that is used now: the day, and on how many days it was used. */
export function countDay(
  earlier: { readonly d: string; readonly n: number } | undefined,
  now: number,
): { d: string; n: number } {
  const d = dayKey(now);
  const before = earlier?.n || 1;
  const n = !earlier ? 1 : earlier.d === d ? before : Math.min(MAX_DAYS, before + 1);
  return { d, n };
}
