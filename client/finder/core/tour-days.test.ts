/*
 * Runs the day store on stub files and a given danger, to see how a level learned from an opened
 * tour mixes with the bulletins' own, with and without a ranking.
 */
import { expect, test } from 'vitest';
import { waySnow } from './day-texts.ts';
import { UNKNOWN_DANGER } from './tour-day.ts';
import { createTourDays } from './tour-days.ts';

test('of a day without a ranking, rows still tell the danger, and that nobody checked the tour', () => {
  const files = { load: async () => null, get: () => null, hasFailed: () => false };
  const days = createTourDays(files, () => ({ ...UNKNOWN_DANGER, level: 4 }));
  days.learnLevel('tirol', '2027-01-20', 'opened', { level: 5 });
  const told = (id: string) => waySnow(days.dayRecord('tirol', '2027-01-20', id));
  expect(['a', 'opened'].map(told)).toEqual([
    'avalanche 4 (tour not checked)',
    'avalanche 5 (tour not checked)',
  ]);
  expect(days.dayNow('tirol', '2027-01-20')).toBeNull();
});

test('the danger along an opened tour counts until the bulletins have less than they had then', () => {
  let level = 3;
  const ranking = { fields: ['st', 'avy_lvl'], tours: { a: ['listed', 1] } };
  const days = createTourDays(
    {
      load: async () => null,
      get: (_, path) => (path.includes('all') ? ranking : null),
      hasFailed: () => false,
    },
    () => ({ ...UNKNOWN_DANGER, level }),
  );
  // The bulletins' level at this moment, 3, is kept with the learned 4, so this has to run before
  // `level` changes.
  days.learnLevel('tirol', '2027-01-20', 'a', { level: 4, isEstimate: true });
  // Unknown: another day is looked at.
  const told = [3, 0, 3, 2].map((now) => {
    level = now;
    const { l, src } = days.dayRecord('tirol', '2027-01-20', 'a') ?? {};
    return `${src} ${l}`;
  });
  // Only a known level below that 3 ends the learned one: 0 doesn't count as lowered, but 2 does,
  // and then the bulletin's 2 replaces the ranking's 1.
  expect(told).toEqual(['estimate 4', 'estimate 4', 'estimate 4', 'bulletin 2']);
});
