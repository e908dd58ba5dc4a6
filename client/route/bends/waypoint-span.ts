// The bend that a waypoint keeps.
import type { LonLat } from '../../geo/lon-lat.ts';
import type { TourStroke, TourWaypoint, WaypointSpan } from '../document/types.ts';
import { distM } from '../line/distance.ts';
import { type BendBand, type BendOptions, bendBand } from './bend.ts';
import { projectOnRoute, type RouteProfile } from './route-profile.ts';
import { WP } from './waypoint-rules.ts';

const BRUSH_M = 60;

/** Metres. Narrow enough that the old line, a whole drag away, lies outside. */
export function tubeRadius(drag: number, strokeRadius: number): number {
  const half = Number.isFinite(drag) ? Math.abs(drag) / 2 : 0;
  const brush = Number.isFinite(strokeRadius) ? strokeRadius : WP.BAND_MIN_M;
  return Math.max(WP.BAND_MIN_M, Math.min(half, brush));
}

/**
 * A bend of a bend takes the place of the same line, though the route along the first one may be shorter. Not on a
 * side where something stops it before the first one's end, `minBack` or `minFwd` metres away.
 */
export const spanOf = (
  { r, back, fwd, band }: BendBand,
  before?: Pick<WaypointSpan, 'back' | 'fwd'>,
  { minBack = Infinity, minFwd = Infinity }: BendOptions = {},
): WaypointSpan => ({
  r,
  back: back < Math.floor(minBack) ? back : Math.max(back, before?.back ?? 0),
  fwd: fwd < Math.floor(minFwd) ? fwd : Math.max(fwd, before?.fwd ?? 0),
  bands: [[...band]],
});

/** For a waypoint without a bend of its own. `radius` is the brush's there, in metres. */
export function deriveSpan(
  { at, to, lift, road, offRoad }: TourWaypoint,
  profile: RouteProfile,
  radius: number,
): WaypointSpan | null {
  if (!at || !to || lift || road || distM(...at, ...to) < WP.BEND_MIN_M) return null;
  const place = projectOnRoute(profile, at);
  if (!place) return null;
  const { s, ll } = place;
  const stops = profile.stops.filter((stop) => {
    if (stop.kind !== 'fixed') return !stop.at || distM(...stop.at, ...at) > WP.UNBAG_M;
    return !(offRoad && stop.a <= s + 1 && stop.b >= s - 1);
  });
  const bend = bendBand(profile, s, to, {
    stops,
    radius: tubeRadius(distM(...ll, ...to), radius),
  });
  return bend && bend.back + bend.fwd > 0 ? spanOf(bend) : null;
}

/** Metres: the radius of the stroke whose path comes nearest. */
export function strokeRadiusNear(
  strokes: readonly Pick<TourStroke, 'path' | 'radius'>[],
  at: LonLat,
): number {
  let nearest = Infinity;
  let found = BRUSH_M;
  for (const { path, radius } of strokes) {
    for (const point of path) {
      const distance = distM(...point, ...at);
      if (distance >= nearest) continue;
      nearest = distance;
      found = radius;
    }
  }
  return found;
}
