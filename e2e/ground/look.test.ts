import { expect, test } from '../harness.ts';

test('shaders tint, lift and shade by the same rules as the page', async ({ lab }) => {
  const { lift, relief, tints } =
    lab.load<typeof import('./look.page.ts')>('e2e/ground/look.page.ts');
  expect([await lift(), await relief(), await tints()]).toEqual([[], [], []]);
});
