/*
 * Pins the wording and the thresholds of the terrain note, with inputs placed just to either side
 * of a limit where rounding or tolerance decides.
 */
import { expect, test } from 'vitest';
import {
  deepLinkStep,
  mercTerrainStatus,
  roundRes,
  type TerrainNoteInputs,
  terrainLabelRes,
  terrainNote,
} from './terrain-note.ts';

test('spacings are told in steps that people know', () => {
  // Steps are compared by ratio, so 5 gives way to 10 at √50 ≈ 7.071, and 30 to 60 at about 42.4.
  // From 4.5 on, tenths are no longer told.
  const told = [0, -1, 0.83, 3.26, 4.49, 4.5, 7.07, 7.08, 21, 31, 43, 5000].map(roundRes);
  expect(told).toEqual([Number.NaN, Number.NaN, 0.8, 3.3, 4.5, 5, 5, 10, 15, 30, 60, 960]);
});

const place = 'Meran';

// 6.3 is more than 1.25 × 5, yet both round to 5 m, so it passes for the finest; 7.1 rounds to 10
// and does not. Ground elsewhere is named below 30 / 1.25 = 24 m, which 25 misses.
test.each<[TerrainNoteInputs, string | null]>([
  [{ loading: true, loadingRes: 0.8, drawn: 30 }, 'Loading 0.8 m terrain…'],
  [{ loading: true, loadingRes: 0 }, 'Loading terrain…'],
  [{}, null],
  [{ drawn: 0.83, finest: 0.8 }, '0.8 m terrain, the finest here'],
  [{ drawn: 30, finest: 5, tooFar: true }, '30 m terrain · zoom in for 5 m'],
  [{ drawn: 30, finest: 5 }, '30 m terrain · 5 m not loaded yet'],
  [{ drawn: 6.3, finest: 5 }, '5 m terrain, the finest here'],
  [{ drawn: 7.1, finest: 5 }, '10 m terrain · 5 m not loaded yet'],
  [{ drawn: 5, finest: 30 }, '5 m terrain, the finest here'],
  [{ drawn: 30, elsewhere: { res: 0.8, place } }, '30 m terrain, the finest here · 0.8 m in Meran'],
  [{ drawn: 30, elsewhere: { res: 25, place } }, '30 m terrain, the finest here'],
  [mercTerrainStatus({ drawn: 30, finest: 5, pending: true }), '30 m terrain · 5 m not loaded yet'],
])('%o reads "%s"', (inputs, line) => {
  // Numbers stay on the line of their units.
  expect(terrainNote(inputs)).toBe(line?.replace(/(\d) m\b/g, '$1\u00a0m') ?? null);
});

test('a download tells its spacing', () => {
  // The pattern is anchored at both ends, so a leading space or another noun gives undefined,
  // while plain `terrain` gives null.
  const labels = ['1.6 m terrain', 'Deep terrain', 'terrain', ' 5 m terrain', '5 m imagery', 7];
  expect(labels.map((label) => terrainLabelRes(label, 0.4))).toEqual([
    1.6,
    0.4,
    null,
    undefined,
    undefined,
    undefined,
  ]);
});

test('a shared close-up steps onto finer ground only, up to the finest', () => {
  const h = 2000;
  expect(deepLinkStep({ h, res: 5, prevRes: 5 })).toBeNull();
  expect(deepLinkStep({ h: Number.NaN, res: 5 })).toBeNull();
  // The last step is reached within 1.15 × 0.8 = 0.92 m, so 0.9 ends it and 1.6 does not. Where no
  // finest spacing is known, the first step is also the last.
  const steps = [0.9, 1.6].map((res) => deepLinkStep({ h, res, finest: 0.8 })?.last);
  expect([...steps, deepLinkStep({ h, res: 30 })?.last]).toEqual([true, false, true]);
});
