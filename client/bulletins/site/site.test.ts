import { expect, test } from 'vitest';
import { aspectsOfMask, maskOfBearings, octantOf } from '../aspects.ts';
import { type PointFacts, siteAtPoint } from './site-at-point.ts';
import { sunFromAspect } from './sun-side.ts';
import { sampleOffsets, treelineAtMap, treelineOf, treelineWords } from './treeline.ts';

const [N, E, S] = [1, 4, 16];
const FOREST = 10;
const SHRUBS = 20;

test.each([
  [360, 'N'],
  [-22.5, 'N'],
  [22.5, 'NE'],
  [-22.6, 'NW'],
  [Number.NaN, undefined],
])('a slope that faces %d° faces %s', (deg, name) => {
  expect(octantOf(deg)?.name).toBe(name);
});

test('bearings make a set of octants', () => {
  expect(maskOfBearings([0, 10, 360, null])).toBe(N);
  expect(aspectsOfMask(N | S)).toEqual(['N', 'S']);
});

test.each([
  [S, 'morning', 'sunny', 'from the slope’s aspect, not from a shadow model'],
  [E, 'morning', 'sunny', 'from the slope’s aspect, not from a shadow model'],
  [E, 'afternoon', 'shady', 'from the slope’s aspect, not from a shadow model'],
  [E, undefined, null, 'no steep ground here to read a sun side from'],
  [N | S, undefined, null, 'the steep ground here faces both sides of the sky'],
  [null, 'morning', null, 'no steep ground here to read a sun side from'],
])('the octants %s in the %s lie on the side %s', (mask, period, value, note) => {
  expect(sunFromAspect(mask, period)).toMatchObject({ value, note });
});

const forestAt = (...heights: number[]) => heights.map((z) => ({ z, code: FOREST }));

test('the treeline lies near the top of the forest, without its highest trees', () => {
  const samples = [2100, 1500, 1600, 1700, 1800, 1900, 2000];
  expect(treelineOf([...forestAt(...samples), { z: 2600, code: SHRUBS }])).toMatchObject({
    z: 2000,
    source: 'forest',
    band: 100,
    low: 1500,
    high: 2100,
  });
});

test('two trees make no treeline: the regional one stands in', () => {
  const few = forestAt(1500, 1600);
  expect(treelineOf(few)).toMatchObject({ z: 1900, source: 'regional', band: 150, n: 2 });
  expect(treelineOf(few, { regional: 2050 }).z).toBe(2050);
});

test('a map answers from 120 places around the point, as far as it holds them', () => {
  expect(sampleOffsets()).toHaveLength(120);
  const slope = {
    heightAt: (x: number) => (x < 0 ? null : 1800 + x),
    landcoverAt: (_: number, z: number) => (z < 0 ? -1 : FOREST),
  };
  const found = treelineAtMap(slope, 0, 0);
  expect(found).toMatchObject({ source: 'forest', r: 300, radius: 300, low: 1800, high: 2100 });
  expect(found.seen).toBeGreaterThan(Number(found.n));
  const unknown = treelineAtMap({ heightAt: () => 1800, landcoverAt: () => -1 }, 0, 0);
  expect(unknown).toMatchObject({ source: 'regional', seen: 0, n: 0, r: 300 });
  expect(treelineAtMap(null, 0, 0)).toMatchObject({ source: 'regional', n: 0 });
});

test('the treeline in words tells how sure it is', () => {
  expect(treelineWords(treelineOf(forestAt(1800, 1850, 1900.4), { radius: 300 }))).toBe(
    'Treeline here: about 1900 m, from the forest within about 300 m (3 samples); within about 100 m of it the side is uncertain.',
  );
  expect(treelineWords(treelineOf([]), 'de')).toBe(
    'Waldgrenze hier: regionale Schätzung 1900 m (kein Wald in der Nähe gefunden); im Bereich von etwa 150 m darum ist die Zuordnung unsicher.',
  );
  expect(treelineWords({ z: 2100, source: 'given', band: null })).toBe('Treeline here: 2100 m.');
});

const regional = { z: 1900, source: 'regional', band: 150, n: 0 };

test.each<[string, PointFacts, object]>([
  [
    'nothing known',
    {},
    { z: Number.NaN, msa: Number.NaN, mask: null, sun: null, landcover: null, treeline: regional },
  ],
  [
    'steep ground to the south, in trees',
    { mask: S, landcover: FOREST, treeline: 2100, period: 'morning' },
    {
      period: 'earlier',
      sun: 'sunny',
      landcover: { code: 10, name: 'tree cover', forest: true },
      treeline: { z: 2100, source: 'given', band: null },
    },
  ],
  ['no sun side asked for', { mask: S, sun: null, landcover: -1 }, { sun: null, landcover: null }],
])('a point with %s', (_, facts, site) => {
  expect(siteAtPoint(facts)).toMatchObject(site);
});
