/*
 * Checks that a tour starts with the danger at its ends and gets the one along its line once its
 * page has been looked at long enough to be read. The fake clock steps through the wait and the
 * retry, while the date and the issue are variables read through closures, so a test can change
 * the day under a live object. The cases at the end ask for the danger at the ends alone.
 */
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { createEndsLevels } from '../core/ends-level.ts';
import { fakeBulletin, fakeIssue } from '../core/fake-issue.ts';
import type { FinderTour } from '../core/finder-tour.ts';
import { UNKNOWN_DANGER } from '../core/tour-day.ts';
import { createTourDangers } from './tour-dangers.ts';

const issueOf = (day: string, lvl: number, outlook?: true) => fakeIssue(day, [{ lvl }], outlook);

test('reads the line of a page that is looked at, as long as it takes, and follows the bulletin', async () => {
  const runtime = fakeRuntime();
  let date = '2027-01-20';
  let issue = issueOf(date, 3);
  const line = { lon: [10.5], lat: [47.5], h: [2000] };
  // Only the first call fails, so the line can arrive by no other way than a second try.
  const tourLine = vi.fn(async () => line).mockRejectedValueOnce(new Error('no heights yet'));
  const { now, want } = createTourDangers(
    {
      runtime,
      tourLine,
      date: () => date,
      learnLevel: () => {},
      dangerAtEnds: () => ({ ...UNKNOWN_DANGER, level: 2 }),
      bulletin: async () => fakeBulletin(() => issue),
    },
    { load: async () => null, hasFailed: () => false },
    () => {},
  );
  const [opened, passed] = ['a', 'b'].map(
    (key) => ({ key, lon: 10.5, lat: 47.5, graph: true }) as FinderTour,
  );
  const levelOf = (tour: FinderTour) => now(tour).level;
  // Asking for the second page at once cancels the pending read of the first. So "passed" never
  // gets a line and stays at 2, the level of its ends.
  expect([want(passed), want(opened)]).toEqual([null, null]);
  await runtime.advance(1000);
  expect([want(opened), levelOf(opened)]).toEqual(['unread', 2]);
  await runtime.advance(2000);
  expect(want(opened)).toMatchObject({ level: 3 });
  expect([levelOf(opened), levelOf(passed)]).toEqual([3, 2]);

  date = '2027-01-21';
  // The issue still is that of 20 January, and its level must not be told for the 21st.
  expect(want(opened)).toBeNull();
  issue = issueOf(date, 4, true);
  expect(levelOf(opened)).toBe(4);
  expect(want(opened)).toMatchObject({ about: expect.stringMatching(/21 Jan, only a preview/) });
  // One failed call and one good one: the new day's level 4 comes from the line that was kept.
  expect(tourLine).toHaveBeenCalledTimes(2);
});

test.each([
  ['', { level: 4, hasEnded: false, isPreview: true }],
  ['a.example', UNKNOWN_DANGER],
])(
  'a list that is drawn as bulletins come from "%s" has %o of them',
  async (foreignHost, danger) => {
    const date = '2027-01-21';
    const issue = { ...issueOf(date, 4, true), foreignHost };
    const ends = createEndsLevels(async () => fakeBulletin(() => issue));
    // Settles only when the bulletin is heard of, as the levels are asked for inside the listener.
    const found = await new Promise((heard) => {
      const at = { lon: 10.5, lat: 47.5, topM: 2000 };
      ends.followBulletin(() => heard(ends.dangerAtEnds(date, {}, () => [at])));
    });
    expect(found).toEqual(danger);
  },
);
