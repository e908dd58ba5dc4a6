import { expect, test } from 'vitest';
import { halfAt } from '../core/raster/half-float.ts';
import { toHalf } from '../core/raster/to-half.ts';
import type { FieldEntry } from '../forecast/records.ts';
import { cellId, cellIndex, cellKeyAt, cellSW } from '../geo/frame.ts';
import { lat2v, lon2u, tileOf, u2lon, v2lat } from '../geo/mercator.ts';
import type { SourceCell } from '../ground/cells/cell-source.ts';
import { HALF_NODATA, makeNodeFieldPlan, resampleNodeField, snowSize } from './node-fields.ts';

const EMPTY = 112;
/** Every third column of cells is published in squares of 120 m, the others in ones of 30 m. */
const squaresOf = (column: number) => (column % 3 ? 360 : 90);

function cellsOf(halfOf: (row: number, column: number) => number): Map<number, SourceCell> {
  const cells = new Map<number, SourceCell>();
  for (let column = 95; column < 130; column++) {
    if (column === EMPTY) continue;
    const w = squaresOf(column);
    const u16 = Uint16Array.from({ length: w * w }, (_, at) => halfOf(Math.floor(at / w), at % w));
    const fieldA: FieldEntry = { u16, w, h: w, product: '', stats: null };
    const cell = { fieldA, change: null } as SourceCell;
    for (let row = 455; row < 485; row++) cells.set(cellKeyAt(column, row), cell);
  }
  return cells;
}

test.each([12, 14])('near snow, on a node of level %i, is that of the squares under it', (z) => {
  const [x, y] = tileOf(11.1, 46.95, z);
  const size = snowSize(z);
  const cells = cellsOf((row, column) => 100 * row + column);
  const plan = makeNodeFieldPlan(z, x, y, size);
  const drawn = resampleNodeField(plan, (key) => cells.get(key), 'fieldA');
  const at = (t: number) => (t + 0.5) / size;
  for (const row of [0, size / 2, size - 1]) {
    const lat = v2lat((y + at(row)) / 2 ** z);
    const expected = Array.from({ length: size }, (_, t) => {
      const lon = u2lon((x + at(t)) / 2 ** z);
      const column = cellIndex(lon);
      if (column === EMPTY) return HALF_NODATA;
      const [west, south] = cellSW(cellId(column, cellIndex(lat))).map((deg) => deg - 0.5 / 3600);
      const w = squaresOf(column);
      return 100 * Math.floor((1 - 10 * (lat - south)) * w) + Math.floor(10 * (lon - west) * w);
    });
    expect([...drawn.subarray(row * size, (row + 1) * size)]).toEqual(expected);
  }
});

test.each([
  [8, 108],
  [9, 108],
  [9, 110],
  [11, 110],
])('far snow, on a node of level %i, is the mean of the squares with data', (z, column) => {
  const [x, y] = tileOf(11.1, 46.95, z);
  const size = snowSize(z);
  // Threads a square wide, and ground without a forecast.
  const metres = (line: number, place: number) =>
    place % 7 === 3 ? -1 : line % 5 === 2 ? 4 : 1 + place / 90;
  const cells = cellsOf((line, place) => toHalf(metres(line, place)));
  const plan = makeNodeFieldPlan(z, x, y, size);
  const drawn = resampleNodeField(plan, (key) => cells.get(key), 'fieldA');
  const [west, south] = cellSW(cellId(column, 469)).map((deg) => deg - 0.5 / 3600);
  const w = squaresOf(column);
  const sums = new Map<number, { total: number; count: number }>();
  for (let i = 0; i < w * w; i++) {
    const [line, place] = [Math.floor(i / w), i % w];
    const u = lon2u(west + (place + 0.5) / w / 10);
    const v = lat2v(south + 0.1 - (line + 0.5) / w / 10);
    const [tx, ty] = [Math.floor((u * 2 ** z - x) * size), Math.floor((v * 2 ** z - y) * size)];
    const depth = metres(line, place);
    if (depth < 0 || tx < 0 || ty < 0 || tx >= size || ty >= size) continue;
    const { total, count } = sums.get(ty * size + tx) ?? { total: 0, count: 0 };
    sums.set(ty * size + tx, { total: total + depth, count: count + 1 });
  }
  // A texel on the cell's border may belong to the neighbour.
  const isInside = (at: number) => [-size, -1, 1, size].every((by) => sums.has(at + by));
  const off = [...sums]
    .filter(([at]) => isInside(at))
    .map(([at, { total, count }]) => Math.abs(halfAt(drawn, at) - total / count));
  expect(off.length).toBeGreaterThan(50);
  expect(Math.max(...off)).toBeLessThan(0.01);
});
