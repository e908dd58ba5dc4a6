// A part of a corridor, and a corridor that goes on to a given place.
import type { LonLat } from '../../geo/lon-lat.ts';
import { distM } from '../line/distance.ts';
import type { PaintedCorridor } from './corridor.ts';

/** Samples `i0` to `i1` as a corridor of their own. */
export function sliceLink(corridor: PaintedCorridor, i0: number, i1: number): PaintedCorridor {
  const { lon, lat, s, rad, paint, seg, ranges } = corridor;
  return {
    n: i1 - i0 + 1,
    lon: lon.slice(i0, i1 + 1),
    lat: lat.slice(i0, i1 + 1),
    s: s.slice(i0, i1 + 1).map((metres) => metres - s[i0]!),
    rad: rad.slice(i0, i1 + 1),
    paint: paint.slice(i0, i1 + 1),
    seg: seg.slice(i0, i1 + 1),
    ranges: ranges.map((range) => {
      if (!range || range.i1 < i0 || range.i0 > i1) return null;
      return { i0: Math.max(range.i0, i0) - i0, i1: Math.min(range.i1, i1) - i0 };
    }),
  };
}

/** Metres: a place this near to the end is the end. */
const THERE_M = 2;

/** The last stroke reaches to the place. */
export function extendLink(corridor: PaintedCorridor, to: LonLat): PaintedCorridor {
  const { n, lon, lat, s, rad, paint, seg, ranges } = corridor;
  const last = n - 1;
  const d = distM(lon[last]!, lat[last]!, ...to);
  if (d < THERE_M) return corridor;
  return {
    n: n + 1,
    lon: Float64Array.of(...lon, to[0]),
    lat: Float64Array.of(...lat, to[1]),
    s: Float64Array.of(...s, s[last]! + d),
    rad: Float64Array.of(...rad, rad[last]!),
    paint: Uint8Array.of(...paint, 1),
    seg: Int32Array.of(...seg, seg[last]!),
    ranges: ranges.map((range) => (range?.i1 === last ? { ...range, i1: n } : range)),
  };
}
