/*
 * Checks which day opens without a network, going by the addresses of stored files, the day of the
 * list at hand and the cell in view.
 */
import { expect, test } from 'vitest';
import { daysWithSnow } from './days-on-device.ts';

const VALLEY = 'E0110_N0470';
const FAR = 'E0068_N0459';

test.each([
  ['today opens with its own list, though yesterday has more', '2027-01-20', FAR, '2027-01-20'],
  ['today opens where it was read ahead', '2027-01-19', VALLEY, '2027-01-20'],
  ['yesterday opens where today was read ahead for another place', '2027-01-19', FAR, '2027-01-19'],
])('without a network, %s', (_, listDay, cell, opens) => {
  const file = (day: string, name: string) =>
    `https://map.example/data/dezorozer_30m/${day}/2027011900/cells/${name}.nq.gz`;
  // Yesterday has four cells and today only the valley's. The terrain tile belongs to no day.
  const urls = [
    ...[VALLEY, FAR, 'E0111_N0470', 'E0112_N0470'].map((name) => file('2027-01-19', name)),
    file('2027-01-20', VALLEY),
    'https://map.example/terrain/merc/v-0/13/1/2.nq.gz',
  ];
  expect([...daysWithSnow(urls, { listDay, cell })].at(-1)).toBe(opens);
});
