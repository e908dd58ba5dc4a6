import { expect, test } from 'vitest';
import { checkOf } from '../../core/day-check.ts';
import { placeIndex } from '../../core/place-index.ts';
import { parseTable } from '../../core/tables.ts';
import { newSnowByAspect } from '../regional-snow.ts';
import { bulletinWords } from './avalanche.ts';
import { findPlaces } from './from-place.ts';
import { axisOf, ticksOn } from './heights.ts';

test('the heights to choose from are those of the tours', () => {
  const axis = axisOf([
    { fun_lo: 1600, fun_hi: 2870 },
    { fun_lo: 1130, fun_hi: null },
    { fun_lo: null, fun_hi: null },
  ]);
  expect([axis, ticksOn(axis)]).toEqual([{ min: 1000, max: 3000 }, [1000, 1500, 2000, 2500]]);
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
  expect(named('hut dresdn x')).toEqual([]);
  expect(named('hutt dresd')).toEqual(['Dresdner Hütte']);
  expect(named('')).toHaveLength(12);
});

test.each([
  ['bulletins from 4 services, two late', 'avalanche bulletins from 4 services'],
  ['bulletins from 1 services', 'avalanche bulletins from one service'],
  ['estimates only', 'no official bulletin: Velmora estimates only'],
  ['', 'no avalanche bulletin'],
])('a ranking made with "%s" says so', (status, words) => {
  expect(bulletinWords(checkOf({ avalanche: { status } }))).toBe(words);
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
  expect(newSnowByAspect(file, 'AT-1')).toEqual([30, 0, 0, 0, 12, 0, 0, 0]);
  expect(newSnowByAspect(file, 'AT-2')).toBeNull();
});
