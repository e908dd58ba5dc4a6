// Which lifts and pistes are open at this moment, as their resorts tell it.
import type { LineFeature } from '../lines/line-feature.ts';
import type { StatusCounts } from './status-document.ts';

export interface LiveStatus {
  /** Null where the resort does not say. */
  readonly open: boolean | null;
  /** Too old to rely on. */
  readonly stale: boolean;
  /** Whose word it is, and where it can be read; empty for nowhere. */
  readonly name: string;
  readonly url: string;
  /** When the resort gave it, on the clock of Vienna; empty where it doesn't say. */
  readonly updated: string;
  /** When this device saved it, in milliseconds since 1970; 0 for news that came over the network. */
  readonly savedAt: number;
  /** Why there is nothing newer than a saved copy: English words, to be translated. */
  readonly fail: string | null;
}

/** A line as resorts know it. */
export type ToldLine = Pick<LineFeature, 'sid' | 'k'>;

/** What one resort says of a ski area. */
export interface ResortSummary {
  readonly name: string;
  readonly url: string;
  readonly updated: string;
  readonly stale: boolean;
  /** What it has closed is grey on the map. */
  readonly isOnMap: boolean;
  readonly counts: StatusCounts | null;
}

/** Whether a lift without news will have some. */
export interface AreaStatus {
  /** Some resort tells of the area; null while nobody knows. */
  readonly mapped: boolean | null;
  readonly loading: boolean;
  /** English words, to be translated. */
  readonly fail: string | null;
}

/** Ski areas go by their short ids. */
export interface SkiStatus {
  /** Somebody looks at the area: what is old is read again, and `onChange` tells when it has come. */
  want(sid: string): void;
  /** The same for as long as a view names the area. It is asked now and then. */
  follow(shown: () => Iterable<string>): void;
  /** Another number whenever lines have opened or closed. */
  readonly revision: number;
  of(line: ToldLine): LiveStatus | null;
  /** Only when a word says so that still holds. */
  closed(line: ToldLine): boolean;
  /** Empty for areas of which nobody tells. */
  info(sid: string): Promise<readonly ResortSummary[]>;
  state(sid: string): AreaStatus;
  /** After every read, whatever it found; for as long as the page lives. */
  onChange(changed: () => void): void;
}

export const NO_SKI_STATUS: SkiStatus = {
  want: () => {},
  follow: () => {},
  revision: 0,
  of: () => null,
  closed: () => false,
  info: async () => [],
  state: () => ({ mapped: false, loading: false, fail: null }),
  onChange: () => {},
};
