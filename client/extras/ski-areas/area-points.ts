// Points along the outline of a ski area, where it is laid on the ground, and inside it, where its snow is read.
import { METRES_PER_DEGREE, metresPerLon } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { pointInRing, type Ring, type SkiArea } from './ski-area.ts';

const cosOf = (latitude: number) => Math.cos((latitude * Math.PI) / 180);

/** A smaller area is read as if it had so much, km². */
const LEAST_KM2 = 0.05;
/** Degrees. */
const LEAST_STEP = 0.0002;

/** A ring without an edge longer than `maxM` metres. */
export function densifyRing({ lon, lat }: Ring, maxM = 160): Ring {
  const dense = { lon: [lon[0]], lat: [lat[0]] };
  const eastM = metresPerLon(lat[0]);
  for (let i = 1; i < lon.length; i++) {
    const [dx, dy] = [lon[i] - lon[i - 1], lat[i] - lat[i - 1]];
    const pieces = Math.max(1, Math.ceil(Math.hypot(dx * eastM, dy * METRES_PER_DEGREE) / maxM));
    for (let piece = 1; piece < pieces; piece++) {
      dense.lon.push(lon[i - 1] + (dx * piece) / pieces);
      dense.lat.push(lat[i - 1] + (dy * piece) / pieces);
    }
    dense.lon.push(lon[i]);
    dense.lat.push(lat[i]);
  }
  return dense;
}

/** About `n` points on a regular grid; the area's middle where none of them lies inside. */
export function samplePoints({ bb, c, rings, areaKm2 }: SkiArea, n = 90): readonly LonLat[] {
  const [west, south, east, north] = bb;
  const sideM = Math.sqrt((Math.max(areaKm2, LEAST_KM2) * 1e6) / n);
  const step = Math.max(sideM / METRES_PER_DEGREE, LEAST_STEP);
  const stepEast = step / cosOf((south + north) / 2);
  const points: LonLat[] = [];
  for (let lat = south + step / 2; lat < north; lat += step) {
    for (let lon = west + stepEast / 2; lon < east; lon += stepEast) {
      if (rings.some((ring) => pointInRing(lon, lat, ring))) points.push([lon, lat]);
    }
  }
  return points.length ? points : [c];
}

/** Null for less than two known heights. */
export function elevRange(heights: readonly number[]): readonly [low: number, high: number] | null {
  const known = heights.filter(Number.isFinite);
  return known.length < 2 ? null : [Math.min(...known), Math.max(...known)];
}
