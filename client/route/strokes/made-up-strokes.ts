// For tests: places given in metres.
import type { LonLat } from '../../geo/lon-lat.ts';

/** Metres north and east of a place in the Alps. */
export const at = (north: number, east = 0): LonLat => [
  11 + east / (111_320 * Math.cos((47 * Math.PI) / 180)),
  47 + north / 111_320,
];
