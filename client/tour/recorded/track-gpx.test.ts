/*
 * Checks which positions are kept, how distance, climb and time add up, and that a written file
 * reads back through `parseGpx`. The points come from `at`, which moves along one meridian, so
 * distances follow directly from the metres given.
 */
import { expect, test } from 'vitest';
import { parseGpx } from '../../route/document/parse-gpx.ts';
import { gpxName, keepFix, type TrackPoint, toGpx, trackStats } from './track-gpx.ts';

/**
 * Local time, as `gpxName` reads the device's clock too; the expected file name therefore holds in
 * any time zone. Month 1 is February.
 */
const START_MS = new Date(2026, 1, 3, 9, 5).getTime();
/** So many metres north of the first place, after so many seconds. */
const at = (northM: number, s: number, more: Partial<TrackPoint> = {}): TrackPoint => ({
  t: START_MS + 1000 * s,
  lon: 11.4,
  lat: 47 + northM / 111_195,
  alt: null,
  acc: null,
  dem: null,
  ...more,
});

// The step needed is the greater of 5 m and half the accuracy: 4.9 m at 8 m accuracy fails, 5.1 m
// passes, and 9 m at 20 m accuracy falls short of 10. Two seconds late is dropped, but nearly an
// hour late counts as a clock set back.
test.each([
  ['the first, though it is inexact', null, at(0, 0, { acc: 100 }), true],
  ['the first, far too inexact', null, at(0, 0, { acc: 121 }), false],
  ['one too inexact', at(0, 0), at(100, 5, { acc: 61 }), false],
  ['a small step', at(0, 0), at(4.9, 5, { acc: 8 }), false],
  ['a step', at(0, 0), at(5.1, 5, { acc: 8 }), true],
  ['a step within what it may err', at(0, 0), at(9, 5, { acc: 20 }), false],
  ['a rest', at(0, 0), at(0, 30), true],
  ['one that another overtook', at(0, 5), at(20, 3), false],
  ['a step after the clock was set back', at(0, 3600), at(20, 5), true],
  ['no place', null, at(Number.NaN, 0), false],
])('keeps or drops: %s', (_, last, point, isKept) => {
  expect(keepFix(last, point)).toBe(isKept);
});

test('counts neither way nor time over a long gap, and no climb below three metres', () => {
  // 1003 is 3 above 1000 and counts; 1001 is only 2 below that, and 998 then gives 5 down from
  // 1003.
  const heights = [1000, 1002, null, 1003, 1001, 998];
  const walk = heights.map((dem, i) => at(10 * i, 60 * i, { dem }));
  const stats = trackStats([...walk, at(5000, 2000), at(5010, 2060)]);
  expect(stats).toMatchObject({ up: 3, down: 5, points: 8, segments: 2 });
  expect(Math.round(stats.distance)).toBe(60);
  // The second part begins 1700 s after the first ends, so only 300 s and 60 s count as moving.
  expect([stats.duration, stats.moving]).toEqual([2_060_000, 360_000]);
});

test('counts no climb between the ground and a receiver that tells greater heights', () => {
  const walk = Array.from({ length: 26 }, (_, i) => {
    const dem = 1000 + 4 * i;
    // Three points lack the ground, so their height jumps by 48 m and back. Only the true 25 steps
    // of 4 m may count.
    return at(10 * i, 60 * i, { alt: dem + 48, dem: i >= 10 && i < 13 ? null : dem });
  });
  expect(trackStats(walk)).toMatchObject({ up: 100, down: 0 });
});

test('writes a file that reads back, with the ground before the receiver’s height', () => {
  const points = [at(0, 0, { dem: 1234, alt: 1300 }), at(20, 10, { alt: 1240.56 }), at(40, 20)];
  const text = toGpx({ points, name: 'Tom & Jo’s day' });
  expect(text).toContain('<trkpt lat="47.0000000" lon="11.4000000"><ele>1234.0</ele><time>');
  const { name, segs } = parseGpx(text);
  expect(name).toBe('Tom & Jo’s day');
  expect(segs.map(({ ele }) => ele)).toEqual([[1234, 1240.6, Number.NaN]]);
  expect(gpxName({ points })).toBe('velmora-track-2026-02-03-0905.gpx');
  expect(trackStats([])).toMatchObject({ distance: 0, duration: 0, segments: 0 });
});
