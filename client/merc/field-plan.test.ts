import { expect, test } from 'vitest';
import type { FieldEntry } from '../core/forecast-data.ts';
import { cellId, cellIndex, cellKeyAt, cellSW } from '../geo/frame.ts';
import { tileOf, u2lon, v2lat } from '../geo/mercator.ts';
import type { SourceCell } from '../ground/cells/cell-source.ts';
import { HALF_NODATA, makeNodeFieldPlan, resampleNodeField, snowSize } from './field-plan.ts';

/** Each square tells its row and column; every third column of cells is published in coarse squares. */
function cellOf(column: number): Pick<SourceCell, 'fieldA' | 'change'> {
  const w = column % 3 ? 360 : 90;
  const u16 = Uint16Array.from({ length: w * w }, (_, at) => 100 * Math.floor(at / w) + (at % w));
  const fieldA: FieldEntry = { u16, w, h: w, product: '', stats: null, dead: false, dispose() {} };
  return { fieldA, change: null };
}

test.each([9, 11, 12, 14])('snow on a node of level %i is that of the squares under it', (z) => {
  const [x, y] = tileOf(11.1, 46.95, z);
  const size = snowSize(z);
  const empty = 112;
  const cells = new Map<number, SourceCell>();
  for (let column = 95; column < 130; column++) {
    if (column === empty) continue;
    const cell = cellOf(column) as SourceCell;
    for (let row = 455; row < 485; row++) cells.set(cellKeyAt(column, row), cell);
  }
  const plan = makeNodeFieldPlan(z, x, y, size);
  const drawn = resampleNodeField(plan, (key) => cells.get(key), 'fieldA');
  const at = (t: number) => (t + 0.5) / size;
  for (const row of [0, size / 2, size - 1]) {
    const lat = v2lat((y + at(row)) / 2 ** z);
    const expected = Array.from({ length: size }, (_, t) => {
      const lon = u2lon((x + at(t)) / 2 ** z);
      const column = cellIndex(lon);
      if (column === empty) return HALF_NODATA;
      const [west, south] = cellSW(cellId(column, cellIndex(lat))).map((deg) => deg - 0.5 / 3600);
      const w = column % 3 ? 360 : 90;
      return 100 * Math.floor((1 - 10 * (lat - south)) * w) + Math.floor(10 * (lon - west) * w);
    });
    expect([...drawn.subarray(row * size, (row + 1) * size)]).toEqual(expected);
  }
});
