// Lines and places of a tour in metres on a plane, which is good enough over its extent. Pure.

export type FlatPoint = readonly [east: number, north: number];

const METRES_PER_LON = 111_320;
const METRES_PER_LAT = 110_574;

export const flatAt =
  (lat0: number) =>
  ([lon, lat]: readonly [lon: number, lat: number]): FlatPoint => [
    lon * METRES_PER_LON * Math.cos((lat0 * Math.PI) / 180),
    lat * METRES_PER_LAT,
  ];

export const apart = (a: FlatPoint, b: FlatPoint) => Math.hypot(a[0] - b[0], a[1] - b[1]);

/** Its own points, and others between them where they lie more than `stepM` apart. */
export function densify(line: readonly FlatPoint[], stepM: number): FlatPoint[] {
  const dense = line.slice(0, 1);
  for (let i = 1; i < line.length; i++) {
    const [a, b] = [line[i - 1], line[i]];
    const pieces = Math.max(1, Math.ceil(apart(a, b) / stepM));
    for (let k = 1; k <= pieces; k++) {
      const t = k / pieces;
      dense.push([a[0] + (b[0] - a[0]) * t, a[1] + (b[1] - a[1]) * t]);
    }
  }
  return dense;
}

function toSegment([x, y]: FlatPoint, a: FlatPoint, b: FlatPoint): number {
  const [dx, dy] = [b[0] - a[0], b[1] - a[1]];
  const length2 = dx * dx + dy * dy;
  const along = length2 > 0 ? ((x - a[0]) * dx + (y - a[1]) * dy) / length2 : 0;
  const t = Math.min(1, Math.max(0, along));
  return Math.hypot(x - a[0] - dx * t, y - a[1] - dy * t);
}

export function isNear(point: FlatPoint, line: readonly FlatPoint[], withinM: number): boolean {
  if (line.length === 1) return apart(point, line[0]) <= withinM;
  return line.some((end, i) => i > 0 && toSegment(point, line[i - 1], end) <= withinM);
}

export const shareNear = (
  points: readonly FlatPoint[],
  line: readonly FlatPoint[],
  withinM: number,
) => points.filter((point) => isNear(point, line, withinM)).length / points.length;

function extent(line: readonly FlatPoint[], axis: 0 | 1): readonly [low: number, high: number] {
  let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const point of line) {
    low = Math.min(low, point[axis]);
    high = Math.max(high, point[axis]);
  }
  return [low, high];
}

/** Whether the boxes around two lines come as near as that. */
export const mayMeet = (a: readonly FlatPoint[], b: readonly FlatPoint[], withinM: number) =>
  ([0, 1] as const).every((axis) => {
    const [[lowA, highA], [lowB, highB]] = [extent(a, axis), extent(b, axis)];
    return lowA <= highB + withinM && lowB <= highA + withinM;
  });
