// Where the camera sees a whole recorded track. Pure.
import type { Frame } from '../../geo/frame.ts';
import { CAM_FLAT_D0 } from '../../geo/view-ramps.ts';
import type { FlyToOptions } from '../../map/map-handle.ts';
import { fitAt, frameTour, type TourViewport } from '../../route/fit/frame-tour.ts';
import { eleOf, type TrackPoint } from '../../tour/recorded/track-gpx.ts';

/** More would not show in its shape. */
const MOST_POINTS = 500;
/** From straight down, where the map lies flat under the camera. */
const FLAT_TILT_DEG = 6;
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
  const near = frameTour(placed, view);
  const flat = placed.map(({ x, z }) => ({ x, y: 0, z }));
  const { x, z, dist, az, tilt } =
    near.dist <= CAM_FLAT_D0
      ? near
      : fitAt(flat, near.az, FLAT_TILT_DEG, { ...view, center: { ...near, y: 0 } });
  const y = known.length ? meanM : undefined;
  return [...frame.toGeo(x, z), { dist, az, phi: tilt * RAD, y }];
}
