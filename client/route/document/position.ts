// Positions as a tour keeps them: to 0.000001 degrees, about ten centimetres.
import type { LonLat } from '../../geo/lon-lat.ts';

export const isPosition = (value: unknown): value is LonLat =>
  Array.isArray(value) && isWithin(value[0], 180) && isWithin(value[1], 90);

const isWithin = (deg: unknown, most: number) => typeof deg === 'number' && Math.abs(deg) <= most;

export const isLine = (value: unknown, fewest = 2): value is LonLat[] =>
  Array.isArray(value) && value.length >= fewest && value.every(isPosition);

/** Halves go up. Never −0, which JSON would not bring back. */
const round = (deg: number) => Math.floor(deg * 1e6 + 0.5) / 1e6;

export const rounded = ([lon, lat]: LonLat): LonLat => [round(lon), round(lat)];
