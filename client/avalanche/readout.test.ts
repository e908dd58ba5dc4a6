/*
 * Checks the reader's answers on made-up ground. Most tests go through `read`, which packs one
 * steepness, region and day into tiny rasters and asks `at` about a single point, so each test
 * changes only the input that it is about. The cliff test calls `cliffBelow` directly with height
 * functions instead.
 */
import { expect, test } from 'vitest';
import type { AvalancheDayFile } from '../bulletins/day-file.ts';
import { rg8NearestTexture } from '../ground/data-textures.ts';
import { AvyReader } from './readout.ts';

const IDS = [null, 'AT-07-01', 'AT-07-02'];

const DAY: AvalancheDayFile = {
  day: '2026-12-22',
  bulletins: [
    {
      src: 'AT-07',
      max: 3,
      danger: {
        all_day: [
          { lvl: 3, lo: 2000 },
          { lvl: 2, hi: 2000 },
        ],
      },
      problems: [{ type: 'wind_slab', asp: ['N', 'NE'], lo: 2000 }],
    },
  ],
  regions: { 'AT-07-01': 0 },
  coverage: { 'AT-07': { status: 'ok' } },
};

/** A slope of so many degrees that faces north, in a region, with a fine texel of flags. */
function read(
  { degrees = 38, region = 1, z = 2400, fine = 0, daily = DAY as AvalancheDayFile | null },
  terrainOnly?: true,
) {
  // One byte holds the steepness in quarter degrees from 1, so 38° becomes 153; 0 stands for
  // unread ground and 255 for rock wall.
  const blob = Number.isNaN(degrees) ? 0 : degrees < 0 ? 255 : 1 + 4 * degrees;
  const u8 = Uint8Array.of(blob, 1, fine, 1 + 4 * 70);
  const ter = {
    ...owner,
    u8,
    tex: rg8NearestTexture(u8, 1, 2),
    w: 1,
    h: 2,
    n: 1,
    fn: 1,
    fineY: 1,
    coarse: false,
  };
  // All four texels are alike, so the corner asked about does not matter. The first two bytes are
  // the region's index into `IDS`, low byte first, and the third is the coverage class.
  const bytes = Uint8Array.from([1, 1, 1, 1].flatMap(() => [region, 0, 22, 0]));
  const reg = { u8: bytes, n: 2 };
  const days = {
    daily,
    periodShown: 'morning' as const,
    period: () => 'morning' as const,
    sides: { advice: null, trans: null, conditions: null },
    state: { valid: true } as never,
    otherHalf: null,
    overviewFor: () => null,
  };
  // With `terrainOnly` set, `at` drops the region's rows although `DAY` rates it.
  const summary = terrainOnly && { rated: 0, flags: 0, srcs: new Set<string>(), terrainOnly };
  return new AvyReader(
    { ids: IDS, days, summary: summary ?? null, treelineOf: () => 1900 },
    'en',
  ).at(ter, reg, 0.5, 0.5, 0, 0, z);
}
const owner = { dead: false, dispose() {} };

test('the class follows steepness, height and aspect', () => {
  const high = read({});
  expect(high).toMatchObject({ cls: 3, label: 'high', estimated: false, wall: false, msa: 38 });
  expect(high?.cov.text).toBe('2+ operators claim 4G');
  expect(high?.around).toMatchObject({ mask: 1, msa: 38 });
  expect(read({ degrees: 28 })).toMatchObject({ cls: 1 });
  // 1500 m lies under the 2000 m bound, where `DAY` gives level 2 instead of 3.
  const low = read({ z: 1500 });
  expect(low && 'rr' in low && low.rr).toBeLessThan(high && 'rr' in high ? high.rr : 0);
});

test("rock has no class, on the model's lattice or a finer one", () => {
  for (const wall of [read({ degrees: -1 }), read({ fine: 1 })]) {
    expect(wall).toMatchObject({ wall: true, wallDeg: 60, inputs: { dl: 3 }, around: { msa: 60 } });
    expect(wall).not.toHaveProperty('cls');
  }
});

// Region 0 meets the null in `IDS`, so there is no place at all; region 2 has an id but no entry
// in `DAY.regions`, so its steepness is still told.
test.each([
  ['no region', { region: 0 }, null],
  ['terrain that has not been read', { degrees: Number.NaN }, { inputs: null }],
  ['a region that nobody rates', { region: 2 }, { inputs: null, msa: 38 }],
  ['a day without a file', { daily: null }, { inputs: null, msa: 38 }],
])('%s gives no class', (_name, place, expected) => {
  if (expected) expect(read(place)).toMatchObject(expected);
  else expect(read(place)).toBeNull();
});

test('a day that rates nothing tells the steepness alone', () => {
  expect(read({}, true)).toMatchObject({ inputs: null, terrainOnly: true, msa: 38 });
});

test('a cliff that only finer ground shows is told once that has come', () => {
  const days = { daily: null } as never;
  const reader = new AvyReader({ ids: IDS, days, summary: null, treelineOf: () => 1900 }, 'en');
  const slope = (x: number) => 3000 - 0.7 * x;
  // The slope falls 7 m per 10 m step, about 35° and no cliff; the step from 100 to 110 falls 67
  // m, about 82°.
  const cliff = (x: number) => slope(x) - (x > 100 ? 60 : 0);
  expect(reader.cliffBelow(0, 0, slope, 10, 10, 'coarse')).toBeNull();
  // The same point is asked again, and only the other `ground` word keeps the remembered null from
  // being returned.
  expect(reader.cliffBelow(0, 0, cliff, 10, 10, 'fine')).toMatchObject({ at: 100 });
});
