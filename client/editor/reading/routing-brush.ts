// What the route search may use for a stretch of the paint: its samples, and the bends that took the place of some.
import type { LonLat } from '../../geo/lon-lat.ts';
import {
  type BandRange,
  bandCorridor,
  bandCuts,
  bandsNear,
  type WaypointBand,
} from '../../route/bends/waypoints-in-corridor.ts';
import type { PaintedCorridor } from '../../route/strokes/corridor.ts';
import type { CorridorBrush, Lane } from '../legs/terrain-search.ts';

/** The main line, from which a variant keeps away up to a sample. */
export interface KeptOff extends NonNullable<CorridorBrush['avoid']> {
  readonly until: number;
}

export interface RoutingBrush {
  /** A point for each sample, moved onto the bends. */
  readonly points: readonly LonLat[];
  /** For the samples `i0` to `i1`, and on to `to`. */
  brushFor(i0: number, i1: number, to: LonLat): CorridorBrush;
}

const laneOf = ({ pts, r }: WaypointBand): Lane => ({ pts, radius: r });

export function createRoutingBrush(
  corridor: PaintedCorridor,
  bands: readonly WaypointBand[],
  avoid?: KeptOff,
): RoutingBrush {
  const { lon, lat, rad } = corridor;
  const cuts = bandCuts(corridor, bands);

  function lane(i0: number, i1: number, to?: LonLat): Lane {
    const pts = Array.from({ length: i1 - i0 + 1 }, (_, k): LonLat => [lon[i0 + k], lat[i0 + k]]);
    const radius = Array.from(rad.subarray(i0, i1 + 1));
    return to ? { pts: [...pts, to], radius: [...radius, rad[i1]] } : { pts, radius };
  }

  /** What the bends leave of the paint. */
  function parts(i0: number, i1: number): readonly BandRange[] {
    const left: BandRange[] = [];
    let from = i0;
    for (const [a, b] of cuts) {
      if (b < i0 || a > i1) continue;
      if (a > from) left.push([from, a - 1]);
      from = Math.max(from, b + 1);
    }
    if (from <= i1) left.push([from, i1]);
    return left.length ? left : [[i0, i1]];
  }

  return {
    points: bandCorridor(corridor, bands),

    brushFor(i0, i1, to) {
      const [first, ...others] = parts(i0, i1);
      const whole = lane(i0, i1, to);
      const near = bandsNear(bands, whole.pts).map(laneOf);
      const beside = [...near, ...others.map((part) => lane(...part))];
      const isBent = cuts.some(([a, b]) => b >= i0 && a <= i1);
      const keptOff = avoid && i0 < avoid.until ? { avoid } : {};
      return {
        ...lane(...first, to),
        ...(beside.length && { bands: beside }),
        ...keptOff,
        ...(isBent && { full: { ...whole, bands: near, ...keptOff } }),
      };
    },
  };
}
