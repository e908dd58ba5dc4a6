// Joins what many nodes wear of the avalanche layer into one raster, for the node that takes over. Pure.
import type { UnitRect } from '../../../geo/rectangles.ts';

/** A node's square of a raster whose sample i of a side lies at i / (n - 1). */
export interface WornRaster {
  readonly bytes: Uint8Array;
  /** Samples from one row to the next. */
  readonly stride: number;
  readonly n: number;
  /** The node's square in the raster. */
  readonly rect: UnitRect;
  /** And in the node that takes over. */
  readonly place: UnitRect;
}

const WALL = 255;

/** No data gives way to a rock wall, and both to any slope. */
const rankOf = (slope: number) => (slope === WALL ? 1 : slope && slope + 1);
const slopeOf = (rank: number) => (rank === 1 ? WALL : rank && rank - 1);

/** Gaps between samples along a side of the joined raster, if all of it were as dense. */
export const density = ({ n, rect, place }: WornRaster) => ((n - 1) * rect[2]) / place[2];

/**
 * Terrain with `n` samples a side. Where that is fewer than there were, each takes the steepest that lies nearer than
 * its neighbours do, and all of their aspects: readers blend neighbours, so no slope is told less steep for it. The
 * samples of all rasters lie on one lattice, each half as dense as the next.
 */
export function joinTerrain(worn: readonly WornRaster[], n: number): Uint8Array<ArrayBuffer> {
  const out = new Uint8Array(n * n * 2);
  for (const raster of worn) {
    const { bytes, stride } = raster;
    const columns = samplesNear(raster, 0, n - 1);
    for (const row of samplesNear(raster, 1, n - 1)) {
      for (const column of columns) {
        const to = 2 * (row.to * n + column.to);
        let steepest = out[to];
        let aspects = out[to + 1];
        for (let y = row.first; y <= row.last; y++) {
          const end = 2 * (y * stride + column.last);
          for (let at = 2 * (y * stride + column.first); at <= end; at += 2) {
            const rank = rankOf(bytes[at]);
            if (rank > steepest) steepest = rank;
            aspects |= bytes[at + 1];
          }
        }
        out[to] = steepest;
        out[to + 1] = aspects;
      }
    }
  }
  for (let i = 0; i < out.length; i += 2) out[i] = slopeOf(out[i]);
  return out;
}

/** Along one axis: for each joined sample in a raster's place, those that it stands for. */
function samplesNear({ n, rect, place }: WornRaster, axis: 0 | 1, gaps: number) {
  const [from, share] = [place[axis], place[axis + 2]];
  const start = rect[axis] * (n - 1);
  const length = rect[axis + 2] * (n - 1);
  const spacing = length / (share * gaps);
  const reach = Math.max(1, spacing);
  const samples: { to: number; first: number; last: number }[] = [];
  for (let to = Math.floor(from * gaps); to <= Math.ceil((from + share) * gaps); to++) {
    const at = start + (to - from * gaps) * spacing;
    const first = Math.max(Math.floor(start), Math.floor(at - reach) + 1);
    const last = Math.min(Math.ceil(start + length), Math.ceil(at + reach) - 1);
    samples.push({ to, first, last });
  }
  return samples;
}

/** Regions of `size` samples a side, four bytes each: of the nearest one, since numbers do not blend. */
export function joinRegions(worn: readonly WornRaster[], size: number): Uint8Array<ArrayBuffer> {
  const out = new Uint8Array(size * size * 4);
  for (const raster of worn) {
    const { bytes, stride } = raster;
    const columns = nearestOf(raster, 0, size);
    for (const [y, row] of nearestOf(raster, 1, size)) {
      for (const [x, column] of columns) {
        const from = 4 * (row * stride + column);
        const to = 4 * (y * size + x);
        for (let i = 0; i < 4; i++) out[to + i] = bytes[from + i];
      }
    }
  }
  return out;
}

/** Along one axis: the joined samples that lie in a raster's place, each with the nearest of its own. */
function nearestOf({ n, rect, place }: WornRaster, axis: 0 | 1, size: number) {
  const [from, share] = [place[axis], place[axis + 2]];
  const samples: [to: number, sample: number][] = [];
  for (let i = Math.ceil(from * (size - 1)); i <= (from + share) * (size - 1); i++) {
    const within = (i / (size - 1) - from) / share;
    samples.push([i, Math.round((rect[axis] + within * rect[axis + 2]) * (n - 1))]);
  }
  return samples;
}
