// Which lifts and pistes are open at this moment, as the ski areas tell it.
import type { LineFeature } from './line-feature.ts';

export interface LiveStatus {
  /** Null where the ski area does not say. */
  readonly open: boolean | null;
  /** Too old to rely on. */
  readonly stale: boolean;
  /** Whose word it is, and where it can be read. */
  readonly name: string;
  readonly url: string;
  /** When it was given, as an ISO time. */
  readonly updated: string;
}

export interface SkiStatus {
  /** Lines of this ski area are drawn: its status is wanted, and `onChange` tells when it has come. */
  want(sid: string): void;
  of(feature: LineFeature): LiveStatus | null;
  /** Only when a fresh word says so. */
  closed(feature: LineFeature): boolean;
  /** For as long as the page lives. */
  onChange(changed: () => void): void;
}

export const NO_SKI_STATUS: SkiStatus = {
  want: () => {},
  of: () => null,
  closed: () => false,
  onChange: () => {},
};
