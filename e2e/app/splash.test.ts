/*
 * Checks the figures and the ending of the loading screen through plain values that its page
 * module returns.
 */
import { expect, test } from '../harness.ts';

const FILE = 'e2e/app/splash.page.ts';

test('the loading screen never shows more loaded than expected', async ({ lab }) => {
  const { progress } = lab.load<typeof import('./splash.page.ts')>(FILE);
  // Without an estimate, the 900 kB expected so far name no total: the bar stays at 3%, not 44%.
  expect(await progress(0, 400_000, 900_000)).toEqual(['3%', '400\u00a0kB', '12.3\u00a0Mbit/s']);
  expect(await progress(4e6, 1e6, 2e6)).toEqual([
    '25%',
    '1\u00a0MB of 4\u00a0MB',
    '12.3\u00a0Mbit/s',
  ]);
  // Here 10 MB are expected, more than the 4 MB estimated, so the larger number becomes the total.
  expect(await progress(4e6, 5e6, 10e6)).toEqual([
    '50%',
    '5\u00a0MB of 10\u00a0MB',
    '12.3\u00a0Mbit/s',
  ]);
});

test('a failure just after the start brings the loading screen back for good', async ({ lab }) => {
  const { ending } = lab.load<typeof import('./splash.page.ts')>(FILE);
  const steps = 'Terrain index2 MB';
  expect(await ending()).toEqual({ steps, isCovered: false, error: '', reached: 'behind' });
  expect(await ending(300)).toEqual({ steps, isCovered: true, error: 'No answer', reached: '' });
});
