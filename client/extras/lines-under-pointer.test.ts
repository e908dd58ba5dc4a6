/*
 * Checks the way from a pointer to a lit line: which line is nearest, which one glows, and how
 * often a search is made. Fake layers stand at fixed distances whatever the coordinates, and
 * record each index they are told to light, so the order of calls can be compared.
 */
import { expect, test } from 'vitest';
import { fakeRuntime } from '../core/fake-runtime.ts';
import { createLineGlow } from './line-glow.ts';
import { createLineHover } from './line-hover.ts';
import type { DrawnLine } from './lines/line-feature.ts';
import type { LineOverlay } from './lines/line-overlay.ts';
import { nearestLine } from './nearest-line.ts';

/** Draws the lines of these ids, each so many pixels from wherever one points. */
function layerOf(lines: Record<string, number>) {
  const lit: number[] = [];
  const layer = {
    feats: Object.keys(lines).map((id) => ({ id }) as DrawnLine),
    pick(_x: number, _y: number, radius: number) {
      const [nearest] = Object.entries(lines).sort((a, b) => a[1] - b[1]);
      if (!nearest || nearest[1] > radius) return null;
      const index = layer.feats.findIndex(({ id }) => id === nearest[0]);
      return { feat: layer.feats[index], index, dist: nearest[1] };
    },
    setHover: (index: number) => lit.push(index),
  };
  // The same object comes back, not a copy, so a test that replaces `feats` also changes what
  // `pick` searches.
  return Object.assign(layer as unknown as LineOverlay, { lit });
}

test.each([
  ['the nearest of what skis use', { run: 6 }, { tour: 3 }, { road: 0 }, 'tour'],
  ['the piste where a tour is as near', { run: 3 }, { tour: 3 }, { road: 0 }, 'run'],
  ['a road where nothing else is near', { run: 9 }, {}, { road: 7 }, 'road'],
  ['nothing', { run: 9 }, { tour: 9 }, { road: 8 }, undefined],
  ['what stands behind a run that steps aside', { own: 1 }, { tour: 7 }, {}, 'tour'],
])('a point means %s', (_, runs, tours, roads, expected) => {
  // Roads form a later group: a road at 0 still loses to a tour at 3, and it has a smaller radius
  // of its own.
  const groups = [
    { layers: [layerOf(runs), layerOf(tours)], radius: 8 },
    { layers: [layerOf(roads)], radius: 7 },
  ];
  expect(nearestLine(groups, 0, 0, ({ feat }) => feat.id === 'own')?.feat.id).toBe(expected);
});

test('the line under the pointer glows, else that of the open card, also when the map draws others', () => {
  const layer = layerOf({ a: 1, b: 2 });
  const [a, b] = layer.feats.map((feat) => ({ layer, feat }));
  const glow = createLineGlow();
  glow.choose(b);
  glow.point(a);
  glow.point(null);
  // Taking the pointer away falls back to the chosen line. Both are in one layer, so no -1 comes
  // between.
  expect(layer.lit).toEqual([1, 0, 1]);
  layer.feats = [...layer.feats].reverse();
  glow.follow();
  glow.follow();
  layer.feats = [];
  glow.follow();
  // Reversing puts b at 0. The second `follow` finds the same array and does nothing; in the empty
  // one b is not found, which gives -1.
  expect(layer.lit).toEqual([1, 0, 1, 0, -1]);
});

test('a pointer that hardly moves has no line looked for', async () => {
  const clock = fakeRuntime();
  let looks = 0;
  const find = () => {
    looks++;
    return null;
  };
  const hover = createLineHover(find, createLineGlow(), clock);
  const at = async (waitMs: number, x: number) => {
    await clock.advance(waitMs);
    hover.at(x, 0);
    return looks;
  };
  // At 50 ms and 2 pixels the old answer holds. Then 5 pixels from the last search, and later 100
  // ms after it, each force a new one.
  expect([await at(0, 0), await at(50, 2), await at(10, 5), await at(100, 5)]).toEqual([
    1, 1, 2, 3,
  ]);
});
