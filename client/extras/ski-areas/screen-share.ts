// How much of the screen a ski area's outline covers, which decides whose tap it is: seen from afar the whole area
// is one target, from near each lift and run its own.
import type { Ring } from './ski-area.ts';

/** Homogeneous clip coordinates, not yet divided by w. */
export type ClipPoint = readonly [x: number, y: number, z: number, w: number];
export type Project = (lon: number, lat: number) => ClipPoint;

type ScreenPoint = readonly [x: number, y: number];

/** The outline is one target below this share. */
const OUTLINE_TAP_COVER = 0.4;
const FINE_ROWS = 2048;
/** How far off the share may be as it is first read; also the most that a sliver between two rows counts. */
const DOUBT = 0.01;
/** Both axes of the screen run from -1 to 1. */
const SCREEN = 4;

const PLANES: readonly ((point: ClipPoint) => number)[] = [
  ([, , z, w]) => w + z,
  ([, , z, w]) => w - z,
  ([x, , , w]) => w + x,
  ([x, , , w]) => w - x,
  ([, y, , w]) => w + y,
  ([, y, , w]) => w - y,
];

/** What of a ring is in view. Before the division, so that points behind the camera can't turn it over. */
function clip(ring: readonly ClipPoint[]): readonly ClipPoint[] {
  let kept = ring;
  for (const inside of PLANES) {
    const next: ClipPoint[] = [];
    let from = kept.at(-1);
    for (const to of kept) {
      if (!from) break;
      const [a, b] = [inside(from), inside(to)];
      if (a >= 0 !== b >= 0) {
        const share = a / (a - b);
        next.push(from.map((value, i) => value + share * (to[i] - value)) as unknown as ClipPoint);
      }
      if (b >= 0) next.push(to);
      from = to;
    }
    if (next.length < 3) return [];
    kept = next;
  }
  return kept;
}

function sizeOf(polygon: readonly ScreenPoint[]): number {
  let twice = 0;
  let [x0, y0] = polygon.at(-1) as ScreenPoint;
  for (const [x, y] of polygon) {
    twice += x0 * y - x * y0;
    [x0, y0] = [x, y];
  }
  return Math.abs(twice) / 2;
}

/** Where the middle of each row runs through a polygon, from the left. */
function spansOf(polygon: readonly ScreenPoint[], rows: number): ScreenPoint[][] {
  const crossings = Array.from({ length: rows }, (): number[] => []);
  const firstRowAbove = (y: number) => Math.ceil(((y + 1) * rows) / 2 - 0.5);
  let from = polygon.at(-1) as ScreenPoint;
  for (const to of polygon) {
    const [[x0, y0], [x1, y1]] = from[1] < to[1] ? [from, to] : [to, from];
    const end = Math.min(rows, firstRowAbove(y1));
    for (let row = Math.max(0, firstRowAbove(y0)); row < end; row++) {
      const y = -1 + ((row + 0.5) * 2) / rows;
      crossings[row].push(x0 + ((y - y0) / (y1 - y0)) * (x1 - x0));
    }
    from = to;
  }
  return crossings.map((row) => {
    row.sort((a, b) => a - b);
    return row.flatMap((x, i) => (i % 2 ? [[row[i - 1], x] satisfies ScreenPoint] : []));
  });
}

/** Rings may lie over each other on a tilted screen, and count once there. */
function widthOf(spans: ScreenPoint[]): number {
  let width = 0;
  let reach = Number.NEGATIVE_INFINITY;
  for (const [left, right] of spans.sort(([a], [b]) => a - b)) {
    if (right <= reach) continue;
    width += right - Math.max(left, reach);
    reach = right;
  }
  return width;
}

/** From 0 to 1, read in so many rows; NaN where a point can't be projected. */
export function screenAreaFraction(rings: readonly Ring[], project: Project, rows = 256): number {
  const polygons: (readonly ScreenPoint[])[] = [];
  for (const { lon, lat } of rings) {
    const points = Array.from({ length: lon.length - 1 }, (_, i) => project(lon[i], lat[i]));
    if (!points.flat().every(Number.isFinite)) return Number.NaN;
    const seen = clip(points);
    if (seen.length) polygons.push(seen.map(([x, y, , w]): ScreenPoint => [x / w, y / w]));
  }
  const spans = polygons.map((polygon) => spansOf(polygon, rows));
  let covered = 0;
  for (let row = 0; row < rows; row++) {
    covered += (widthOf(spans.flatMap((ofRing) => ofRing[row])) * 2) / rows;
  }
  if (covered) return Math.min(1, covered / SCREEN);
  const sizes = polygons.reduce((sum, polygon) => sum + sizeOf(polygon), 0);
  return Math.min(DOUBT, sizes / SCREEN);
}

export function outlineTakesTap(rings: readonly Ring[], project: Project): boolean {
  const first = screenAreaFraction(rings, project);
  const isClose = first > 0 && Math.abs(first - OUTLINE_TAP_COVER) <= DOUBT;
  const share = isClose ? screenAreaFraction(rings, project, FINE_ROWS) : first;
  return share > 0 && share < OUTLINE_TAP_COVER;
}
