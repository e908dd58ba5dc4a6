// What a drawn area is called: after the place nearest to its middle.

import { number, t } from '../../../core/language/i18n.ts';
import { metresPerLon } from '../../../geo/frame.ts';
import { M_LAT } from './area.ts';

export interface NamedPlace {
  readonly name?: string;
  readonly lon: number;
  readonly lat: number;
}

const RAD = Math.PI / 180;
/** Around a small circle there may be no place inside it. */
const LEAST_REACH_M = 4000;
/** Peaks may carry theirs in their name. */
const HEIGHT = /\s\d{3,4}\s?m$/;

export const distMLonLat = (lon0: number, lat0: number, lon1: number, lat1: number): number =>
  Math.hypot((lon1 - lon0) * metresPerLon(lat0), (lat1 - lat0) * M_LAT);

/** Looks in a box of that reach. */
export function nearestPlace<Place extends NamedPlace>(
  places: readonly Place[],
  lon: number,
  lat: number,
  maxM: number,
): { p: Place; d: number } | null {
  const highDeg = maxM / M_LAT;
  const wideDeg = highDeg / Math.max(0.2, Math.cos(lat * RAD));
  let nearest: { p: Place; d: number } | null = null;
  for (const p of places) {
    if (!p.name || !(Math.abs(p.lon - lon) <= wideDeg) || !(Math.abs(p.lat - lat) <= highDeg)) {
      continue;
    }
    const d = distMLonLat(lon, lat, p.lon, p.lat);
    if (!nearest || d < nearest.d) nearest = { p, d };
  }
  return nearest;
}

export const areaKm = (radiusM: number): string =>
  radiusM < 1000 ? `${Math.round(radiusM)} m` : `${number(Math.round(radiusM / 100) / 10)} km`;

export function areaName(
  places: readonly NamedPlace[],
  lon: number,
  lat: number,
  radiusM: number,
): string {
  const found = nearestPlace(places, lon, lat, Math.max(2 * radiusM, LEAST_REACH_M));
  const name = found?.p.name?.replace(HEIGHT, '').replace(/\s+/g, ' ').trim();
  const distance = areaKm(radiusM);
  return name ? `${name}, ${distance}` : t('Area {distance}', { distance });
}
