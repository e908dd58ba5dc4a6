import { expect, test } from 'vitest';
import { fakeRuntime } from '../core/fake-runtime.ts';
import { fakePlanMap } from '../map/plan/fake-plan-map.ts';
import type { SpotHost } from './host.ts';
import { createSquareMarker } from './square-marker.ts';

const [HERE, BESIDE, BLOCK] = ['E0111_N0469', 'E0112_N0469', 'E0113_N0469'];

test('a spot has its square wherever the forecast reaches, also off the screen', () => {
  const block = { bytes: 1, bbox: [11.3, 46.9, 11.6, 47.2], cells: [BLOCK] } as const;
  const { S, frame } = fakePlanMap(fakeRuntime(), [HERE], {
    index: { far: { [BESIDE]: { bytes: 1 } }, farfill: { [BLOCK]: block } },
  });
  const { squareAt } = createSquareMarker({ S } as unknown as SpotHost);
  const cellsAt = [11.15, 11.25, 11.35].map((lon) => squareAt(...frame.toWorld(lon, 46.95))?.cell);
  expect(cellsAt).toEqual([HERE, undefined, undefined]);
  expect(S.ts?.tiles.size).toBe(0);
});
