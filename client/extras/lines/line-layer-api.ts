// What layers of lines are handed besides.
import type { Scene } from 'three';
import type { CellStore } from '../../ground/cells/cell-store.ts';
import type { LayerHost } from '../layer-host.ts';

/** The ground as lines use it. */
export type LineGround = Pick<
  CellStore,
  | 'finestHeightAt'
  | 'finestResAt'
  | 'drawnStepAt'
  | 'sightHeightAt'
  | 'shared'
  | 'surface'
  | 'drawnRev'
>;

export interface LineLayerApi extends LayerHost {
  readonly scene: Scene;
  /** Null until a range is built. */
  ts(): LineGround | null;
  /** Tells the reader that a layer has no lines to draw. */
  tellMissing(): void;
  /** The camera rests, and no ground is being planned. */
  still(): boolean;
  /** A layer owes a surface cut: the manager calls `cutSlice` in idle time until it is done. */
  cutNow(): void;
}
