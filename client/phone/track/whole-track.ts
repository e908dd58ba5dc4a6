// Where the camera sees a whole recorded track. Pure.
import { asMapLies } from '../../editor/files/as-map-lies.ts';
import type { Frame } from '../../geo/frame.ts';
import type { FlyToOptions } from '../../map/map-handle.ts';
import { frameTour, type TourViewport } from '../../route/fit/frame-tour.ts';
import { eleOf, type TrackPoint } from '../../tour/recorded/track-gpx.ts';

/** More would not show in its shape. */
const MOST_POINTS = 500;
const RAD = Math.PI / 180;

export interface TrackViewport extends TourViewport {
  /** The exaggeration of the ground as it is drawn near by. */
  readonly exag: number;
}

export function wholeTrack(
  points: readonly TrackPoint[],
  frame: Frame,
  { exag, ...view }: TrackViewport,
): [lon: number, lat: number, FlyToOptions] {
  const every = Math.ceil(points.length / MOST_POINTS);
  const some = points.filter((_, i) => i % every === 0 || i === points.length - 1);
  const known = some.map(eleOf).filter((metres) => metres !== null);
  const meanM = known.reduce((sum, metres) => sum + metres, 0) / known.length || 0;
  const placed = some.map((point) => {
    const [x, z] = frame.toWorld(point.lon, point.lat);
    return { x, y: exag * (eleOf(point) ?? meanM), z };
  });
  const { x, z, dist, az, tilt } = asMapLies(placed, frameTour(placed, view), view);
  const y = known.length ? meanM : undefined;
  return [...frame.toGeo(x, z), { dist, az, phi: tilt * RAD, y }];
}
