/*
 * Puts the upload queue through two mishaps in a real page, data that the GPU refuses and a lost
 * context, and compares each whole report.
 */
import { expect, test } from '../harness.ts';

type Lab = typeof import('./uploads.page.ts');
const PAGE = 'e2e/ground/uploads.page.ts';

test('only a picture that the GPU refuses twice is given up', async ({ lab }) => {
  expect(await lab.load<Lab>(PAGE).refusedByGpu()).toEqual({
    uploaded: [true, true, true],
    lost: 1,
    given: ['broken'],
    warnings: ['compressed upload: a GL error among 3 pictures; uploaded again, 1 rebuilt as raw'],
    colours: [
      [255, 0, 0],
      [255, 0, 0],
    ],
    levels: [0, 0, 0],
    glError: 0,
  });
});

test('uploads wait for a lost context', async ({ lab }) => {
  // Each pair holds what `pump` returned and the queue's length right after it.
  expect(await lab.load<Lab>(PAGE).lostContext()).toEqual({
    whileLost: [0, 1],
    after: [1, 0],
    isUploaded: true,
    colour: [0, 255, 0],
    glError: 0,
  });
});
