import { expect, test } from 'vitest';
import { bubblePlace, slopeZone } from './bubble-level.ts';
import { stepFrom, toggleFlag } from './column-test.ts';
import { bubbleFromGravity, createTilt, type TiltSample } from './tilt-sensor.ts';

const AMBER = slopeZone(38);

test.each([
  [29, '#60a5fa'],
  [30, AMBER],
  [45, AMBER],
  [46, '#f472b6'],
])('%i° lies in its zone', (deg, colour) => {
  expect(slopeZone(deg)).toBe(colour);
});

test('the bubble runs uphill on phones of either sign, and no farther than the rim', () => {
  const up = { x: 0, y: -0.5 };
  // Both pulls have length 10. The second is the first with every sign turned, and dividing by a
  // negative pull turns it back, so both give y = -0.5.
  const [one, other] = [
    [0, 5, 8.660254],
    [0, -5, -8.660254],
  ].map(([x, y, z]) => bubbleFromGravity(x, y, z)!);
  for (const bubble of [one, other]) {
    expect(bubble.x).toBeCloseTo(up.x);
    expect(bubble.y).toBeCloseTo(up.y);
  }
  // The length of `up` drops out, only its direction counts: 25° gives 95 - 37 = 58, 50° gives 95
  // - 74 = 21, and 80° is held at 50°.
  const at = (tiltDeg: number) => bubblePlace({ tiltDeg, bubble: up });
  expect([at(25), at(50), at(80)].map(({ y }) => Math.round(y))).toEqual([58, 21, 21]);
  expect(bubblePlace({ tiltDeg: 0, bubble: { x: 0, y: 0 } })).toEqual({ x: 95, y: 95 });
});

test('the sensor steadies its readings, and is silent while stopped', async () => {
  const page = new EventTarget();
  const samples: TiltSample[] = [];
  let answer = 'denied';
  const events = { requestPermission: async () => answer };
  const tilt = createTilt((sample) => samples.push(sample), events, page);
  const feel = (pull: object) =>
    page.dispatchEvent(
      Object.assign(new Event('devicemotion'), { accelerationIncludingGravity: pull }),
    );

  expect([tilt.needsPermission, await tilt.requestPermission()]).toEqual([true, false]);
  answer = 'granted';
  expect([await tilt.requestPermission(), tilt.needsPermission]).toEqual([true, false]);

  feel({ x: 0, y: 0, z: 9.81 });
  tilt.start();
  feel({ x: 0, y: 0, z: 9.81 });
  feel({ x: 0, y: 0, z: null });
  feel({ x: 0, y: 0, z: 2 });
  // This is a tilt of 30°, and a fifth of the way from 0 to 30 is 6. The readings before start,
  // after stop, with a null axis and with a pull of 2 leave no sample.
  feel({ x: 0, y: 5, z: 8.660254 });
  tilt.stop();
  feel({ x: 0, y: 0, z: 9.81 });
  expect(samples.map(({ tiltDeg }) => Math.round(tiltDeg * 10) / 10)).toEqual([0, 6]);
});

test.each([
  [null, -1, 10],
  [1, -1, 1],
  [60, 1, 60],
  [10, 1, 11],
])('%s taps and a step of %i are %i', (taps, by, next) => {
  expect(stepFrom(taps, by, { first: 10, most: 60 })).toBe(next);
});

test('having seen no red flag excludes the others', () => {
  const two = toggleFlag(toggleFlag(null, 'whumpfing'), 'shooting_cracks');
  expect(two).toEqual(['whumpfing', 'shooting_cracks']);
  const none = toggleFlag(two, 'none_seen');
  expect(none).toEqual(['none_seen']);
  expect(toggleFlag(none, 'none_seen')).toBeNull();
  expect(toggleFlag(none, 'whumpfing')).toEqual(['whumpfing']);
  expect(toggleFlag(['whumpfing'], 'whumpfing')).toBeNull();
});
