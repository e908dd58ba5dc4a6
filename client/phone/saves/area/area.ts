// What lies within a distance of a tour's lines, or of a point.
import { boxAround } from '../../../geo/box-around.ts';
import { metresPerLon } from '../../../geo/frame.ts';
import type { GeoBox } from '../../../geo/rectangles.ts';
import { toSegment } from '../../../geo/segment.ts';
import type { TourLines } from '../../../route/document/route-lines.ts';

/** Metres a degree of latitude. */
export const M_LAT = 110_574;
/** A tour's points lie a few metres apart; these are enough to tell what is near. */
const THIN_M = 15;

export interface OfflineArea {
  /** Metres. */
  readonly radius: number;
  /** The middle of the lines' box, where the plane that distances are measured on touches the Earth. */
  readonly lon0: number;
  readonly lat0: number;
  readonly bbox: GeoBox;
  bboxPlus(extraM: number): GeoBox;
  /** Whether a box comes within the radius, and some metres more, of the lines. */
  near(west: number, south: number, east: number, north: number, extraM?: number): boolean;
}

/** Metres on the plane, x east and y north. */
type Segment = readonly [x0: number, y0: number, x1: number, y1: number];

export function makeArea(lines: TourLines, radius = 1000): OfflineArea {
  const [west, south, east, north] = boundsOf(lines);
  const lon0 = (west + east) / 2;
  const lat0 = (south + north) / 2;
  const metresEast = metresPerLon(lat0);
  const x = (lon: number) => (lon - lon0) * metresEast;
  const y = (lat: number) => (lat - lat0) * M_LAT;
  const segments = lines.flatMap((line) => thin(line.map(([lon, lat]) => [x(lon), y(lat)])));

  function bboxPlus(extraM: number): GeoBox {
    const [dx, dy] = [(radius + extraM) / metresEast, (radius + extraM) / M_LAT];
    return [west - dx, south - dy, east + dx, north + dy];
  }

  function near(w: number, s: number, e: number, n: number, extraM = 0): boolean {
    const reach = radius + extraM;
    const [x0, y0, x1, y1] = [x(w), y(s), x(e), y(n)];
    for (const [ax, ay, bx, by] of segments) {
      const isFar =
        Math.min(ax, bx) > x1 + reach ||
        Math.max(ax, bx) < x0 - reach ||
        Math.min(ay, by) > y1 + reach ||
        Math.max(ay, by) < y0 - reach;
      if (!isFar && rectSegDist(x0, y0, x1, y1, ax, ay, bx, by) <= reach) return true;
    }
    return false;
  }

  return { radius, lon0, lat0, bbox: bboxPlus(0), bboxPlus, near };
}

function boundsOf(lines: TourLines): GeoBox {
  const box = boxAround(lines.flat());
  if (box[0] === Infinity) throw new Error('a tour with no points has no area');
  return box;
}

function thin(points: readonly (readonly [x: number, y: number])[]): Segment[] {
  const segments: Segment[] = [];
  let [fromX, fromY] = points[0];
  for (const [i, [toX, toY]] of points.entries()) {
    const isLast = i === points.length - 1;
    if (i === 0 || (!isLast && Math.hypot(toX - fromX, toY - fromY) < THIN_M)) continue;
    segments.push([fromX, fromY, toX, toY]);
    [fromX, fromY] = [toX, toY];
  }
  return segments.length ? segments : [[fromX, fromY, fromX, fromY]];
}

/** Metres between a rectangle and a line from `a` to `b`; 0 where they touch. */
export function rectSegDist(
  x0: number,
  y0: number,
  x1: number,
  y1: number,
  ax: number,
  ay: number,
  bx: number,
  by: number,
): number {
  if (crossesRect(x0, y0, x1, y1, ax, ay, bx, by)) return 0;
  const toRect = (x: number, y: number) =>
    Math.hypot(Math.max(x0 - x, 0, x - x1), Math.max(y0 - y, 0, y - y1));
  const toLine = (x: number, y: number) => toSegment([x, y], [ax, ay], [bx, by]).d;
  return Math.min(
    toRect(ax, ay),
    toRect(bx, by),
    toLine(x0, y0),
    toLine(x1, y0),
    toLine(x0, y1),
    toLine(x1, y1),
  );
}

/** Cuts the line to the rectangle's width, then to its height, and looks whether any of it is left. */
function crossesRect(
  x0: number,
  y0: number,
  x1: number,
  y1: number,
  ax: number,
  ay: number,
  bx: number,
  by: number,
): boolean {
  let [from, to] = [0, 1];
  const sides = [
    [ax, bx - ax, x0, x1],
    [ay, by - ay, y0, y1],
  ];
  for (const [start, step, low, high] of sides) {
    if (step === 0) {
      if (start < low || start > high) return false;
      continue;
    }
    const [a, b] = [(low - start) / step, (high - start) / step];
    from = Math.max(from, Math.min(a, b));
    to = Math.min(to, Math.max(a, b));
  }
  return from <= to;
}
