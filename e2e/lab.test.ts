import { expect, test } from './harness.ts';

test('the test browser draws with WebGL 2', async ({ lab }) => {
  const { webgl } = lab.load<typeof import('./lab.page.ts')>('e2e/lab.page.ts');
  expect((await webgl()).version).toContain('WebGL 2.0');
});
