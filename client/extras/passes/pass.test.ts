/*
 * Checks what a pass says of areas, lifts and colours, and how its files are read. Two passes
 * serve most cases: `tirol` lists ski areas and answers by id or name, `free` lists single lifts
 * and answers by key or name. Lines are made by `line`, and the last test swaps the network for a
 * record of files that fills up step by step.
 */
import { expect, test } from 'vitest';
import type { LineFeature } from '../lines/line-feature.ts';
import { createPass } from './pass.ts';
import { createPassFiles } from './pass-files.ts';

/**
 * A lift without name, key or area, so that a case matches only by what it sets itself.
 */
const line = (more: Partial<LineFeature>): LineFeature => ({
  id: 'lift1',
  type: 'lift',
  name: '',
  difficulty: '',
  lift: '',
  sid: '',
  area: '',
  k: '',
  ref: '',
  tunnel: false,
  lon: new Float64Array(2),
  lat: new Float64Array(2),
  ...more,
});

/**
 * Two entries share the name 'Skigebiet Zürich'. The later one replaces the earlier in the map by
 * name, which is why the name alone gives 3 days and not 1.
 */
const tirol = createPass({
  id: 'tirol',
  name: 'Tirol Snow Card',
  short: 'Tirol card',
  areas: [
    { sids: ['a1'], access: 'included', basis: 'official list' },
    { osm: ['Skigebiet Zürich'], access: 'limited', days: 1, basis: 'press', note: 'weekdays' },
    { sids: ['a3'], osm: ['Skigebiet Zürich'], access: 'limited', days: 3 },
    { sids: ['a4'], access: 'discount', price_eur: 42.5 },
    { sids: ['a5'], access: 'partial' },
  ],
});

// The first row has an id and a name that lead to different entries: the id wins. The second has
// an unknown id, so the name decides, whatever its case, spaces and umlauts.
test.each([
  ['a1', 'Skigebiet Zürich', 'included', 'Included with the Tirol card'],
  ['other', 'SKIGEBIET  zurich', 'limited', 'Tirol card: 3 days per season'],
  ['a4', '', 'discount', 'Tirol card: day pass for €42.50'],
  ['a5', '', 'partial', 'Tirol card: part of this area only'],
  ['other', 'Elsewhere', 'not_included', 'Not part of the Tirol card'],
])('of area %s, "%s", the pass says "%s"', (sid, name, access, text) => {
  expect(tirol.status(sid, name)).toMatchObject({ access, text });
  expect(tirol.featureStatus(line({ sid, area: name }))).toMatchObject({ access, text });
});

test('a lift of no ski area is drawn as without a pass', () => {
  expect(tirol.featureStatus(line({}))).toBeNull();
});

test('what no official list confirms comes with a caution', () => {
  const areas = [
    { sids: ['a'], access: 'included', basis: 'official list' },
    { sids: ['b'], access: 'included', basis: 'press' },
  ];
  const pass = createPass({ id: 'x', name: 'X', areas });
  expect(['a', 'b'].map((sid) => Boolean(pass.status(sid, '')?.caution))).toEqual([false, true]);
});

/**
 * Having `lifts` makes it a list of lifts, even without a `kind`. 'Übungslift' has no area and so
 * matches in any, while 'Dorflift' matches only in 'Talberg'.
 */
const free = createPass({
  id: 'free',
  name: 'Lifts without scanners',
  lifts: [
    { name: 'Dorflift', area: 'Talberg', reported_by: 'Ida', reported: '2026-02-05', note: 'slow' },
    { name: 'Übungslift' },
    { name: 'Keyed', area: 'Talberg', k: 'AB12' },
  ],
});

test.each([
  [{ name: 'dorflift', area: 'Talberg' }, true],
  [{ name: 'Dorflift', area: 'Elsewhere' }, false],
  [{ name: 'Übungslift', area: 'Elsewhere' }, true],
  [{ name: 'Another name', area: 'Talberg', k: 'ab12' }, true],
  // Its key says that it is another lift of that name.
  [{ name: 'Dorflift', area: 'Talberg', k: 'ff00' }, false],
  [{ name: 'Dorflift', area: 'Talberg', type: 'run' as const }, false],
  [{ name: '' }, false],
])('a list of lifts names %j: %s', (lift, isListed) => {
  const access = isListed ? 'included' : 'not_included';
  expect(free.featureStatus(line(lift))?.access).toBe(access);
  expect(free.liftEntry(line(lift)) !== null).toBe(isListed);
});

test('a list of lifts tells where it has them from, and how many there are', () => {
  expect(free.featureStatus(line({ name: 'Dorflift', area: 'Talberg' }))?.note).toBe(
    'reported by Ida, 5 Feb 2026: slow',
  );
  expect(free.note()).toMatch(/^3 lifts reported without a scanner \(newest report 5 Feb 2026\)\./);
  // An empty list still counts as a list of lifts; without `lifts` the note would be an empty
  // string.
  expect(createPass({ id: 'none', name: 'None', lifts: [] }).note()).toMatch(/^No lifts/);
});

// Worked for the red of 0x60a5fa, which is 96 beside a grey of 153.65: 'limited' keeps 0.55 of the
// distance and gives 122 (0x7a); 'not_included' keeps 0.1, then dims by 0.78, and gives 115
// (0x73).
test.each([
  [0x60a5fa, 'included', 0x60a5fa, 1],
  [0x60a5fa, 'not_included', 0x73797f, 0.8],
  [0x60a5fa, 'limited', 0x7aa0cf, 1],
  [0xf87171, 'partial', 0xcd8383, 1],
])('colour %d turns towards grey when %s', (color, access, tinted, wmul) => {
  expect(tirol.draw(color, access)).toEqual({ color: tinted, wmul });
});

test('lists that could not be read are asked for again', async () => {
  const files: Record<string, unknown> = {};
  // An address that is not in `files` rejects as a failed read would, so adding a file is enough
  // to let the next try succeed.
  const passes = createPassFiles('.', async (url) => files[url] ?? Promise.reject(new Error(url)));
  await expect(passes.listPasses()).rejects.toThrow();
  await expect(passes.loadPass('tirol')).rejects.toThrow();
  files['./places/passes/index.json'] = { passes: [{ id: 'tirol', file: 't.json' }] };
  // The list can be read by now, but the file of the pass can't.
  await expect(passes.loadPass('tirol')).rejects.toThrow();
  files['./places/passes/t.json'] = { id: 'tirol', name: 'Tirol' };
  expect(await passes.loadPass('tirol')).toMatchObject({ name: 'Tirol', short: 'Tirol' });
  expect(await passes.loadPass('other')).toBeNull();
});
