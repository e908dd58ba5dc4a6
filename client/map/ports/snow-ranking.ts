// Where the most snow fell and where it lies deepest, among the cells in view.
import type { CellTile } from '../../ground/cells/cell-tile.ts';

/** Metres over a cell's pixels. */
export interface RankedCell {
  readonly tile: CellTile;
  readonly n: number;
  readonly mean: number;
  readonly p90: number;
  readonly max: number;
}

/** `best` is the place of the largest gain: shares of the cell from its west and north edge. */
export interface FreshCell extends RankedCell {
  readonly best: { readonly u: number; readonly v: number } | null;
}

export interface Ranking {
  /** Cells with the day's snow, with the base day's too, and with any gain. */
  readonly N: number;
  readonly F: number;
  readonly M: number;
  /** The best first. */
  readonly fresh: readonly FreshCell[];
  readonly depth: readonly RankedCell[];
}

export const EMPTY_RANKING: Ranking = { N: 0, F: 0, M: 0, fresh: [], depth: [] };

export interface SnowRanking {
  /** Soon, however often it is asked. The gains of a cell that has just got its snow are read at once. */
  scheduleDumps(tile?: CellTile): void;
  resetDumps(): void;
}

export const NO_SNOW_RANKING: SnowRanking = {
  scheduleDumps: () => {},
  resetDumps: () => {},
};
