/*
 * Drives `createEndsLevels` with bulletins made in memory and checks which danger a tour's ends
 * get. Each test first waits for `followBulletin` to call back, since before the bulletin is read
 * the answer is the unknown danger.
 */
import { expect, test } from 'vitest';
import type { ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import { createEndsLevels } from './ends-level.ts';
import { fakeBulletin, fakeIssue } from './fake-issue.ts';

const issueOf = (day: string, high: number) =>
  fakeIssue(day, [
    { lvl: high, lo: 2000 },
    { lvl: 1, hi: 2000 },
  ]);

test('a list has the level of its own day and of the newest issue, and the highest where no height is known', async () => {
  const [day, next] = ['2027-01-21', '2027-01-22'];
  let issue = issueOf(day, 3);
  let news: Parameters<ShownBulletin['listen']>[0] = () => {};
  const listen = (heard: typeof news) => {
    news = heard;
    return () => {};
  };
  const ends = createEndsLevels(async () => fakeBulletin(() => issue, listen));
  await new Promise<void>((heard) => ends.followBulletin(heard));
  const tour = {};
  // With no height the search has no upper limit, so the band above 2000 m counts.
  const summit = [{ lon: 10.5, lat: 47.5, topM: null }];
  const level = (date: string) => ends.dangerAtEnds(date, tour, () => summit).level;
  expect([level(day), level(next)]).toEqual([3, 0]);
  issue = issueOf(day, 4);
  news('issue');
  expect(level(day)).toBe(4);
  // A new object, since one changed in place would pass for the issue already held, and the
  // remembered answer would stay.
  issue = { ...issue, hasEnded: () => true };
  news('issue');
  expect(ends.dangerAtEnds(day, tour, () => summit).hasEnded).toBe(true);
});

test('a tour may pass the worst height of a region on its way up from the valley', async () => {
  const day = '2027-01-21';
  const ratings = [
    { lvl: 2, hi: 2200 },
    { lvl: 4, lo: 2200, hi: 2800 },
    { lvl: 3, lo: 2800 },
  ];
  const ends = createEndsLevels(async () => fakeBulletin(() => fakeIssue(day, ratings)));
  await new Promise<void>((heard) => ends.followBulletin(heard));
  const levels = [2100, 2500, 3500].map((topM) => {
    const start = { lon: 10.5, lat: 47.5, topM };
    // A fresh `{}` each time, as answers are remembered by tour object. The way up to 3500 m
    // crosses the band from 2200 to 2800 m, so its 4 outweighs the 3 at the top.
    return ends.dangerAtEnds(day, {}, () => [start]).level;
  });
  expect(levels).toEqual([2, 4, 4]);
});
