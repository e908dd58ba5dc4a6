// Which summits, huts and stops a person has taken the route away from.
import type { LonLat } from '../../geo/lon-lat.ts';
import type { TourWaypoint, UnsnappedObjective } from '../document/types.ts';
import { distM } from '../line/distance.ts';
import { WP } from './waypoint-rules.ts';

export interface Objective {
  readonly lon: number;
  readonly lat: number;
  readonly kind?: string;
}

/** The line was taken hold of at the objective and dragged away from it. */
function wpCancelsObjective({ at, to }: TourWaypoint, { lon, lat }: Objective): boolean {
  if (!at || !to) return false;
  const before = distM(...at, lon, lat);
  return before <= WP.UNBAG_M && distM(...to, lon, lat) >= before + WP.BEND_MIN_M;
}

/** What cancelled the objective, if anything did. */
export function objectiveCancelledBy(
  objective: Objective | null,
  waypoints: readonly TourWaypoint[],
  unsnapped: readonly UnsnappedObjective[],
): TourWaypoint | UnsnappedObjective | null {
  if (!objective) return null;
  const place: LonLat = [objective.lon, objective.lat];
  const isDismissed = ({ kind, lon, lat }: UnsnappedObjective) =>
    Number.isFinite(lon + lat) &&
    (!kind || !objective.kind || kind === objective.kind) &&
    distM(lon, lat, ...place) <= WP.UNBAG_M;
  return (
    waypoints.find((waypoint) => wpCancelsObjective(waypoint, objective)) ??
    unsnapped.find(isDismissed) ??
    null
  );
}
