// Slope and aspect of a drawn node as the ground's shader colours them: from the same samples, over the same reach.
import type { SlopeAspect } from '../../ground/ground-questions.ts';
import { slopeAspect } from '../../ground/readouts/slope-readout.ts';
import { SLOPE_INSET, slopeGainM } from '../../shading/slope.ts';
import { codeAt } from '../heights/beyond-edges.ts';
import type { HeightsEntry } from '../heights/heights-entry.ts';
import type { MercNode } from './node.ts';

type Lattice = Pick<HeightsEntry, 'N' | 'pad' | 'tex' | 'scale' | 'offset'>;
type Drawn = Pick<MercNode, 'hRect' | 'srcTexelM' | 'slopeReachM' | 'slopeSkiReachM'> & {
  readonly hSrc: Lattice;
};

/** Metres between four samples, NaN where one has no data. Places count samples, from the north-west. */
function heightBetween(heights: Lattice, column: number, row: number): number {
  const { scale, offset } = heights;
  const [i, j] = [Math.floor(column), Math.floor(row)];
  const at = (east: number, south: number) => {
    const code = codeAt(heights, i + east, j + south);
    return code ? (code - 1) * scale + offset : Number.NaN;
  };
  const [fx, fy] = [column - i, row - j];
  const north = at(0, 0) * (1 - fx) + at(1, 0) * fx;
  const south = at(0, 1) * (1 - fx) + at(1, 1) * fx;
  return north * (1 - fy) + south * fy;
}

/** At the node's own (u, v). */
export function drawnSlope(node: Drawn, u: number, v: number): SlopeAspect | null {
  const { hSrc, hRect, srcTexelM, slopeReachM: reachM, slopeSkiReachM: skiReach } = node;
  const { N, pad } = hSrc;
  const [left, top, width, height] = hRect;
  const at = [(left + u * width) * N, (top + v * height) * N].map((t) =>
    Math.min(t, N - SLOPE_INSET),
  );

  /** The lines of samples on both sides of the place, by axis, within so many lines of the lattice. */
  const linesOf = (reach: number, low: number, high: number) =>
    at.map((t, axis) => {
      const k = reach / srcTexelM[axis];
      return [Math.max(t - k, low + SLOPE_INSET), Math.min(t + k, high - SLOPE_INSET)];
    });

  /** Whether what lies beyond an edge near by is known, or there is none. */
  function isKnown([[west, east], [north, south]]: number[][]): boolean {
    if (Math.min(west, north) >= 0 && Math.max(east, south) <= N) return true;
    const columns = [Math.floor(west), Math.ceil(east)];
    const rows = [Math.floor(north), Math.ceil(south)];
    return columns.every((column) => rows.every((row) => codeAt(hSrc, column, row) > 0));
  }

  /** Where heights end, a reach goes both ways no farther than to there. */
  function usedReach(reach: number): number {
    if (isKnown(linesOf(reach, -pad, N + pad))) return reach;
    const room = at.map((t, axis) => Math.max(0.5, Math.min(t, N - t)) * srcTexelM[axis]);
    return Math.min(reach, ...room);
  }

  function axes(reach: number) {
    const used = usedReach(reach);
    const lines = used < reach ? linesOf(used, 0, N) : linesOf(reach, -pad, N + pad);
    const [[xl, xr], [zu, zd]] = lines.map((pair, axis) => pair.map((t) => t * srcTexelM[axis]));
    return { xl, xr, zu, zd };
  }

  // In metres from the lattice's corner.
  const [x, z] = at.map((t, axis) => t * srcTexelM[axis]);
  const heightAt = (east: number, south: number) =>
    heightBetween(hSrc, east / srcTexelM[0], south / srcTexelM[1]);
  const gain = slopeGainM(Math.max(...srcTexelM), usedReach(reachM));
  return slopeAspect(heightAt, x, z, reachM, { skiReach, gain, axes });
}
