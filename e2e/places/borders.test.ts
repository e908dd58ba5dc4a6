import { expect, test } from '../harness.ts';

test('borders come when they can be read, and are drawn anew only when the view changes', async ({
  lab,
}) => {
  const page = lab.load<typeof import('./borders.page.ts')>('e2e/places/borders.page.ts');
  expect(await page.borders()).toEqual({
    down: 'empty',
    up: 150,
    pokes: 1,
    asked: 4,
    // The test wiped it, and no frame of the resting map drew it again.
    atRest: 'empty',
    // 300 pixels show 346 km, and the view moved by 50.
    moved: 106,
    off: 'released',
  });
});
