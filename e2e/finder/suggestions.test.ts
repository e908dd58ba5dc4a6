import { expect, test } from '../harness.ts';
import type { Day } from './suggestions.page.ts';

const CHECKED = { isChecked: true, isDayPartial: false };
const UNCHECKED = { isChecked: false, isDayPartial: false };
const NONE = ['No tour within 30 km of the view can be suggested for this day.'];
const SHARED = ['Shared', 'Published tour'];
const START = 'From an unnamed start';

const DAYS: readonly (readonly [day: Day, about: string, lines: readonly string[]])[] = [
  [
    { ...CHECKED, states: ['listed', 'avalanche', 'listed'] },
    'within 30 km',
    [START, '2 tours', 'Tour c', 'score 52 · avalanche 3', 'Tour a', 'score 50 · avalanche 3'],
  ],
  [{ ...CHECKED, states: ['avalanche', 'too little snow', 'avalanche'] }, 'within 30 km', NONE],
  [{ ...UNCHECKED, states: null }, 'no tour ranking for this day', NONE],
  [
    { ...UNCHECKED, isDayPartial: true, states: null },
    'not all conditions of this day could be read',
    NONE,
  ],
  [
    { ...UNCHECKED, states: ['listed', 'too little snow', 'too little snow'] },
    'no avalanche check for this day',
    [START, '1 tour', 'Tour a', 'score 50 · avalanche 3'],
  ],
  // The network ends before the mountains do: around may lie tours that it doesn't know.
  [
    { ...CHECKED, states: [], rows: null },
    'within 30 km',
    ['No tours are suggested for this area.'],
  ],
  [
    { ...CHECKED, states: [], rows: null, isPartial: true },
    'within 30 km',
    ['The tours could not be read right now.'],
  ],
];

test('no tour is suggested for want of better ones', async ({ lab }) => {
  const { suggested } = lab.load<typeof import('./suggestions.page.ts')>(
    'e2e/finder/suggestions.page.ts',
  );
  for (const [day, about, lines] of DAYS) {
    const told = [expect.stringContaining(about), ...lines, ...SHARED];
    expect(await suggested(day)).toEqual(told);
    // The same where it takes the place of what was published before.
    expect(await suggested(...DAYS.map(([other]) => other), day)).toEqual(told);
  }
});
