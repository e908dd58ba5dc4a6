/*
 * Plays presses, moves and releases to the double-tap logic on a clock moved by hand, and compares
 * the ordered list of what it calls. A first tap is held back, and what follows decides whether it
 * acts, turns into a zoom or a drag, or is dropped. Gestures and taps write to one list, so a call
 * too many fails a test as well.
 */
import { beforeEach, expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { createDoubleTap, type DoubleTap } from './double-tap.ts';

let clock: ReturnType<typeof fakeRuntime>;
let told: string[];
let taps: DoubleTap;

beforeEach(() => {
  clock = fakeRuntime();
  told = [];
  const note =
    (name: string) =>
    (...values: number[]) => {
      told.push([name, ...values.map((value) => Number(value.toFixed(3)))].join(' '));
      return true;
    };
  taps = createDoubleTap({
    clock,
    gestures: {
      doubleTapZoom: note('zoom in at'),
      dragYawStart: note('turn'),
      dragYaw: note('by'),
      dragZoomStart: note('zoom'),
      dragZoom: note('by'),
    },
    windowSize: () => [400, 800],
    poke: () => {},
    capture: () => {},
    tap: ({ clientX, clientY }) => told.push(`tap ${clientX} ${clientY}`),
  });
});

/**
 * Stamped from the fake clock, so that advancing it also makes a press last longer.
 */
const at = (clientX: number, clientY: number, pointerId = 1) => ({
  clientX,
  clientY,
  pointerId,
  timeStamp: clock.ticksMs(),
});

test('a single tap acts after the wait, or at once when the next press lies far away', async () => {
  taps.hold(at(100, 100));
  await clock.advance(249);
  expect(told).toEqual([]);
  await clock.advance(1);
  taps.hold(at(100, 100));
  // 41 px to the side is too far for a second tap, so the first one acts without its wait.
  expect(taps.dtapDown(at(141, 100))).toBe(false);
  expect(told).toEqual(['tap 100 100', 'tap 100 100']);
});

test('two taps zoom in once and open nothing', async () => {
  taps.hold(at(100, 100));
  await clock.advance(200);
  expect(taps.dtapDown(at(120, 110, 2))).toBe(true);
  taps.end(at(121, 110, 2), true);
  await clock.advance(1000);
  // The zoom goes to the place of the second press, not to that of its release at 121.
  expect(told).toEqual(['zoom in at 120 110']);
});

// The move by 4 px decides nothing. The next one picks turn or zoom, a tie going to turn, and the
// last is measured from there: 50 - 30 = 20 px of a 400 px window give -π · 20 / 400 = -0.157,
// although that move goes mostly down.
test.each([
  ['sideways', [30, 20], [50, 90], ['turn', 'by -0.157']],
  ['on the diagonal', [20, 20], [40, 20], ['turn', 'by -0.157']],
  ['down', [5, 30], [90, 50], ['zoom 100 100', 'by 0.1']],
] as const)('a second tap that drags %s does one thing to its end', (_, first, then, does) => {
  taps.hold(at(100, 100));
  taps.dtapDown(at(100, 100));
  taps.move(at(104, 104));
  taps.move(at(100 + first[0], 100 + first[1]));
  taps.move(at(100 + then[0], 100 + then[1]));
  taps.end(at(100, 100), true);
  expect(told).toEqual(does);
});

test('a long second press does nothing, and a second finger forgets both', async () => {
  taps.hold(at(100, 100));
  taps.dtapDown(at(100, 100));
  await clock.advance(500);
  taps.end(at(100, 100), true);
  taps.hold(at(100, 100));
  taps.dtapAbort();
  await clock.advance(1000);
  expect(told).toEqual([]);
});
