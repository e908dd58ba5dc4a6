// Where the shown range has ground: on its cells, and on the blocks around them.
import type { AppState } from '../../map/app-state.ts';

/** Metres of the range's frame. */
export const isOnCells = ({ cells, ts }: Pick<AppState, 'cells' | 'ts'>, x: number, z: number) =>
  cells.some(({ cid }) => {
    const [west, north, width, depth] = ts?.rect(cid) ?? [0, 0, 0, 0];
    return x >= west && x <= west + width && z >= north && z <= north + depth;
  });
