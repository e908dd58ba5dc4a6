/*
 * Asks `tilesNear` for road tiles along a line, with a reader that answers from memory: the index
 * lists the cells, and a tile's content is its own key.
 */
import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { roadCellBox, roadCellKey } from '../../geo/overlay-tiles.ts';
import { TileFiles } from './tile-files.ts';
import { tilesNear } from './tiles-near.ts';

/**
 * A hundred cells are more than the 70 tiles after which `TileFiles` drops unwanted ones, so the
 * answer is full only if the question itself keeps its tiles.
 */
const way = Array.from({ length: 100 }, (_, i) => [7.05 + i / 10, 46.55] as const);
const keys = way.map(([lon, lat]) => roadCellKey(lon, lat));
const listed = [...keys, roadCellKey(7.05, 46.85)];

const roadFiles = () =>
  new TileFiles({
    kind: 'roads',
    label: 'roads',
    extra: 'roads',
    addresses: { indexUrl: () => 'index', tileUrl: (_, key) => key, boxOf: roadCellBox },
    root: '.',
    clock: fakeRuntime(),
    read: async (url) =>
      url === './index'
        ? { tiles: Object.fromEntries(listed.map((key) => [key, { bytes: 99 }])) }
        : url.slice(2),
    decode: (name) => [name], // some tiles are lists of their own
  });

test('a question along a very long way is answered in full, and only from its own tiles', async () => {
  const files = roadFiles();
  const found = await tilesNear(files, 'alps', [...way, [Number.NaN, 0]], 0.02);
  expect(found).toEqual(keys.map((key) => [key]));
  expect(await tilesNear(files, 'alps', [[Number.NaN, 0]], 0.02)).toEqual([]);
});

test('a question that another range overtakes leaves the files of that one alone', async () => {
  const files = roadFiles();
  // Not awaited, so that the second range replaces the first while its index is still being read;
  // the question must then end empty without loading tiles.
  const answer = tilesNear(files, 'alps', way, 0.02);
  const next = await files.loadIndex('pyrenees');
  expect([await answer, files.index]).toEqual([[], next]);
});
