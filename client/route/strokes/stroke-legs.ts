// Tells for each stroke what it was read as, and for each leg which paint it came from.
import { METRES_PER_DEGREE, metresPerLon } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { ReadPiece } from '../document/types.ts';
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

/**
 * The legs' lines in travel order, each of which begins where the last one ended. Paint that passes a place several
 * times is told apart by that order: of all ways to lay the legs on it one after the other, the nearest counts.
 */
export function legSpans(
  lines: readonly (readonly LonLat[])[],
  { lon, lat }: { readonly lon: ArrayLike<number>; readonly lat: ArrayLike<number> },
): LegSpan[] {
  if (!lines.length) return [];
  const n = lon.length;
  const eastM = metresPerLon(lines[0]![0]![1]);
  const places = [
    lines[0]![0]!,
    ...lines.flatMap((line) => [line[line.length >> 1]!, line.at(-1)!]),
  ];
  /** Metres between the places so far and the paint, with the last of them at a sample or before it. */
  let sums = new Float64Array(n);
  /** For each place, which sample that is. */
  const nearest = places.map(([x, y]) => {
    const best = new Int32Array(n);
    const next = new Float64Array(n);
    for (let i = 0, at = 0, least = Infinity; i < n; i++) {
      const east = (lon[i]! - x) * eastM;
      const north = (lat[i]! - y) * METRES_PER_DEGREE;
      const sum = sums[i]! + Math.sqrt(east * east + north * north);
      if (sum < least) {
        least = sum;
        at = i;
      }
      next[i] = least;
      best[i] = at;
    }
    sums = next;
    return best;
  });
  const samples: number[] = [];
  for (let k = places.length - 1, i = n - 1; k >= 0; k--) {
    i = nearest[k]![i]!;
    samples[k] = i;
  }
  return lines.map((_, k) => ({ a: samples[2 * k]!, b: samples[2 * k + 2]! }));
}
