// Snow as it is drawn from afar, where many of a field's squares lie under one texel: their mean. Pure.

import { halfValues } from '../core/raster/half-float.ts';
import { toHalf } from '../core/raster/to-half.ts';
import type { FieldEntry } from '../forecast/records.ts';
import { HALF_SECOND_TENTHS } from '../geo/frame.ts';
import { lat2v, lon2u, u2lon, v2lat } from '../geo/mercator.ts';

/** A cell's snow in the texels whose middles lie in it. */
export interface FarSnow {
  /** Half floats of metres, row by row from the north; -1 is no data. */
  readonly u16: Uint16Array;
  readonly w: number;
  /** Its north-west texel, counted around the world from the west and from the north. */
  readonly column: number;
  readonly row: number;
}

interface Seen {
  readonly cellKey: number;
  readonly texelsAround: number;
  /** Null where a texel is about as small as a square. */
  readonly snow: FarSnow | null;
}

/** Squares under a texel from which on they are averaged. */
const FEWEST = 2;
const NO_DATA = toHalf(-1);

/** While a day comes in, its nodes are built again and again from the same fields. */
const seen = new WeakMap<FieldEntry, Seen[]>();

/** The world is `texelsAround` texels wide and high. */
export function farSnowOf(field: FieldEntry, cellKey: number, texelsAround: number) {
  let views = seen.get(field);
  if (!views) {
    views = [];
    seen.set(field, views);
  }
  let view = views.find((it) => it.texelsAround === texelsAround && it.cellKey === cellKey);
  if (!view) {
    view = { cellKey, texelsAround, snow: average(field, cellKey, texelsAround) };
    views.push(view);
  }
  return view.snow;
}

function average({ u16, w, h }: FieldEntry, cellKey: number, around: number): FarSnow | null {
  // Tenths of a degree.
  const west = (cellKey >> 16) - HALF_SECOND_TENTHS;
  const north = ((cellKey << 16) >> 16) + 1 - HALF_SECOND_TENTHS;
  const firstFrom = (edge: number) => Math.ceil(around * edge - 0.5);
  const column = firstFrom(lon2u(west / 10));
  const row = firstFrom(lat2v(north / 10));
  const width = firstFrom(lon2u((west + 1) / 10)) - column;
  const height = firstFrom(lat2v((north - 1) / 10)) - row;
  if (w * h < FEWEST * width * height) return null;
  const columns = edgesIn(w, width, (t) => 10 * u2lon((column + t) / around) - west);
  const rows = edgesIn(h, height, (t) => north - 10 * v2lat((row + t) / around));
  const means = new Uint16Array(width * height);
  for (let ty = 0, to = 0; ty < height; ty++) {
    for (let tx = 0; tx < width; tx++, to++) {
      means[to] = meanOf(u16, w, columns[tx], columns[tx + 1], rows[ty], rows[ty + 1]);
    }
  }
  return { u16: means, w: width, column, row };
}

/** Of half floats in rows of `w`, those with data; there is always one to ask, where the second edge is the first. */
export function meanOf(
  u16: Uint16Array,
  w: number,
  left: number,
  right: number,
  top: number,
  bottom: number,
): number {
  const end = Math.max(top + 1, bottom) * w;
  const width = Math.max(1, right - left);
  const metres = halfValues();
  let sum = 0;
  let count = 0;
  for (let from = top * w + left; from < end; from += w) {
    for (let at = from; at < from + width; at++) {
      const depth = metres[u16[at]];
      if (depth < 0) continue;
      sum += depth;
      count++;
    }
  }
  return count ? toHalf(sum / count) : NO_DATA;
}

/** The first square of each texel, and where the last one ends; a square lies where its middle does. */
function edgesIn(squares: number, texels: number, shareAt: (texel: number) => number): Uint16Array {
  const edges = new Uint16Array(texels + 1);
  for (let texel = 0; texel <= texels; texel++) {
    const first = Math.ceil(squares * shareAt(texel) - 0.5);
    edges[texel] = Math.min(texel < texels ? squares - 1 : squares, Math.max(0, first));
  }
  return edges;
}
