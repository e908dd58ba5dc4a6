// What choosing the numbers' places and drawing them tell each other.
import type { CellStore } from '../../ground/cells/cell-store.ts';
import type { Crossing } from './choose.ts';
import type { Pose } from './pose.ts';

/** Where a number may stand. */
export interface ContourAnchor extends Crossing {
  /** Along the line, always eastward; a unit long. */
  readonly tx: number;
  readonly tz: number;
  /** The rise a metre east and south. */
  readonly gx: number;
  readonly gz: number;
  /** The higher wins, 0 up to 2. */
  readonly rank: number;
  /** The surface that the anchor was last compared with, and whether it lay on its line there. */
  testedRevision: number;
  isOnLine: boolean;
  /** The view that its line of sight was last worked out for, and how well it was seen, 0 to 1. */
  sightKey: string;
  sight: number;
}

/** A number of the last frame. */
export interface DrawnNumber extends Crossing {
  readonly tx: number;
  readonly tz: number;
  /** Opacity. */
  readonly a: number;
  /** It passed every test. */
  readonly won: boolean;
  /** Null when it fades where it cannot be seen. */
  readonly pose: Pose | null;
  /** The frame being drawn goes on with it. */
  used: boolean;
}

export interface NumberState {
  anchors: readonly ContourAnchor[];
  /** The ground that they were chosen on, and the side of a cell then, in metres. */
  store: CellStore | null;
  cellM: number;
  mem: readonly DrawnNumber[];
}

export const noNumbers = (): NumberState => ({
  anchors: [],
  store: null,
  cellM: 0,
  mem: [],
});
