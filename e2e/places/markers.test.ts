import { expect, test } from '../harness.ts';

test('a marker stands whole on its slope, and hides behind a ridge', async ({ lab }) => {
  const { marker } = lab.load<typeof import('./markers.page.ts')>('e2e/places/markers.page.ts');
  // 40 CSS pixels, grown by 1.3 so close: 26 to either side.
  const at = [0, 10, 21, 30];
  expect(await marker(0, 0, at)).toEqual(['red', 'red', 'dark', 'ground']);
  expect(await marker(0, 1, at)).toEqual(['red', 'red', 'white', 'ground']);
  expect(await marker(3000, 0, at)).toEqual(['ground', 'ground', 'ground', 'ground']);
});
