/*
 * Checks the words and numbers that the download screens show, by calling their plain functions
 * and comparing what comes back; no page is drawn. `job`, `facts` and `progress` each build a full
 * object with quiet defaults, and a test changes just the fields that it is about. Most of these
 * objects go through `panelView`, whose texts, shares and choices are compared; the question
 * before a download, the size words and the circle are called directly. The tests share no
 * changing state, so their order does not matter.
 */
import { expect, test } from 'vitest';
import { GB, MB } from '../../index/budget.ts';
import type { DownloadJob, JobProgress } from '../../records.ts';
import { pendingStub } from '../manifests.ts';
import { sizeWords } from './area-card.ts';
import { circleTo, outlineOf } from './area-stroke.ts';
import { type PanelFacts, panelView, usedWords } from './panel-view.ts';
import { wifiQuestion } from './wifi-dialog.ts';

/** By the phone's own clock, as the panel tells days. */
const CHRISTMAS = new Date(2026, 11, 24, 12).getTime();

/**
 * A save counts as queued when a job in the queue has its id, so the default 'ridge' matters to
 * the tests below.
 */
const job = (changes: Partial<DownloadJob> = {}): DownloadJob => ({
  id: 'ridge',
  kind: 'tour',
  pin: true,
  name: 'Ridge',
  text: '',
  lines: [],
  linesKey: null,
  link: null,
  center: null,
  radius: null,
  manual: true,
  ...changes,
});

/**
 * By default nothing runs or waits, and free room is Infinity, for which the panel's sentence
 * names no free space.
 */
const facts = (changes: Partial<PanelFacts> = {}): PanelFacts => ({
  summary: { keptBytes: 1.2 * GB, autoBytes: 0.3 * GB, looseBytes: 0 },
  limit: 2 * GB,
  hasMapRoom: true,
  freeBytes: Infinity,
  saves: [],
  job: null,
  queue: [],
  isBlocked: false,
  refused: new Set(),
  isOnline: true,
  wifiOnly: true,
  connection: { type: 'wifi', metered: false },
  linkPoor: false,
  ...changes,
});

test('tells how much room is taken, and of how much', () => {
  // A GB is 1024 MB here: 0.3 GB is 307.2 MB, shown as 307 MB.
  expect(panelView(facts({ freeBytes: 700 * MB }))).toMatchObject({
    space: 'Kept 1.2 GB, automatic 307 MB, limit 2 GB; the phone has 700 MB free.',
    stop: 2,
    state: 'Nothing downloading. · last refresh never',
    connection: 'On wifi. Downloads run now.',
  });
  expect(panelView(facts({ hasMapRoom: false })).space).toMatch(/ No room for the map: /);
  // The 1.2 GB kept are above this limit of 1 GB, and the sentence then leaves the limit out.
  expect(panelView(facts({ limit: GB })).space).toBe('Kept 1.2 GB, automatic 307 MB.');
  const { keptShare, autoShare } = panelView(facts());
  // Shares are percentages of the limit: 1.2 of 2 GB is 60, 0.3 of 2 GB is 15. Rounding takes off
  // the floating-point remainder.
  expect([keptShare, autoShare].map(Math.round)).toEqual([60, 15]);
  // As near to 1 as to 2 GB.
  expect(panelView(facts({ limit: 1.5 * GB })).stop).toBe(1);
  expect(usedWords(1.5 * GB, 2 * GB, false)).toBe('1.5 GB of 2 GB');
  expect(usedWords(1.5 * GB, 2 * GB, true)).toBe('1.5 GB of 2 GB · test mode');
  // Use above the limit is told alone, without "of 59 MB".
  expect(usedWords(88 * MB, 59 * MB, false)).toBe('88.0 MB');
});

test('tells how old a save is, and whether it is whole', () => {
  const save = { ...pendingStub(job(), CHRISTMAS), allBytes: 5 * MB };
  // One day after noon on 24 December, so the forecast is told as of 25 Dec.
  const whole = { ...save, id: 'whole', complete: true, refreshedAt: CHRISTMAS + 86_400_000 };
  const opened = { ...save, id: 'opened', pin: false };
  // `today` wins over `refreshedAt`, which is still the 25th in this copy.
  const early = { ...whole, id: 'early', today: '2026-12-24' };
  const failed = { ...whole, id: 'failed', complete: false, today: '2026-12-23' };
  const empty = { ...save, allBytes: 0 };
  // Nothing has been stored and `needs` is set: this is told as lack of room for the map, not as a
  // wait.
  const mapless = { ...empty, id: 'mapless', needs: 5 * MB };
  // `counts` add up to all files, 846, and `left` are those still to come. With 3 left, 843 of 846
  // is 99.6 %, shown as 99; with 705 left, 141 of 846 is 16.7 %, shown as 16. Rounding down keeps
  // an unfinished save from reading 100 %.
  const cutOff = { ...save, id: 'cut off', counts: { terrain: 800, forecast: 46 }, left: 3 };
  const refused = { ...cutOff, id: 'refused', left: 705 };
  const { kept, automatic, state } = panelView(
    facts({
      saves: [whole, early, save, empty, failed, mapless, cutOff, refused, opened],
      isBlocked: true,
      refused: new Set(['refused']),
      queue: [job()],
    }),
  );
  expect(kept.map(({ text }) => text)).toEqual([
    'Tour · 5.0 MB · forecast of 25 Dec',
    'Tour · 5.0 MB · forecast of 24 Dec',
    'Tour · 5.0 MB · waiting for Wi-Fi',
    'Tour · waiting for Wi-Fi',
    'Tour · 5.0 MB · forecast of 23 Dec · incomplete: tried again later',
    'Tour · without map: no room',
    'Tour · 5.0 MB · 99 % there · incomplete: tried again later',
    'Tour · 5.0 MB · 16 % there · incomplete: this phone is full',
  ]);
  expect(automatic.map(({ text }) => text)).toEqual([
    'Tour · 5.0 MB · incomplete: tried again later',
  ]);
  // The newest refresh among the saves is the one told.
  expect(state).toBe('waiting for Wi-Fi (1 download waiting) · last refresh 25 Dec');
});

const progress = (changes: Partial<JobProgress>): JobProgress => ({
  phase: 'downloading',
  planned: 4,
  total: 4,
  done: 1,
  bytes: 2 * MB,
  failed: 0,
  skipped: 0,
  ...changes,
});

// Percentages count what was there before: with 8 planned and 4 to fetch, 1 done makes (8 - 4 + 1)
// / 8, or 62.5 %, shown as 62. With 0 planned there is nothing to divide by, and no percentage is
// shown.
test.each<[string, Partial<PanelFacts>]>([
  ['Saving "Ridge": planning…', { job: job() }],
  [
    'Saving "Ridge": 25 % · 2.0 MB · 1 more waiting',
    { job: job({ progress: progress({}) }), queue: [job()] },
  ],
  [
    'Saving "Ridge": 25 % · 2.0 MB · waiting for a better connection',
    { job: job({ progress: progress({}) }), linkPoor: true },
  ],
  // The other half was there before.
  ['Saving "Ridge": 62 % · 2.0 MB', { job: job({ progress: progress({ planned: 8 }) }) }],
  ['Saving "Ridge" for offline · 2.0 MB', { job: job({ progress: progress({ planned: 0 }) }) }],
  ['waiting for a better connection (2 waiting)', { queue: [job(), job()], linkPoor: true }],
  [
    'no network connection (1 download waiting)',
    { queue: [job()], isBlocked: true, connection: { type: 'none', metered: false } },
  ],
  ['2 downloads waiting', { queue: [job(), job()] }],
])('state: %s', (text, changes) => {
  // `facts` holds no saves unless told to, hence "never" in each row.
  expect(panelView(facts(changes)).state).toBe(`${text} · last refresh never`);
});

test('offers to download now only what a person started, and only with a network', () => {
  const waiting = (type: 'cellular' | 'none', manual: boolean) =>
    panelView(
      facts({ queue: [job({ manual })], isBlocked: true, connection: { type, metered: false } }),
    ).waiting;
  expect(waiting('cellular', true)).toEqual({
    text: '1 download waiting for Wi-Fi',
    canStart: true,
  });
  expect(waiting('cellular', false)?.canStart).toBe(false);
  expect(waiting('none', true)?.canStart).toBe(false);
});

test('asks by what the phone is connected, and says how much is to come', () => {
  expect(wifiQuestion({ estimateBytes: 3 * MB }, { type: 'cellular', metered: false })).toBe(
    'You are on mobile data. Download now (about 3.0 MB) or wait for Wi-Fi?',
  );
  expect(wifiQuestion({}, { type: 'wifi', metered: true })).toMatch(/^This Wi-Fi looks metered/);
  expect(sizeWords({ bytes: 3 * MB, files: 1234, perKind: {} })).toBe('about 3.0 MB, 1,234 files');
});

test('a circle goes through the finger, between 300 m and 25 km', () => {
  const center = [11, 47] as const;
  // The finger is due east of the center, where the outline starts. Its 73 points are 72 steps and
  // the first point again, which closes the ring.
  const { lon, lat } = outlineOf(circleTo(center, [11.05, 47]));
  expect([lon.length, lon[0], lat[0]]).toEqual([73, expect.closeTo(11.05, 9), 47]);
  expect([lon.at(-1), lat.at(-1)]).toEqual([lon[0], lat[0]]);
  // 0.001° of longitude is about 76 m at this latitude and is raised to 300 m; the whole degree
  // below is about 76 km and is cut to 25 km.
  expect(circleTo(center, [11.001, 47]).radius).toBe(300);
  expect(circleTo(center, [12, 47]).radius).toBe(25_000);
});
