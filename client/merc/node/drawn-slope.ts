// Slope and aspect of a drawn node as the ground's shader colours them: from the same samples, over the same reach.
import type { SlopeAspect } from '../../ground/ground-questions.ts';
import { type StencilLines, slopeAspect } from '../../ground/readouts/slope-readout.ts';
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
  const i = Math.floor(column);
  const j = Math.floor(row);
  const fx = column - i;
  const north = metresAt(heights, i, j) * (1 - fx) + metresAt(heights, i + 1, j) * fx;
  const south = metresAt(heights, i, j + 1) * (1 - fx) + metresAt(heights, i + 1, j + 1) * fx;
  return north * (1 - (row - j)) + south * (row - j);
}

function metresAt(heights: Lattice, column: number, row: number): number {
  const code = codeAt(heights, column, row);
  return code ? (code - 1) * heights.scale + heights.offset : Number.NaN;
}

/** At the node's own (u, v). Asked thousands of times along a line: it makes no lists. */
export function drawnSlope(node: Drawn, u: number, v: number): SlopeAspect | null {
  const { hSrc, hRect, srcTexelM, slopeReachM: reachM, slopeSkiReachM: skiReach } = node;
  const { N, pad } = hSrc;
  const eastM = srcTexelM[0];
  const southM = srcTexelM[1];
  const column = Math.min((hRect[0] + u * hRect[2]) * N, N - SLOPE_INSET);
  const row = Math.min((hRect[1] + v * hRect[3]) * N, N - SLOPE_INSET);

  /** The lines of samples on both sides of the place, with so many more than the tile has. */
  function linesOf(reach: number, more: number): StencilLines {
    const low = SLOPE_INSET - more;
    const high = N + more - SLOPE_INSET;
    return {
      xl: Math.max(column - reach / eastM, low),
      xr: Math.min(column + reach / eastM, high),
      zu: Math.max(row - reach / southM, low),
      zd: Math.min(row + reach / southM, high),
    };
  }

  /** Whether what lies beyond an edge near by is known, or there is none. */
  function isKnown({ xl, xr, zu, zd }: StencilLines): boolean {
    if (Math.min(xl, zu) >= 0 && Math.max(xr, zd) <= N) return true;
    const [west, east, north, south] = [
      Math.floor(xl),
      Math.ceil(xr),
      Math.floor(zu),
      Math.ceil(zd),
    ];
    return (
      codeAt(hSrc, west, north) > 0 &&
      codeAt(hSrc, east, north) > 0 &&
      codeAt(hSrc, west, south) > 0 &&
      codeAt(hSrc, east, south) > 0
    );
  }

  /** Where heights end, a reach goes both ways no farther than to there. */
  function usedReach(reach: number): number {
    if (isKnown(linesOf(reach, pad))) return reach;
    const room = (at: number, texelM: number) => Math.max(0.5, Math.min(at, N - at)) * texelM;
    return Math.min(reach, room(column, eastM), room(row, southM));
  }

  /** In metres from the lattice's corner. */
  function axes(reach: number): StencilLines {
    const used = usedReach(reach);
    const { xl, xr, zu, zd } = used < reach ? linesOf(used, 0) : linesOf(reach, pad);
    return { xl: xl * eastM, xr: xr * eastM, zu: zu * southM, zd: zd * southM };
  }

  const heightAt = (x: number, z: number) => heightBetween(hSrc, x / eastM, z / southM);
  const gain = slopeGainM(Math.max(eastM, southM), usedReach(reachM));
  return slopeAspect(heightAt, column * eastM, row * southM, reachM, { skiReach, gain, axes });
}
