// Where the ground of a range lies, as a box around all its cells.
import type { Frame } from '../../geo/frame.ts';
import type { WorldCorners } from '../../geo/rectangles.ts';
import type { CellEntry } from '../app-state.ts';

/** Null while no cells are known. */
export function groundBox(
  frame: Frame,
  cells: readonly Pick<CellEntry, 'lon' | 'lat' | 'cx' | 'cz'>[],
): WorldCorners | null {
  if (!cells.length) return null;
  let [west, north, east, south] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { lon, lat, cx, cz } of cells) {
    const [x, z] = frame.toWorld(lon, lat);
    west = Math.min(west, x);
    south = Math.max(south, z);
    east = Math.max(east, 2 * cx - x);
    north = Math.min(north, 2 * cz - z);
  }
  return [west, north, east, south];
}
