// The zigzag that people walk where a slope is steeper than a skin track should be.
import { METRES_PER_DEGREE, metresPerLon } from '../geo/frame.ts';
import type { LonLat } from '../geo/lon-lat.ts';

type Vector = readonly [x: number, y: number];

const RAD = Math.PI / 180;
/** Metres to either side at which the slope is read: single bumps stay out of the track. */
const REACH_M = 14;
/** Samples of the line: around which its direction is taken, and ahead to which the walker heads. */
const AROUND = 2;
const AHEAD = 3;
const GENTLE = 1.03;
/** Share of the line's direction that must be uphill. */
const UPHILL = 0.6;
/** Shares of the half width. */
const CREST = 0.12;
const ASTRAY = 1.6;
const BETWEEN_TURNS = 0.8;
const MOST_STEPS = 6000;

const dot = (a: Vector, b: Vector) => a[0] * b[0] + a[1] * b[1];
const minus = (a: Vector, b: Vector): Vector => [a[0] - b[0], a[1] - b[1]];
const turnLeft = ([x, y]: Vector): Vector => [-y, x];
const along = ([x, y]: Vector, [dx, dy]: Vector, metres: number): Vector => [
  x + metres * dx,
  y + metres * dy,
];
function unit([x, y]: Vector): Vector {
  const length = Math.hypot(x, y) || 1;
  return [x / length, y / length];
}

export interface SwitchbackOptions {
  /** Degrees of the track. */
  readonly ideal?: number;
  /** Metres on each side of the line. */
  readonly halfWidth?: number;
  readonly step?: number;
}

/** `line` runs uphill; `heightAt` answers metres or NaN. */
export function switchbacks(
  line: readonly LonLat[],
  heightAt: (lon: number, lat: number) => number,
  { ideal = 20, halfWidth = 15, step = 4 }: SwitchbackOptions = {},
): LonLat[] {
  const [start, end] = [line[0], line.at(-1)];
  if (!start || !end || line.length < 2) return [...line];
  const goal = heightAt(...end);
  const climb = goal - heightAt(...start);
  if (!(climb > 0)) return [...line];

  const east = metresPerLon(start[1]);
  const lonLat = ([x, y]: Vector): LonLat => [
    start[0] + x / east,
    start[1] + y / METRES_PER_DEGREE,
  ];
  const height = (at: Vector) => heightAt(...lonLat(at));
  const points = line.map(
    ([lon, lat]): Vector => [(lon - start[0]) * east, (lat - start[1]) * METRES_PER_DEGREE],
  );
  const last = points.length - 1;
  const pointAt = (i: number) => points[Math.max(0, Math.min(last, i))]!;
  const directionAt = (i: number) => unit(minus(pointAt(i + AROUND), pointAt(i - AROUND)));

  const grade = Math.tan(ideal * RAD);
  const mostSteps = Math.min(MOST_STEPS, 40 + Math.ceil((3 * climb) / grade / step));
  const track: Vector[] = [points[0]!];
  let at = points[0]!;
  let followed = 0;
  let side = 1;
  let offset = 0;
  let sinceTurn = 0;

  function slopeAt([x, y]: Vector): Vector {
    const rise = (a: Vector, b: Vector) => (height(a) - height(b)) / (2 * REACH_M);
    return [rise([x + REACH_M, y], [x - REACH_M, y]), rise([x, y + REACH_M], [x, y - REACH_M])];
  }

  function isCrest(left: Vector): boolean {
    const top = height(at) - CREST * halfWidth;
    return height(along(at, left, halfWidth)) < top && height(along(at, left, -halfWidth)) < top;
  }

  function heading(slope: Vector, steepness: number): Vector {
    const direction = directionAt(followed);
    const isStraight =
      steepness <= GENTLE * grade ||
      dot(slope, direction) / steepness < UPHILL ||
      Math.abs(offset) > ASTRAY * halfWidth ||
      isCrest(turnLeft(direction));
    if (isStraight) return unit(minus(pointAt(followed + AHEAD), at));
    const uphill = unit(slope);
    const sine = grade / steepness;
    const across = side * Math.sqrt(1 - sine * sine);
    const left = turnLeft(uphill);
    return [across * left[0] + sine * uphill[0], across * left[1] + sine * uphill[1]];
  }

  for (let steps = 0; steps < mostSteps; steps++) {
    const slope = slopeAt(at);
    const steepness = Math.hypot(...slope);
    if (Number.isNaN(steepness)) break;
    at = along(at, heading(slope, steepness), step);
    sinceTurn += step;
    const away = (i: number) => Math.hypot(...minus(pointAt(i), at));
    while (followed < last && away(followed + 1) <= away(followed)) followed++;

    const aside = dot(minus(at, pointAt(followed)), turnLeft(directionAt(followed)));
    const isLeaving = Math.abs(aside) > halfWidth && Math.abs(aside) > Math.abs(offset);
    if (isLeaving && sinceTurn > Math.max(3 * step, BETWEEN_TURNS * halfWidth)) {
      side = -side;
      sinceTurn = 0;
    }
    track.push(at);
    offset = aside;
    if (followed === last || height(at) >= goal - step * grade) break;
  }
  return [start, ...track.slice(1).map(lonLat), end];
}
