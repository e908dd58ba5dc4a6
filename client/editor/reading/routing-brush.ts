// What the route search may use for a stretch of the paint.
import type { LonLat } from '../../geo/lon-lat.ts';
import {
  type AttachedWaypoint,
  bendPaint,
  type WaypointBand,
} from '../../route/bends/waypoints-in-corridor.ts';
import type { PaintedCorridor } from '../../route/strokes/corridor.ts';
import type { CorridorBrush } from '../legs/terrain-search.ts';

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

export function createRoutingBrush(
  corridor: PaintedCorridor,
  bands: readonly WaypointBand[],
  circles: readonly AttachedWaypoint[],
  avoid?: KeptOff,
): RoutingBrush {
  const bent = bendPaint(corridor, bands);
  const { radii } = bent;
  const points = [...bent.points];
  // Also where no bend leads to a circle, or none that fits, the way there and back is open.
  for (const { wp, i } of circles) points[i] = wp.to;
  return {
    points,
    brushFor: (i0, i1, to) => ({
      pts: [...points.slice(i0, i1 + 1), to],
      radius: [...radii.slice(i0, i1 + 1), radii[i1]],
      ...(avoid && i0 < avoid.until && { avoid }),
    }),
  };
}
