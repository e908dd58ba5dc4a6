import { LRU } from '../core/net/lru.ts';
import type { DayRow, FieldEntry, ForecastManifest, ProductIndex } from './records.ts';

/** Loaded once for all who ask. */
export interface ReadIndexes extends Map<string, Promise<ProductIndex>> {
  /** The device gave some of an earlier run, since the network did not bring this one's. */
  hasCopies?: boolean;
}

/** Written in this folder alone, and read by everybody as part of `S`. */
export interface ForecastState {
  /** Root of the tree that `current` came from. */
  dataRoot: string | null;
  current: ForecastManifest | null;
  /** A past season under new dates, not a forecast. */
  fixture: boolean;
  /** No network, or the manifest is a saved copy that stands in for one. */
  offline: boolean;
  /** The manifest is the phone app's copy, which answers before the network does. */
  fromPhone: boolean;
  rows: readonly DayRow[];
  /** The shown day among `rows`; -1 before the first. */
  dateIdx: number;
  /** Moves with every change of day and range: what was asked for before is dropped. */
  dateGen: number;
  /** Published days whose files the server does not have, YYYY-MM-DD. */
  badDays: Set<string>;
  /** Emptied when the manifest changes. */
  indexes: ReadIndexes;
  /** Keeps whatever a cell holds. */
  readonly fields: LRU<FieldEntry>;
}

export const noForecast = (fieldCache: number): ForecastState => ({
  dataRoot: null,
  current: null,
  fixture: false,
  offline: false,
  fromPhone: false,
  rows: [],
  dateIdx: -1,
  dateGen: 0,
  badDays: new Set(),
  indexes: new Map(),
  fields: new LRU(fieldCache),
});
