// The state of a resort's lifts and runs, in the form in which it is published, made from the resort's own feed
// and kept on the device.

import { siteMs } from '../../core/days/site-clock.ts';
import { isDay, viennaInstant } from '../../core/days/vienna-clock.ts';
import { isRecord } from '../../core/foreign-json.ts';

/** Open, closed, or neither. */
export type RowState = 'o' | 'c' | 'u';

export interface OpenCount {
  readonly open: number;
  readonly total: number;
  readonly unknown: number;
}

export interface StatusCounts {
  readonly lifts: OpenCount;
  readonly pistes: OpenCount;
  readonly routes: OpenCount;
}

export interface StatusRow {
  /** Title, state, and what kind of lift or run it is. */
  readonly t: string;
  readonly s: RowState;
  readonly y: string;
  /** Length as the resort gives it. */
  readonly l?: unknown;
  /** Keys of the lines on the map that it tells of. */
  readonly k?: readonly string[];
}

export interface StatusPoiRow {
  readonly t: string;
  readonly c: string;
  readonly s: RowState;
  readonly p?: unknown;
}

export interface StatusDocument {
  readonly v: 1;
  readonly slug: string;
  readonly name: string;
  /** The ski areas that it tells of. */
  readonly sids: readonly string[];
  readonly credit: { readonly name: string; readonly url?: string };
  /** When the resort gave it and when it was read, on the clock of Vienna. */
  readonly updated: string;
  readonly fetched: string;
  readonly stale: boolean;
  readonly counts: StatusCounts;
  /** By the lines' keys. */
  readonly f: Readonly<Record<string, 'o' | 'c'>>;
  readonly lifts: readonly StatusRow[];
  readonly pistes: readonly StatusRow[];
  readonly routes: readonly StatusRow[];
  readonly pois: readonly StatusPoiRow[];
}

/** Null for anything else that a server may answer. */
export const asStatusDocument = (json: unknown): StatusDocument | null =>
  isRecord(json) && isRecord(json.f) ? (json as unknown as StatusDocument) : null;

const STAMP = /^(\d{4}-\d{2}-\d{2})T(\d{2}):(\d{2})(?::(\d{2}))?/;
/** As some resorts write it: "Last update: 28.08.2023 09:32". */
const SPOKEN = /^.*?(\d{2})\.(\d{2})\.(\d{4}) (\d{2}:\d{2}).*$/;
const inOrder = (text: string) => text.replace(SPOKEN, '$3-$2-$1T$4');
const OLD_MS = 7 * 24 * 3_600_000;

/** Day and minute of a time on the clock of Vienna; null for a text that bears none. */
export function readStamp(text: string): { day: string; minutes: number; seconds: number } | null {
  const [, day, hours, minutes, seconds = 0] = STAMP.exec(inOrder(text)) ?? [];
  if (!isDay(day)) return null;
  return { day, minutes: 60 * Number(hours) + Number(minutes), seconds: Number(seconds) };
}

export type Dated = Partial<Pick<StatusDocument, 'updated' | 'fetched'>>;

/** A text that sorts by time. News whose time can't be read count from when they were fetched. */
export const toldAt = ({ updated = '', fetched = '' }: Dated): string =>
  readStamp(updated) ? inOrder(updated) : fetched;

/** News without a time never grow old. `nowMs` is the device's time. */
export function isOutdated(updated: string, nowMs: number): boolean {
  const stamp = readStamp(updated);
  if (!stamp) return false;
  const { day, minutes, seconds } = stamp;
  return siteMs(nowMs) - viennaInstant(day, minutes) - 1000 * seconds > OLD_MS;
}
