// Lines and places of a tour in metres on a plane, which is good enough over its extent. Pure.
import { metresPerLon } from '../../geo/frame.ts';
import { apart, toSegment } from '../../geo/segment.ts';

export type FlatPoint = readonly [east: number, north: number];

const METRES_PER_LAT = 110_574;

export function flatAt(lat0: number) {
  const perLon = metresPerLon(lat0);
  return ([lon, lat]: readonly [lon: number, lat: number]): FlatPoint => [
    lon * perLon,
    lat * METRES_PER_LAT,
  ];
}

/** Its own points, and others between them where they lie more than `stepM` apart. */
export function densifyFlat(line: readonly FlatPoint[], stepM: number): FlatPoint[] {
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

export function isNear(point: FlatPoint, line: readonly FlatPoint[], withinM: number): boolean {
  if (line.length === 1) return apart(point, line[0]) <= withinM;
  return line.some((end, i) => i > 0 && toSegment(point, line[i - 1], end).d <= withinM);
}

export const shareNear = (
  points: readonly FlatPoint[],
  line: readonly FlatPoint[],
  withinM: number,
) => points.filter((point) => isNear(point, line, withinM)).length / points.length;

interface FlatBox {
  readonly west: number;
  readonly south: number;
  readonly east: number;
  readonly north: number;
}

export function boxOf(line: readonly FlatPoint[]): FlatBox {
  let [west, south, east, north] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const [x, y] of line) {
    west = Math.min(west, x);
    south = Math.min(south, y);
    east = Math.max(east, x);
    north = Math.max(north, y);
  }
  return { west, south, east, north };
}

/** Whether the boxes around two lines come as near as that. */
export const mayMeet = (a: FlatBox, b: FlatBox, withinM: number) =>
  a.west <= b.east + withinM &&
  b.west <= a.east + withinM &&
  a.south <= b.north + withinM &&
  b.south <= a.north + withinM;
