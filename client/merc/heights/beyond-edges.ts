// Heights as the ground's shader reads them, with those of their neighbours around them: light falls and slopes are
// measured across an edge as if there were none.
import type { Texture } from 'three';
import { sourceResM } from '../../geo/mercator.ts';
import { heightTexture } from '../../ground/data-textures.ts';
import { slopeMargin } from '../../shading/slope.ts';
import { HEIGHT_CODEC } from '../release/release-manifest.ts';
import {
  type Beside,
  DIRS,
  heightsBeside,
  idealNeighbours,
  marginOf,
  neighbourSources,
  type TileHeights,
} from './height-margins.ts';
import type { DecodedHeights, HeightsEntry } from './heights-entry.ts';

type Joined = Pick<
  HeightsEntry,
  'z' | 'x' | 'y' | 'N' | 'h' | 'tex' | 'pad' | 'scale' | 'offset' | 'besideZ'
>;

const HIGHEST_CODE = 0xffff;

const codesOf = ({ image }: Texture) => (image as { data: Uint16Array }).data;

/** Where the code of a sample lies in its texture; those of the neighbours have places below 0 and above N. */
function placeOf({ N, pad }: Pick<Joined, 'N' | 'pad'>, column: number, row: number): number {
  return 2 * ((row + pad) * (N + 1 + 2 * pad) + column + pad);
}

/** 0 for no data. */
export const codeAt = (heights: Pick<Joined, 'N' | 'pad' | 'tex'>, column: number, row: number) =>
  codesOf(heights.tex)[placeOf(heights, column, row)];

export type TileTexture = Pick<HeightsEntry, 'tex' | 'pad' | 'offset'>;

/** With room for all neighbours that slopes on the tile are measured from; `texelM` metres lie between samples. */
export function tileTexture(
  heights: Pick<DecodedHeights, 'N' | 'pairs' | 'scale' | 'offset' | 'zmax'>,
  z: number,
  texelM: number,
): TileTexture {
  const { N, pairs, scale, offset, zmax } = heights;
  const pad = slopeMargin(sourceResM(z, texelM), texelM);
  const tex = heightTexture(pairs, N + 1, pad);
  if (z <= HEIGHT_CODEC.dmThrough) return { tex, pad, offset };
  // These count from their own lowest ground: moved to the middle, there are codes for lower ground beside it.
  const lift = Math.floor((HIGHEST_CODE - (zmax - offset) / scale) / 2);
  const codes = codesOf(tex);
  for (let at = 0; at < codes.length; at += 2) if (codes[at]) codes[at] += lift;
  return { tex, pad, offset: offset - lift * scale };
}

/**
 * Lays a neighbour's heights around the tile's own. Coarser ground meets the tile's edge a little higher or lower: it
 * goes on from there as it rises and falls.
 */
function join(tile: Joined, direction: number, beside: Beside): void {
  const { z, x, y, N, pad, h, scale, offset, tex } = tile;
  const codes = codesOf(tex);
  const heightAt = heightsBeside(direction, beside, [z, x, y]);
  const { columns, rows } = marginOf(direction, N, pad);
  for (let row = rows.from; row <= rows.to; row++) {
    const j = Math.min(N, Math.max(0, row));
    let to = placeOf(tile, columns.from, row);
    for (let column = columns.from; column <= columns.to; column++, to += 2) {
      let metres = heightAt(column, row);
      if (beside.k) {
        const i = Math.min(N, Math.max(0, column));
        metres += h[j * (N + 1) + i] - heightAt(i, j);
      }
      const code = Math.round((metres - offset) / scale) + 1;
      codes[to] = Number.isNaN(metres) ? 0 : Math.min(HIGHEST_CODE, Math.max(1, code));
    }
  }
  tex.needsUpdate = true;
  tile.besideZ[direction] = z - beside.k;
}

/**
 * Joins a new tile with those around it. Where a neighbour is missing, a coarser tile over its place stands in until
 * it comes. `peek` answers a tile that is held.
 */
export function joinTiles(
  tile: Joined,
  held: Iterable<Joined>,
  peek: (z: number, x: number, y: number) => TileHeights | null,
): void {
  const { z, x, y } = tile;
  const around = idealNeighbours(z, x, y, (...neighbour) => neighbour);
  for (const [direction, { entry, k }] of neighbourSources(z, x, y, around, peek).src.entries()) {
    if (entry && z - k > tile.besideZ[direction]) join(tile, direction, { entry, k });
  }
  for (const other of held) {
    const k = other.z - z;
    if (k < 0 || Math.abs((other.x >> k) - x) > 1 || Math.abs((other.y >> k) - y) > 1) continue;
    for (const [direction, [east, south]] of DIRS.entries()) {
      const isThere = (other.x + east) >> k === x && (other.y + south) >> k === y;
      if (isThere && z > other.besideZ[direction]) join(other, direction, { entry: tile, k });
    }
  }
}
