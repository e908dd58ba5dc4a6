// What each stroke keeps of its reading, for whoever wonders later why the route runs there.
import type { ReadPiece, TourLeg, TourStroke } from '../../route/document/types.ts';
import type { PaintedCorridor, SampleRange } from '../../route/strokes/corridor.ts';
import { legSpans, slicePieces } from '../../route/strokes/stroke-legs.ts';
import { STEEP_RISK } from '../legs/terrain-search.ts';

export interface StrokeStamp {
  /** Lifts and runs were on the map. */
  readonly pistes: boolean;
  readonly build: string;
  /** Which heights the searches had, in words. */
  readonly terrain: ReadonlySet<string>;
}

/** `i0` to `i1`: the samples that were read; strokes beside them keep their record. */
export function recordStrokes(
  strokes: readonly TourStroke[],
  corridor: PaintedCorridor,
  { pieces, legs }: { readonly pieces: readonly ReadPiece[]; readonly legs: readonly TourLeg[] },
  { pistes, build, terrain }: StrokeStamp,
  { i0, i1 }: SampleRange = { i0: 0, i1: corridor.n - 1 },
): void {
  const ofStroke = slicePieces(pieces, corridor);
  const spans = legSpans(
    legs.map(({ geometry }) => geometry.coordinates),
    corridor,
  );
  for (const [k, stroke] of strokes.entries()) {
    const range = corridor.ranges[k];
    if (range && (range.i1 < i0 || range.i0 > i1)) continue;
    const own = legs.filter((_, i) => range && spans[i].a <= range.i1 && spans[i].b >= range.i0);
    Object.assign(stroke, {
      pistes,
      risk: STEEP_RISK,
      build,
      terrain: [...terrain].sort().join(' + ') || 'none',
      pieces: ofStroke[k],
      legs: own.map(({ id }) => id),
    });
  }
}

/** Nothing of them was read. */
export function clearStrokes(strokes: readonly TourStroke[]): void {
  for (const stroke of strokes) Object.assign(stroke, { pieces: [], legs: [] });
}
