/*
 * Checks the functions behind the controls without mounting a popover: the height axis and its
 * ticks, the search for places, the words on the avalanche check, and new snow by aspect. Small
 * tables pass through parseTable and placeIndex, as the search needs an index. The search on the
 * map takes the places already found among the tours as its last argument.
 */
import { expect, test } from 'vitest';
import { placeIndex } from '../../core/place-index.ts';
import { parseTable } from '../../core/tables.ts';
import { type KnownDay, NO_DAY } from '../known-day.ts';
import { newSnowByAspect } from '../regional-snow.ts';
import { dayWords } from './avalanche.ts';
import { findOnMap, findPlaces } from './from-place.ts';
import { axisOf, ticksOn } from './heights.ts';

test('the heights to choose from are those of the tours', () => {
  // The lowest start, 1130, rounds down to 1000 and the highest end, 2870, up to 3000. The second
  // tour counts with its low end alone, the third not at all.
  const axis = axisOf([
    { fun_lo: 1600, fun_hi: 2870 },
    { fun_lo: 1130, fun_hi: null },
    { fun_lo: null, fun_hi: null },
  ]);
  expect([axis, ticksOn(axis)]).toEqual([{ min: 1000, max: 3000 }, [1000, 1500, 2000, 2500]]);
  // Missing fields count like null, which leaves the usual heights.
  expect(axisOf([{}])).toEqual({ min: 1000, max: 3500 });
});

test('a place is found by parts of its name, however they are written', () => {
  const tours = parseTable({
    fields: ['id', 'hut', 'hut_n', 'dest', 'dest_n'],
    items: Array.from({ length: 20 }, (_, i) => [i, 'h1', 'Dresdner Hütte', `d${i}`, `Kogel ${i}`]),
  });
  const places = placeIndex(tours);
  const named = (text: string) => findPlaces(places, text).map(({ name }) => name);
  expect(named('huett dresd')).toEqual(['Dresdner Hütte']);
  // Each word must match something, so the stray x rules the hut out.
  expect(named('hut dresdn x')).toEqual([]);
  expect(named('hutt dresd')).toEqual(['Dresdner Hütte']);
  // The table names 21 places, one hut and twenty destinations; without a text the list stops at
  // 12.
  expect(named('')).toHaveLength(12);
});

test.each([
  ['gossensass', ['Gossensaß']],
  ['gosensass', ['Gossensaß']],
  ['sterzing', ['Sterzing']],
  ['sterzinger', []],
  ['innerpflersch', []],
])('the map adds to "%s" what no tour starts from', (text, names) => {
  const tours = parseTable({
    fields: ['id', 'area', 'area_n', 'hut', 'hut_n'],
    items: [[1, 'a1', 'Innerpflersch', 'h1', 'Sterzinger Haus']],
  });
  // Innerpflersch is also an area of the tours and is therefore not added again. Sterzing is added
  // although the hut's name begins alike, but the longer "sterzinger" fits the hut alone.
  const places = ['Gossensaß', 'Sterzing', 'Innerpflersch'].map((name) => ({
    name,
    terms: name,
    kind: 'town',
    lon: 11.4,
    lat: 46.9,
  }));
  const found = findOnMap(places, text, findPlaces(placeIndex(tours), text));
  expect(found.map(({ name }) => name)).toEqual(names);
});

const madeWith = (status: string) => ({ index: { avalanche: { status } } });

test.each<[string, Partial<KnownDay>]>([
  [
    'Wed 20 Jan: avalanche bulletins from 4 services.',
    madeWith('bulletins from 4 services, two late'),
  ],
  ['Wed 20 Jan: avalanche bulletins from one service.', madeWith('bulletins from 1 services')],
  ['Wed 20 Jan: no official bulletin: Velmora estimates only.', madeWith('estimates only')],
  ['Wed 20 Jan: no avalanche bulletin.', madeWith('')],
  ['The check is not published for this day.', {}],
  ['Wed 20 Jan: not all conditions of this day could be read.', { isCut: true, isChecked: false }],
  ['', { date: null }],
])('of what the tours were checked against: "%s"', (words, day) => {
  // The case's own fields come last, so that { date: null } can take the date away again.
  expect(dayWords({ ...NO_DAY, date: '2027-01-20', ...day })).toBe(words);
});

test('new snow stands by aspect, with none where the file is silent', () => {
  const regions = {
    'AT-1': {
      aspects: [
        ['N', 30],
        ['S', 12],
      ],
    },
    'AT-2': { aspects: [] },
  };
  const file = { fields: ['aspect', 'new1_cm'], regions };
  // The file's rows are sparse: N fills octant 0 and S octant 4, and the others count as 0.
  expect(newSnowByAspect(file, 'AT-1')).toEqual([30, 0, 0, 0, 12, 0, 0, 0]);
  // Without any rows the answer is null, not eight zeros, which would read as no new snow.
  expect(newSnowByAspect(file, 'AT-2')).toBeNull();
});
