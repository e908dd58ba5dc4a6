import { expect, test } from 'vitest';
import { rankedRun, runTileOf } from './ranked-tours.ts';

test.each([
  [[11.39, 47.26], ['E0110_N0470-2-1-1', 'E0110_N0470'], 'E0110_N0470'],
  [[11.39, 47.26], ['E0110_N0470-2-0-1', 'E0110_N0470-2-1-1'], 'E0110_N0470-2-1-1'],
  [[11.01, 47.01], ['E0110_N0470-2-1-1', 'E0110_N0470-2-0-0'], 'E0110_N0470-2-0-0'],
  // A point on an edge belongs to the east.
  [[11.25, 47.1], ['E0110_N0470-2-0-0', 'E0110_N0470-2-0-1'], 'E0110_N0470-2-0-1'],
  [[-0.3, 42.7], ['W0005_N0425'], 'W0005_N0425'],
  [[11.39, 47.26], ['E0110_N0465'], null],
] as const)('finds the tile of %o', (at, tiles, tile) => {
  expect(runTileOf(tiles, at)).toBe(tile);
});

test('finds a run by its number, where it has a line that is not known to be wrong', async () => {
  const files: Record<string, unknown> = {
    'places/overlays/tours/pyrenees/index.json': {
      tiles: { W0005_N0425: {} },
      denied: { ids: [6] },
    },
    'places/overlays/tours/pyrenees/W0005_N0425.json': {
      runs: [
        { id: 6, line: [1, 2, 3, 4] },
        { id: 7, line: [1, 2, 3, 4] },
        { id: 8, line: [1, 2] },
      ],
    },
  };
  const find = (id: number, r: 'a' | 'p' = 'p') =>
    rankedRun({ id, r, lon: -0.3, lat: 42.7 }, async (url) => files[url] ?? null);
  expect(await find(7)).toMatchObject({ run: { id: 7 }, region: 'pyrenees' });
  expect(await Promise.all([find(6), find(8), find(9), find(7, 'a')])).toEqual(Array(4).fill(null));
});
