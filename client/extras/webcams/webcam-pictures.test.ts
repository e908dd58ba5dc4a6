/*
 * Checks the pure address and time rules: whose picture an address belongs to, how addresses are
 * built for a size and time, and which times may be offered or tried. The clock is always passed
 * in as plain minutes, so no test depends on when it runs.
 */
import { expect, test } from 'vitest';
import { asOf, camSource, chipTarget, stepBack, stripSlots, webcamSrc } from './webcam-pictures.ts';

const NETWORK = { root: 'https://www.cams.test', label: 'Cams' };
const ROOT = 'http://cams.test/webcam/eisgrat-2';

// A query after ".jpg" already keeps an address out of the network. For others the page names the
// label before the picture does, and "huts", which is no address, leaves it empty.
test.each([
  [{ thumb: `${ROOT}/current/400.jpg`, url: '' }, 'archive-network', 'Cams'],
  [{ thumb: `${ROOT}/current/1200.JPG`, url: '' }, 'archive-network', 'Cams'],
  [{ thumb: `${ROOT}/current/400.jpg?t=1`, url: '' }, 'other', 'cams.test'],
  [{ thumb: 'https://other.test/webcam/a/current/400.jpg', url: '' }, 'other', 'other.test'],
  [{ thumb: ROOT, url: 'https://www.huts.test/cam' }, 'other', 'huts.test'],
  [{ thumb: ROOT, url: 'huts' }, 'other', ''],
])('%j is a picture of %s', (cam, id, label) => {
  expect(camSource(cam, NETWORK)).toMatchObject({ id, label });
});

test('a picture’s address tells its time and size', () => {
  const cam = { thumb: `${ROOT}/current/400.jpg`, url: '' };
  const source = camSource(cam, NETWORK);
  const at = { day: '2026/11/22', mins: 810 };
  expect([
    webcamSrc(cam, source, null, false),
    webcamSrc(cam, source, null, true),
    webcamSrc(cam, source, at, false),
    webcamSrc(cam, source, { ...at, mins: 0 }, true),
    webcamSrc(cam, camSource(cam), at, true),
  ]).toEqual([
    `${ROOT}/current/400.jpg`,
    `${ROOT}/current/1200.jpg`,
    `${ROOT}/2026/11/22/1330_la.jpg`,
    `${ROOT}/2026/11/22/0000_lm.jpg`,
    `${ROOT}/current/400.jpg`,
  ]);
});

test('each minute has a live picture of its own', () => {
  const addresses = [`${ROOT}/current/400.jpg`, 'https://huts.test/cam.php?id=3', ''];
  expect(addresses.map((address) => asOf(address, 29_990_000))).toEqual([
    `${ROOT}/current/400.jpg?now=29990000`,
    'https://huts.test/cam.php?id=3&now=29990000',
    '',
  ]);
});

test('no time is offered before its picture can have arrived', () => {
  // At 34 only 29 minutes count after the margin of 5, so 0 stands alone; 35 adds the slot at 30.
  expect([4, 5, 34, 35].map((now) => stripSlots(now))).toEqual([[], [0], [0], [0, 30]]);
  expect(stripSlots(1439)).toHaveLength(48);
  // The margin makes 808 the latest minute of today, so 810 is refused, while yesterday is open to
  // its end.
  const clock = { day: '2026/11/22', mins: 813 };
  const targets = [
    ['2026/11/22', 780],
    ['2026/11/22', 810],
    ['2026/11/21', 1410],
    ['2026/11/23', 0],
  ] as const;
  expect(targets.map(([day, mins]) => chipTarget(day, mins, clock)?.mins)).toEqual([
    780,
    undefined,
    1410,
    undefined,
  ]);
});

test('a time without a picture gives way to earlier ones of its day', () => {
  const tried = (mins: number) => stepBack({ day: '2026/11/22', mins }).map((each) => each.mins);
  expect([tried(90), tried(30), tried(0)]).toEqual([[90, 60, 30], [30, 0], [0]]);
});
