/*
 * Checks the geometry, naming and sorting behind ski areas on squares around one point, where the
 * right answers can be worked out by hand. `square` builds a record and sends it through
 * `decodeArea`, so the tests of places and names work on decoded areas, as the lookups expect. The
 * tables at the end take plain counts instead. Distances use 111.32 km to a degree, with
 * longitudes shortened by the cosine of the latitude.
 */
import { expect, test } from 'vitest';
import { densifyRing, elevRange, samplePoints } from './area-points.ts';
import { assignSlugs, slugify } from './area-slugs.ts';
import { liftRows, pisteRows } from './area-tables.ts';
import {
  areaAt,
  decodeArea,
  distToAreaKm,
  featureInArea,
  nearest,
  type SkiAreaRecord,
} from './ski-area.ts';

/** A square around 11°, 47° whose sides are so many ten-thousandths of a degree from there. */
function square(half: number, more: Partial<SkiAreaRecord> = {}) {
  // Rings are written in whole ten-thousandths of a degree, while `c` and `bb` are in degrees. The
  // first pair is a position and each later pair a step from the point before. The closing edge is
  // left for the decoder to add.
  const [x, y] = [110_000, 470_000];
  const edge = half / 10_000;
  return decodeArea({
    sid: 'a1',
    name: 'Square',
    c: [11, 47],
    bb: [11 - edge, 47 - edge, 11 + edge, 47 + edge],
    rings: [[x - half, y - half, 2 * half, 0, 0, 2 * half, -2 * half, 0]],
    ...more,
  });
}

test('a record becomes closed rings in degrees', () => {
  // Ends are plain positions, not steps. The fifth number has no partner and is dropped.
  const { rings, ends, areaKm2, id } = square(100, {
    ends: [110_000, 470_000, 110_100, 469_900, 7],
  });
  expect(rings.map(({ lon, lat }) => [Array.from(lon), Array.from(lat)])).toEqual([
    [
      [10.99, 11.01, 11.01, 10.99, 10.99],
      [46.99, 46.99, 47.01, 47.01, 46.99],
    ],
  ]);
  expect([ends, id]).toEqual([
    [
      [11, 47],
      [11.01, 46.99],
    ],
    'a1',
  ]);
  // A side of 0.02° is 2.2264 km. The width shrinks by the cosine of 46.99°, the latitude of the
  // southern edge.
  expect(areaKm2).toBeCloseTo(2.2264 * 2.2264 * Math.cos((46.99 * Math.PI) / 180), 3);
});

// The squares reach 0.05° and 0.005° from the centre. Both hold the first point, only the large
// one holds 11.02°, and 11.06° is outside both.
test('the small area in a large one is the one that is meant', () => {
  const [large, small] = [square(500), square(50)];
  expect(areaAt([large, small], 11, 47)).toBe(small);
  expect(areaAt([large, small], 11.02, 47)).toBe(large);
  expect(areaAt([large, small], 11.06, 47)).toBeNull();
});

test('outlines elsewhere are not even decoded', () => {
  // The getter fails the test as soon as `rings` is read, so the box has to rule the area out
  // before its outline is touched.
  const elsewhere = Object.defineProperty(square(100, { bb: [6, 45, 6.1, 45.1] }), 'rings', {
    get: () => expect.unreachable(),
  });
  const here = square(50);
  expect(areaAt([elsewhere, here], 11, 47)).toBe(here);
});

// The same id is enough even beside a foreign name, and a name matches whatever its case, accents
// and punctuation. A line that names neither is let in, so its place has to be checked elsewhere.
test.each([
  ['its own id', { sid: 'a1', area: 'Other' }, true],
  ['its name in other letters', { sid: 'b2', area: 'SQUÄRE!' }, true],
  ['another area', { sid: 'b2', area: 'Other' }, false],
  ['another id alone', { sid: 'b2', area: '' }, false],
  ['nothing', { sid: '', area: '' }, true],
])('a line that names %s', (_, line, isIn) => {
  expect(featureInArea(line, square(100))).toBe(isIn);
});

test('what lies near is listed from the inside out', () => {
  const area = square(100);
  const at = (lon: number, lat = 47) => ({ lon, lat });
  // A kilometre east of the edge.
  const kmEast = 1 / (111.32 * Math.cos((47 * Math.PI) / 180));
  expect(distToAreaKm(area, 11.01 + kmEast, 47)).toBeCloseTo(1, 6);
  expect(distToAreaKm(area, 11.01, 47.01 + 1 / 111.32)).toBeCloseTo(1, 6);
  // Kept are the item inside, at distance 0, and then the one 3 km off. The one at 13 km is too
  // far, and items without usable coordinates are skipped.
  const items = [at(11.01 + 3 * kmEast), at(Number.NaN), at(11), at(11.01 + 13 * kmEast), {}];
  expect(nearest(area, items).map(({ item }) => items.indexOf(item))).toEqual([2, 0]);
});

test('points lie inside, whatever the area is like', () => {
  const points = samplePoints(square(100));
  expect(points.length).toBeGreaterThan(75);
  expect(points.length).toBeLessThan(105);
  // Without an outline the centre of the record is the only point.
  expect(samplePoints(square(100, { rings: [] }))).toEqual([[11, 47]]);
  expect(samplePoints(square(1)).length).toBeLessThan(2);
});

test('long edges get points in between, and the ring stays closed', () => {
  // With at most 1000 m between points, the 1.52 km southern side is cut in 2 and the 2.23 km
  // eastern side in 3. The ring grows from 5 points to 2 + 3 + 2 + 3 + 1 = 11, the last equal to
  // the first.
  const { lon, lat } = densifyRing(square(100).rings[0], 1000);
  expect(
    Array.from(lon, (x, i) => [x.toFixed(4), (lat[i] as number).toFixed(4)].join()).join(' '),
  ).toBe(
    '10.9900,46.9900 11.0000,46.9900 11.0100,46.9900 11.0100,46.9967 11.0100,47.0033 ' +
      '11.0100,47.0100 11.0000,47.0100 10.9900,47.0100 10.9900,47.0033 10.9900,46.9967 10.9900,46.9900',
  );
});

test('a range needs two heights', () => {
  // Heights that are NaN don't count, which leaves a single one in the first list. The result runs
  // from low to high, whatever the order given.
  expect([elevRange([1200, Number.NaN]), elevRange([1200, Number.NaN, 900])]).toEqual([
    null,
    [900, 1200],
  ]);
});

test('each area has an address of its own', () => {
  const named = (name: string, id: string) => square(100, { name, id });
  const areas = [
    named('Alpha Nord', 'w1234567'),
    named('Alpha Nord', 'r7654321'),
    named('Alpha Nord', 'w1234999'),
    named('Beta (Ost)', 'w1'),
    named('…', 'w2'),
  ];
  // Areas that share a name get the first four digits of their id. The third has the same digits
  // as the first, so it gets a counter instead. What stands in brackets is dropped, and a name
  // without any letters falls back to the id.
  expect(assignSlugs(areas).map(({ slug }) => slug)).toEqual([
    'alpha-nord-1234',
    'alpha-nord-7654',
    'alpha-nord-2',
    'beta',
    'w2',
  ]);
  // A long name is cut, and the hyphen that would be left hanging at the end goes too.
  expect(slugify(`${'x'.repeat(47)} Süß`)).toBe('x'.repeat(47));
});

test('runs and lifts stand in one order, and what is unknown comes last', () => {
  const runs = { snowpark: [1, 0.4], '': [1, 2], easy: [3, 4.5], novice: [1, 1] } as const;
  const pistes = pisteRows(runs);
  expect(pistes.rows.map(({ label }) => label)).toEqual([
    'Beginner',
    'Easy',
    'Not graded',
    'snowpark',
  ]);
  // Ungraded and unfamiliar kinds still count in the totals: 1 + 3 + 1 + 1 = 6 runs and 1 + 4.5 +
  // 2 + 0.4 = 7.9 km.
  expect([pistes.n, pistes.km]).toEqual([6, 7.9]);
  // An unfamiliar kind of lift is listed under the general word and comes last, though it was
  // given first. A kind with a count of 0 gets no row.
  const lifts = liftRows({ paternoster: 1, platter: 2, gondola: 3, chair_lift: 0 });
  expect(lifts).toEqual({
    rows: [
      { label: 'Gondola', n: 3 },
      { label: 'Platter lift', n: 2 },
      { label: 'Lift', n: 1 },
    ],
    n: 6,
  });
});
