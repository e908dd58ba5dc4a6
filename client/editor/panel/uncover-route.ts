// Shows a route above a panel that has risen over it: the phone's sheet, or the row with the profile.
import { Vector3 } from 'three';
import { legs, pointsAlong } from '../../route/document/read.ts';
import type { EditorContext } from '../rooms.ts';

/** CSS pixels, as all lengths on the screen here. */
type Point = readonly [x: number, y: number];

/** Around the route in the free part of the map. */
const AROUND_PX = 24;
/** From straight down, in radians: the camera turns no lower, and moves instead. */
const LEAST_TILT = 0.35;

interface Room {
  readonly l: number;
  readonly t: number;
  readonly r: number;
  readonly b: number;
}

/**
 * The middle of what was seen of a route before the panel rose, and how many times farther away all of that fits into
 * the room that is left. Null where the panel covers nothing of it: a route that somebody has moved away from is not
 * called back.
 */
export function coveredRoute(
  points: readonly Point[],
  window: { readonly width: number; readonly height: number },
  room: Room,
): { readonly middle: Point; readonly farther: number } | null {
  const { width, height } = window;
  const seen = points.filter(([x, y]) => x >= 0 && y >= 0 && x <= width && y <= height);
  if (!seen.some(([, y]) => y > room.b)) return null;
  const [left, top, right, bottom] = seen.reduce(
    ([l, t, r, b], [x, y]) => [Math.min(l, x), Math.min(t, y), Math.max(r, x), Math.max(b, y)],
    [width, height, 0, 0],
  );
  const farther = Math.max(
    1,
    (right - left) / (room.r - room.l - 2 * AROUND_PX),
    (bottom - top) / (room.b - room.t - 2 * AROUND_PX),
  );
  return { middle: [(left + right) / 2, (top + bottom) / 2], farther };
}

/**
 * How a camera sees a place higher up on the screen, as large as before: it looks farther down from where it is.
 * `fromPx` and `toPx` count from the screen's middle downwards. `beyondM` is how far the new look point lies behind the
 * place on level ground. Tilts are radians from straight down, and distances metres from the camera.
 */
export function liftedView(
  place: { readonly distM: number; readonly fromPx: number; readonly toPx: number },
  { tilt, focalPx }: { readonly tilt: number; readonly focalPx: number },
): { readonly tilt: number; readonly distM: number; readonly beyondM: number } {
  const [from, to] = [Math.atan(place.fromPx / focalPx), Math.atan(place.toPx / focalPx)];
  const lower = Math.max(tilt - from + to, Math.min(tilt, LEAST_TILT));
  const upM = place.distM * Math.cos(lower - to);
  const aheadM = place.distM * Math.sin(lower - to);
  return {
    tilt: lower,
    distM: upM / Math.cos(lower),
    beyondM: upM * Math.tan(lower) - aheadM,
  };
}

export function uncoverRoute({ host, rooms, state }: EditorContext): void {
  const { camera, canvas } = host;
  const { clientWidth: width, clientHeight: height } = canvas;
  const line = pointsAlong(legs(state.doc));
  const points = line.flatMap(([lon, lat]) => {
    const point = rooms.route.toScreen(lon, lat);
    return point ? [point] : [];
  });
  const room = host.room();
  const covered = coveredRoute(points, { width, height }, room);
  const ground = covered && host.pick(...covered.middle);
  const frame = host.frame();
  if (!ground || !frame) return;
  const place = new Vector3(ground.x, ground.h * host.exag(), ground.z);
  const distM = covered.farther * camera.position.distanceTo(place);
  const focalPx = height / 2 / Math.tan((camera.fov * Math.PI) / 360);
  const [asidePx, toPx] = [(room.l + room.r - width) / 2, (room.t + room.b - height) / 2];
  const look = camera.getWorldDirection(new Vector3());
  const view = liftedView(
    { distM, fromPx: covered.middle[1] - height / 2, toPx },
    { tilt: Math.acos(-look.y), focalPx },
  );
  const azimuth = Math.atan2(look.x, -look.z);
  const asideM = (distM * asidePx) / Math.hypot(focalPx, toPx);
  const [sin, cos] = [Math.sin(azimuth), Math.cos(azimuth)];
  host.flyTo(
    ...frame.toGeo(
      place.x + view.beyondM * sin - asideM * cos,
      place.z - view.beyondM * cos - asideM * sin,
    ),
    { dist: view.distM, phi: view.tilt, az: (azimuth * 180) / Math.PI, y: ground.h },
  );
}
