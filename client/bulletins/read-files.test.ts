import { expect, test } from 'vitest';
import { readAdviceFile, readConditions, readDayFile } from './read-files.ts';

test('what is null in a day file reads as missing', () => {
  const band = { lvl: 3, lo: 2000, hi: null, sub: null };
  const file = {
    day: '2027-01-20',
    sources: null,
    bulletins: [{ src: 'a', danger: { all_day: [band] } }],
  };
  expect(readDayFile(file)).toEqual({
    day: '2027-01-20',
    bulletins: [{ src: 'a', danger: { all_day: [{ lvl: 3, lo: 2000 }] } }],
  });
});

test.each([
  'Service unavailable',
  [],
  null,
  { bulletins: {} },
  { bulletins: ['a'] },
  { bulletins: [{ danger: [] }] },
  { bulletins: [{ danger: { all_day: 3 } }] },
  { bulletins: [{ problems: 'wind_slab' }] },
  { bulletins: [{ max: '3' }] },
  { bulletins: [{ danger: { all_day: [{ lvl: '3' }] } }] },
  { bulletins: [{ problems: [{ type: 'wind_slab', lvl: '3' }] }] },
  { regions: [] },
])('%j is no day file', (json) => {
  expect(readDayFile(json)).toBeNull();
});

test.each([
  ['the advice', readAdviceFile, 'velmora.avalanche.advice.v1', 'items'],
  ['the conditions', readConditions, 'velmora.avalanche.conditions.v2', 'vectors'],
])('%s: a file of its own schema, with lists where lists belong', (_, read, schema, list) => {
  const file = { schema, regions: { here: 0 }, [list]: [{ src: 'a' }] };
  expect(read(file)).toEqual(file);
  expect([read({ ...file, schema: 'else' }), read({ ...file, [list]: {} })]).toEqual([null, null]);
});
