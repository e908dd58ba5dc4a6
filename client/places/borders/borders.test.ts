/*
 * Checks how border lines are cut into the runs that get drawn, and when a border file is read
 * again. The first three tests turn degrees into world lines and put them through one simple
 * projection, so the expected pixels can be worked out by hand. The last runs a border file on a
 * fake clock with a queue of prepared answers.
 */
import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { BORDER_RETRY_MS, createBorderFile } from './border-files.ts';
import { type ToScreen, toWorldLine, visibleRuns } from './border-runs.ts';

// A degree is a metre, and a metre two pixels.
const frame = { toWorld: (lon: number, lat: number): [number, number] => [lon, 0 - lat] };
/**
 * Whatever has an x of -100 or less counts as behind the camera.
 */
const toScreen: ToScreen = (x, z, out) => {
  out.x = 2 * x;
  out.y = 2 * z;
  return x > -100;
};
const footprint = { box: [0, -10, 10, 10], pxPerM: 2 } as const;

test('a line that leaves the screen and comes back goes on in its own pattern', () => {
  const line = toWorldLine(
    [
      [-20, 0],
      [-10, 0],
      [5, 0],
      [5, 30],
      [8, 30],
      [8, 0],
    ],
    frame,
  );
  // Segments are kept or dropped whole, not clipped: the one from (5, 0) to (5, 30) touches the
  // box and keeps its far end at -60 px. Dropped ones still count for the pattern, so the second
  // run starts at 58 m, or 116 px.
  expect(visibleRuns([line], footprint, toScreen)).toEqual([
    { points: [-20, 0, 10, 0, 10, -60], startPx: 2 * 10 },
    { points: [16, -60, 16, 0], startPx: 2 * (10 + 15 + 30 + 3) },
  ]);
});

test('a line beside the screen costs nothing, unless the view has no edge', () => {
  const line = toWorldLine(
    [
      [20, 0],
      [30, 0],
    ],
    frame,
  );
  expect(visibleRuns([line], footprint, toScreen)).toEqual([]);
  expect(visibleRuns([line], null, toScreen)).toEqual([{ points: [40, 0, 60, 0], startPx: 0 }]);
});

test('what lies behind the camera ends a run', () => {
  const line = toWorldLine(
    [
      [0, 0],
      [5, 0],
      [-200, 0],
      [5, 0],
      [9, 0],
    ],
    frame,
  );
  const runs = visibleRuns([line], null, toScreen);
  expect(runs.map(({ points }) => points)).toEqual([
    [0, 0, 10, 0],
    [10, 0, 18, 0],
  ]);
});

test('a file that fails is asked for again at each entry, and at times during a long stay', async () => {
  const clock = fakeRuntime();
  // An answer without lines is asked for again like a failed read, while an empty list counts as
  // loaded.
  const answers: unknown[] = [new Error('503'), {}, { lines: [] }];
  let [reads, pokes] = [0, 0];
  const file = createBorderFile('borders', {
    clock,
    async read() {
      reads++;
      const answer = answers.shift();
      if (answer instanceof Error) throw answer;
      return answer;
    },
    poke: () => void pokes++,
  });
  const readsAfter = async (waitMs: number, isEntry: boolean) => {
    await clock.advance(waitMs);
    file.want(isEntry);
    await clock.advance(0);
    return reads;
  };
  expect(await readsAfter(0, true)).toBe(1);
  expect(await readsAfter(BORDER_RETRY_MS - 1, false)).toBe(1);
  expect(await readsAfter(1, false)).toBe(2);
  expect([file.lines, pokes]).toEqual([null, 0]);
  expect(await readsAfter(5, true)).toBe(3);
  expect([file.lines, pokes]).toEqual([[], 1]);
  expect(await readsAfter(BORDER_RETRY_MS, true)).toBe(3);
});
