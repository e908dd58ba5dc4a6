// Horizontal distances between places, and from a place to a line, as every rule on tours measures them.
import { METRES_PER_DEGREE, metresPerLon } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { nearestShare } from '../../geo/segment.ts';

const RAD = Math.PI / 180;

/** Metres over the ground; flat, so within 0.1 % over the length of a tour. */
export function distM(lon1: number, lat1: number, lon2: number, lat2: number): number {
  const east = (lon2 - lon1) * metresPerLon((lat1 + lat2) / 2);
  const north = (lat2 - lat1) * METRES_PER_DEGREE;
  return Math.hypot(east, north);
}

interface Samples {
  readonly lon: ArrayLike<number>;
  readonly lat: ArrayLike<number>;
}

/** From the first sample to each. */
export function alongM({ lon, lat }: Samples): Float64Array {
  const metres = new Float64Array(lon.length);
  for (let i = 1; i < metres.length; i++) {
    metres[i] = metres[i - 1]! + distM(lon[i - 1]!, lat[i - 1]!, lon[i]!, lat[i]!);
  }
  return metres;
}

export const lengthM = (line: Samples): number => alongM(line).at(-1) ?? 0;

/** Metres from a line's start to each of its points. */
export function metresAlong(line: readonly LonLat[]): number[] {
  const metres = [0];
  for (let i = 1; i < line.length; i++) {
    metres.push(metres[i - 1]! + distM(...line[i - 1]!, ...line[i]!));
  }
  return metres;
}

export interface NearestOnSegment {
  /** Share of the way from the segment's first end to its second, 0 to 1. */
  readonly t: number;
  readonly lon: number;
  readonly lat: number;
}

/** `scaleLat` is the latitude at which a degree of longitude is measured. */
export function nearestOnSegment(
  lon: number,
  lat: number,
  lonA: number,
  latA: number,
  lonB: number,
  latB: number,
  scaleLat = lat,
): NearestOnSegment {
  const scale = Math.cos(scaleLat * RAD);
  const t = nearestShare(
    (lon - lonA) * scale,
    lat - latA,
    0,
    0,
    (lonB - lonA) * scale,
    latB - latA,
  );
  return { t, lon: lonA + (lonB - lonA) * t, lat: latA + (latB - latA) * t };
}
