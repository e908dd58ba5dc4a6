// Where winter pictures exist, asked for every node of every pass.
import { tileBounds } from '../../geo/mercator.ts';
import { coverageMask } from '../../ground/pictures/coverage-mask.ts';
import type { TileBitmap, WinterIndex } from '../../ground/pictures/imagery-registry.ts';
import { type PictureSource, tileFile } from './tile-file.ts';

const WINTER_MIN_Z = 10;
export const WINTER_MAX_Z = 17;

/** By level. */
export type WinterCoverage = ReadonlyMap<number, (x: number, y: number) => boolean>;

/**
 * Keyed by the index object itself, so an index changed in place after its first use keeps its old
 * answers. The weak key lets an entry go together with its index.
 */
const compiled = new WeakMap<WinterIndex, WinterCoverage>();

/**
 * Both spellings of a listed tile, a pair or "x/y", end as the same string in one set. A bitmap
 * without a mask gives null, and the level is then left out.
 */
function testOf(entry: NonNullable<WinterIndex['tiles']>[string]) {
  if (Array.isArray(entry)) {
    const tiles = new Set(entry.map((tile) => (typeof tile === 'string' ? tile : tile.join('/'))));
    return (x: number, y: number) => tiles.has(`${x}/${y}`);
  }
  const { x0, y0, nx, ny } = entry as TileBitmap;
  const mask = coverageMask(entry as TileBitmap)?.mask;
  if (!mask) return null;
  return (x: number, y: number) => {
    const [column, row] = [x - x0, y - y0];
    // Without this check a column past the edge would read the next row: with nx = 3, column 3 of
    // row 0 has the index of column 0 of row 1.
    const isInside = column >= 0 && column < nx && row >= 0 && row < ny;
    return isInside && mask[row * nx + column] > 0;
  };
}

/** Null for an index that lists no tiles: its pictures are then tried everywhere. */
export function compileWinterCoverage(
  index: WinterIndex | null | undefined,
): WinterCoverage | null {
  if (!index?.tiles || typeof index.tiles !== 'object') return null;
  const known = compiled.get(index);
  if (known) return known;
  const coverage = new Map<number, (x: number, y: number) => boolean>();
  // Keys of an object are strings, while lookups use a numeric level; hence the conversion before
  // storing.
  for (const [zoom, entry] of Object.entries(index.tiles)) {
    try {
      const test = testOf(entry);
      if (test) coverage.set(Number(zoom), test);
    } catch {
      // A damaged level has no pictures; the others do.
    }
  }
  compiled.set(index, coverage);
  return coverage;
}

/**
 * A node finer than the source's last level is judged by the file it is cut from: with 17 as the
 * last, 18/138001/92001 asks for 17/69000/46000.
 */
export function winterCoversNode(
  source: PictureSource | null | undefined,
  coverage: WinterCoverage | null | undefined,
  z: number,
  x: number,
  y: number,
): boolean {
  if (!source?.url || z < (source.minZoom ?? WINTER_MIN_Z)) return false;
  const file = tileFile(z, x, y, source.maxZoom ?? WINTER_MAX_Z);
  if (source.bbox) {
    const [west, south, east, north] = source.bbox;
    const { w, s, e, n } = tileBounds(file.z, file.x, file.y);
    if (e < west || w > east || n < south || s > north) return false;
  }
  // No coverage at all means yes, but a coverage that lacks this level means no.
  return coverage ? (coverage.get(file.z)?.(file.x, file.y) ?? false) : true;
}
