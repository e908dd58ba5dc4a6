import { expect, test } from 'vitest';
import type { WorldRect } from '../../geo/rectangles.ts';
import { REGIONS } from '../../geo/regions.ts';
import type { CellEntry } from '../app-state.ts';
import { cellsInViews, inLoadOrder, listCells } from './plan-cells.ts';

test('a range lists its own cells, blocks, and the far ground that no block covers', () => {
  const file = { bytes: 1 };
  const index = {
    coarse: { E0040_N0450: file, E0038_N0450: file, W0005_N0427: file },
    far: { E0040_N0450: file, E0101_N0481: file, E0120_N0490: file },
    farfill: { E0100_N0480: { ...file, bbox: [10, 48, 10.8, 48.8], cells: ['E0101_N0481'] } },
  } as const;
  const list = (id: keyof typeof REGIONS) =>
    listCells(index, REGIONS[id], () => [1, 2]).map(({ cid, fillBlock, fill }) => [
      cid,
      fillBlock,
      fill,
    ]);
  expect(list('alps')).toEqual([
    ['E0040_N0450', false, false],
    ['E0100_N0480', true, true],
    ['E0120_N0490', false, true],
  ]);
  expect(list('pyrenees')).toEqual([
    ['E0038_N0450', false, false],
    ['W0005_N0427', false, false],
  ]);
});

/** A row of cells along x, 1 km apart. */
const row = (count: number): CellEntry[] =>
  Array.from({ length: count }, (_, at) => ({
    cid: `c${at}`,
    lon: 0,
    lat: 0,
    cx: 1000 * at,
    cz: 0,
    fillBlock: false,
    fill: false,
  }));

const viewAt = (x: number, meshR: number, maxTiles = 400) => ({
  t: { x, z: 0 },
  P: { meshR, maxTiles, fineFieldR: 0, screen: true },
});

const noRect = (): WorldRect => [0, 0, 0, 0];

test('views to come add 80 cells at most, and the first view as many as it may', () => {
  const cells = row(600);
  const views = [viewAt(0, 100_500), viewAt(200_000, 50_500), viewAt(400_000, 50_500)];
  const listed = cellsInViews(cells, views, noRect);
  expect(listed.size).toBe(101 + 80);
  expect(listed.has('c400')).toBe(false);
  // Alone, the same view is the first.
  expect(cellsInViews(cells, views.slice(1, 2), noRect).size).toBe(101);
  expect([...cellsInViews(cells, [viewAt(5000, 1e7, 3)], noRect).keys()]).toEqual([
    'c5',
    'c4',
    'c6',
  ]);
});

test('a block counts from its edge, not from its middle', () => {
  const block = { ...row(1)[0], cid: 'block', cx: 32_000, cz: 44_000, fillBlock: true };
  const rect: WorldRect = [0, 0, 64_000, 88_000];
  const distM = (x: number) =>
    cellsInViews([block], [viewAt(x, 20_000)], () => rect).get('block')?.distM;
  expect(distM(500)).toEqual([0]);
  expect(distM(-3000)).toEqual([3000]);
  expect(distM(-20_000)).toBeUndefined();
});

test('what is on the screen comes first, the largest ahead', () => {
  const cell = (cid: string, distM: (number | undefined)[], px: number[]) => ({
    entry: { ...row(1)[0], cid },
    distM,
    px,
  });
  const ordered = inLoadOrder([
    cell('later view', [undefined, undefined, 1], [0, 0, 9]),
    cell('next view', [undefined, 1, 1], [0, 9, 9]),
    cell('behind the camera', [1], [0]),
    cell('small', [2, 5], [3, 9]),
    cell('large', [8], [5]),
    cell('farther behind', [9, 1], [0, 9]),
    cell('small but near', [1], [3]),
  ]);
  expect(ordered.map(({ entry }) => entry.cid)).toEqual([
    'large',
    'small but near',
    'small',
    'behind the camera',
    'farther behind',
    'next view',
    'later view',
  ]);
});
