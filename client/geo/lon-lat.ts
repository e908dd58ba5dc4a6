/** Degrees, WGS 84. */
export type LonLat = readonly [lon: number, lat: number];
