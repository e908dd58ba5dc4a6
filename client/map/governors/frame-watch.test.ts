/*
 * Feeds made-up frame times to the frame watch and checks when it trips, with what record, and
 * which frames it leaves out.
 */
import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { createFrameWatch, type FrameRecord } from './frame-watch.ts';

function watching() {
  const trips: FrameRecord[] = [];
  const runtime = fakeRuntime();
  const doc = Object.assign(new EventTarget(), {
    visibilityState: 'visible' as 'visible' | 'hidden',
  });
  const watch = createFrameWatch({
    clock: runtime,
    onTrip: (record) => trips.push(record),
    doc: doc as unknown as Document,
  });
  // The frames' own time, kept apart from the runtime's clock, which the watch reads only when the
  // page becomes visible.
  let now = 0;
  /** Draws so many frames, each so long. */
  const draw = (count: number, ms: number) => {
    for (let drawn = 0; drawn < count; drawn++) watch.frame((now += ms), ms);
  };
  const rest = (ms: number) => {
    now += ms;
  };
  return { watch, trips, runtime, doc, draw, rest };
}

// A trip needs more than 120 slow frames and a share of at least a quarter: 121 of 484 is exactly
// that, 121 of 485 falls short.
test.each([
  ['one slow frame too few', [[120, 42]], null],
  ['a steady 24 a second', [[121, 42]], { slow: 121, frames: 121 }],
  ['a steady 28 a second', [[5000, 36]], null],
  ['just not slow', [[500, 40]], null],
  ['only stalls', [[200, 500]], null],
  [
    'a quarter is slow',
    [
      [363, 10],
      [121, 41],
    ],
    { slow: 121, frames: 484 },
  ],
  [
    'a little less than a quarter',
    [
      [364, 10],
      [121, 41],
    ],
    null,
  ],
  // What left the window no longer counts, also where the ring has come round.
  [
    'a long good time before',
    [
      [40_000, 4],
      [5000, 12],
      [1700, 41],
    ],
    { slow: 780, frames: 3116 },
  ],
] as const)('%s', (_, runs, record) => {
  const { trips, draw } = watching();
  for (const [count, ms] of runs) draw(count, ms);
  expect(trips.slice(0, 1)).toEqual(record ? [expect.objectContaining(record)] : []);
});

test('slow frames more than a minute apart do not add up', () => {
  const { trips, draw, rest } = watching();
  draw(100, 45);
  // The next frame's window begins after the last of the first 100 frames, so all of those drop
  // out and the count starts over.
  rest(61_000);
  draw(100, 45);
  expect(trips).toEqual([]);
});

test('it speaks once, until it is armed again', () => {
  const { watch, trips, draw } = watching();
  // The 121st frame trips the watch and disarms it, so the other 879 are ignored.
  draw(1000, 45);
  expect([trips.length, watch.armed]).toEqual([1, false]);
  watch.rearm();
  draw(121, 45);
  expect(trips.length).toBe(2);
});

test('a page in the background, or just back from there, tells nothing', async () => {
  const { trips, runtime, doc, draw } = watching();
  doc.visibilityState = 'hidden';
  draw(200, 45);
  await runtime.advance(9000);
  doc.visibilityState = 'visible';
  doc.dispatchEvent(new Event('visibilitychange'));
  // The first 22 frames last 990 ms, still within the 1000 ms after the return that do not count.
  // The 120 after them are slow but one short of a trip.
  draw(22 + 120, 45);
  expect(trips).toEqual([]);
  draw(1, 45);
  expect(trips.length).toBe(1);
});
