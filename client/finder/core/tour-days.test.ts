import { expect, test } from 'vitest';
import { UNKNOWN_DANGER } from './tour-day.ts';
import { createTourDays } from './tour-days.ts';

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
  days.learnLevel('tirol', '2027-01-20', 'a', { level: 4, isEstimate: true });
  // Unknown: another day is looked at.
  const told = [3, 0, 3, 2].map((now) => {
    level = now;
    const { l, src } = days.dayRecord('tirol', '2027-01-20', 'a') ?? {};
    return `${src} ${l}`;
  });
  expect(told).toEqual(['estimate 4', 'estimate 4', 'estimate 4', 'bulletin 2']);
});
