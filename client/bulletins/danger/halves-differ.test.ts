import { expect, test } from 'vitest';
import type { AvalancheDayFile, Bulletin } from '../day-file.ts';
import { halvesDiffer } from './halves-differ.ts';

const dayOf = (bulletin: Partial<Bulletin>): AvalancheDayFile => ({
  bulletins: [{ src: 'A', ...bulletin }],
  regions: { here: 0 },
  coverage: { A: { status: 'ok' } },
});
const level3 = { danger: { all_day: [{ lvl: 3 }] } };
const slab = { type: 'wind_slab', asp: ['N'], lo: 2200 };

test.each<[string, Partial<Bulletin>, boolean]>([
  ['one level all day', { ...level3, problems: [slab] }, false],
  ['another level', { danger: { earlier: [{ lvl: 2 }], later: [{ lvl: 2, sub: '+' }] } }, true],
  [
    'another problem at the same level',
    { ...level3, problems: [slab, { type: 'wet_snow', per: 'later' }] },
    true,
  ],
  [
    'the same, given twice',
    {
      danger: { earlier: [{ lvl: 3 }], later: [{ lvl: 3 }] },
      problems: [
        { ...slab, per: 'earlier' },
        { ...slab, per: 'later' },
      ],
    },
    false,
  ],
])('a bulletin with %s: the half of the day matters: %s', (_, bulletin, isExpected) => {
  const daily = dayOf(bulletin);
  const other = { period: 'afternoon', daily } as const;
  expect(halvesDiffer({ period: 'morning', daily }, other, ['unrated', 'here'])).toBe(isExpected);
});

test('it matters where a bulletin speaks for one half alone, and nowhere without a bulletin', () => {
  const shown = { period: 'morning', daily: dayOf(level3) } as const;
  const ended = { ...dayOf(level3), regions: {} };
  expect(halvesDiffer(shown, { period: 'afternoon', daily: ended }, ['here'])).toBe(true);
  expect(halvesDiffer(shown, null, ['here'])).toBe(true);
  expect(halvesDiffer(shown, null, ['unrated'])).toBe(false);
});
