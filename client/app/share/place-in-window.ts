// Where a place stands in the window, for links that name it: whoever opens one is led to a place beside theirs.
import type { MapHandle } from '../../map/map-handle.ts';
import type { ShellContext } from '../shell-context.ts';

interface Place {
  readonly lon: number;
  readonly lat: number;
}

interface PlaceMap {
  readonly S: Pick<ShellContext['S'], 'frame'>;
  readonly map: Pick<MapHandle, 'target' | 'viewDistance' | 'projectPoint'>;
}

/** Of phones held upright, width by height. All windows show the same from top to bottom. */
const NARROWEST = 0.45;

/** How far the map looks past a place, in camera distances. */
export function lookPast({ S, map }: PlaceMap, { lon, lat }: Place): number {
  if (!S.frame) return Number.POSITIVE_INFINITY;
  const [x, z] = S.frame.toWorld(lon, lat);
  const look = map.target();
  return Math.hypot(x - look.x, z - look.z) / map.viewDistance();
}

/** From the middle of the picture, which a panel may have slid aside: 1 at the edges. Null for one that is far off. */
function fromMiddle(page: PlaceMap, { lon, lat }: Place): { x: number; y: number } | null {
  const { S, map } = page;
  if (!S.frame || lookPast(page, { lon, lat }) >= 1) return null;
  const [x, z] = S.frame.toWorld(lon, lat);
  const look = map.target();
  const middle = map.projectPoint(look.x, look.y, look.z);
  const at = map.projectPoint(x, look.y, z);
  return { x: Math.abs(at.x - middle.x), y: Math.abs(at.y - middle.y) };
}

export function isBesideWindow(page: PlaceMap, place: Place): boolean {
  const at = fromMiddle(page, place);
  return at !== null && at.x > 1;
}

/** Whatever the window that the view is opened in. */
export function isSeenByAll(page: PlaceMap, place: Place): boolean {
  const at = fromMiddle(page, place);
  return at !== null && at.y <= 1 && at.x <= Math.min(1, (NARROWEST * innerHeight) / innerWidth);
}
