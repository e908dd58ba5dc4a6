// What of a route a sheet has covered on its way up. Pure; CSS pixels.
type Point = readonly [x: number, y: number];

/** Around the route in the free part of the map. */
const AROUND_PX = 24;

interface Room {
  readonly l: number;
  readonly t: number;
  readonly r: number;
  readonly b: number;
}

/**
 * The middle of what was seen of a route before the sheet rose, and how many times farther away all of that fits into
 * the room that is left. Null where the sheet covers nothing of it: a route that somebody has moved away from is not
 * called back.
 */
export function coveredRoute(
  points: readonly Point[],
  window: { readonly width: number; readonly height: number },
  room: Room,
): { readonly middle: Point; readonly farther: number } | null {
  const seen = points.filter(
    ([x, y]) => x >= 0 && y >= 0 && x <= window.width && y <= window.height,
  );
  if (!seen.some(([, y]) => y > room.b)) return null;
  const [left, top, right, bottom] = seen.reduce(
    ([l, t, r, b], [x, y]) => [Math.min(l, x), Math.min(t, y), Math.max(r, x), Math.max(b, y)],
    [window.width, window.height, 0, 0],
  );
  const farther = Math.max(
    1,
    (right - left) / (room.r - room.l - 2 * AROUND_PX),
    (bottom - top) / (room.b - room.t - 2 * AROUND_PX),
  );
  return { middle: [(left + right) / 2, (top + bottom) / 2], farther };
}
