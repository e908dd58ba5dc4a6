import { expect, test } from 'vitest';
import { withDanger } from './tour-day.ts';

const RANKED = { score: 60, listed: true, why: '', src: 'estimate', l: 3, cm: 0 } as const;

test('the ranking is never lowered, and what it measured for a lesser danger calms nobody', () => {
  const along = (level: number) => withDanger(RANKED, { level, halves: [] });
  expect(along(3)).toBe(RANKED);
  expect(along(4)).toEqual({ ...RANKED, l: 4, cm: null, src: 'bulletin', checkedBy: 'estimate' });
  const absent = { ...RANKED, absent: true };
  expect(withDanger(absent, { level: 4, halves: [] })).toBe(absent);
});
