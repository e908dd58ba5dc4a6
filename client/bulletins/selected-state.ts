// Which issue of the bulletins speaks for the chosen day, and why none does.
import type { AvalancheDayFile } from './day-file.ts';

export const KIND = {
  OFFICIAL: 'official',
  CACHED: 'cached',
  PREVIOUS: 'previous-issue',
  NONE: 'none',
  ABSENT: 'absent',
  UNAVAILABLE: 'unavailable',
  NO_VALIDITY: 'no-validity',
  EXPIRED: 'expired',
  OTHER_SEASON: 'other-season',
  MISMATCH: 'mismatch',
  NOBULLETIN: 'nobulletin',
} as const;

export type BulletinKind = (typeof KIND)[keyof typeof KIND];

/** The half of the day as the page speaks of it. */
export type Period = 'morning' | 'afternoon';

/** What speaks for one half of the day. */
export interface DayHalf {
  readonly period: Period;
  readonly daily: AvalancheDayFile;
}

/** Instants as ISO date-times in UTC. */
export interface StatedTimes {
  readonly from: string | null;
  readonly to: string | null;
}

/** Shown with its own date, never in the colours of the chosen day. */
export interface OlderView {
  readonly day: string;
  readonly doc: AvalancheDayFile;
  readonly age: number;
  readonly cached: boolean;
  readonly savedAt: number;
  readonly validity: StatedTimes | null;
}

export interface SelectedBulletinState {
  readonly want: string;
  day: string | null;
  kind: BulletinKind;
  /** The content may speak for `want`; with `paint` also in colour. */
  valid: boolean;
  paint: boolean;
  rating: 'official' | 'estimate' | 'none' | null;
  estimated: number | null;
  /** Whole days from `day` to `want`. */
  age: number;
  cached: boolean;
  savedAt: number;
  validity: StatedTimes | null;
  covers: boolean | null;
  reason: string | null;
  older: OlderView | null;
  period: Period;
  loading: boolean;
}
