// Tells for each stroke what it was read as, and for each leg which paint it came from.
import type { LonLat } from '../../geo/lon-lat.ts';
import type { ReadPiece } from '../document/types.ts';
import { distM } from '../line/distance.ts';
import type { PaintedCorridor } from './corridor.ts';

/** For each stroke its share of the pieces, in whole metres from its start. */
export function slicePieces(
  pieces: readonly ReadPiece[],
  { s, ranges }: Pick<PaintedCorridor, 's' | 'ranges'>,
): ReadPiece[][] {
  return ranges.map((range) => {
    if (!range) return [];
    const [a, b] = [s[range.i0]!, s[range.i1]!];
    return pieces.flatMap((piece) => {
      const from = Math.max(a, piece.from);
      const to = Math.min(b, piece.to);
      const holdsAll = piece.from <= a && piece.to >= b;
      if (to <= from && !holdsAll) return [];
      return [{ ...piece, from: Math.round(from - a), to: Math.round(to - a) }];
    });
  });
}

/** Samples at the start and the end of a leg. */
export interface LegSpan {
  readonly a: number;
  readonly b: number;
}

/** A leg may start a few samples before the last one ended: both are routed beside the paint. */
const OVERLAP_N = 4;
/** Paint that passes a place comes no nearer once it has gone this far away, in metres. */
const PASSED_M = 400;

/** The legs' lines in travel order. */
export function legSpans(
  lines: readonly (readonly LonLat[])[],
  { n, lon, lat }: Pick<PaintedCorridor, 'n' | 'lon' | 'lat'>,
): LegSpan[] {
  const nearestFrom = (first: number, place: LonLat) => {
    let best = first;
    let nearest = Infinity;
    for (let i = first; i < n; i++) {
      const d = distM(lon[i]!, lat[i]!, ...place);
      if (d < nearest) {
        best = i;
        nearest = d;
      } else if (nearest < PASSED_M && d > nearest + PASSED_M) break;
    }
    return best;
  };
  let reached = 0;
  return lines.map((line) => {
    const a = nearestFrom(Math.max(0, reached - OVERLAP_N), line[0]!);
    const b = nearestFrom(a, line.at(-1)!);
    reached = b;
    return { a, b };
  });
}
