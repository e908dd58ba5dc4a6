import { expect, test } from '../harness.ts';

test('a key steps through the layers that can be chosen, and passes over the others', async ({
  lab,
}) => {
  const { steps } = lab.load<typeof import('./keys.page.ts')>('e2e/app/keys.page.ts');
  expect(await steps(3, ['slope', 'landcover'])).toEqual([
    'Terrain: Aspect, aspect is on',
    'Terrain: Off, off is on',
    'Terrain: Aspect, aspect is on',
  ]);
});
