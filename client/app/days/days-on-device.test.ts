import { expect, test } from 'vitest';
import { daysWithSnow } from './days-on-device.ts';

test('a day counts as kept when about as much of it is there as of the others', () => {
  const cell = (date: string, name: string) =>
    `https://map.example/data/dezorozer_30m/${date}/${date.replaceAll('-', '')}00/cells/${name}.nq.gz`;
  const dates = daysWithSnow([
    ...['a', 'b', 'c', 'd'].map((name) => cell('2027-01-19', name)),
    ...['a', 'b', 'c'].map((name) => cell('2027-01-20', name)),
    cell('2027-01-21', 'a'),
    'https://map.example/terrain/merc/v-0/13/1/2.nq.gz',
  ]);
  expect([...dates]).toEqual(['2027-01-19', '2027-01-20']);
  expect(daysWithSnow([]).size).toBe(0);
});
