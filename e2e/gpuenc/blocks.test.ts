import type { BlockFormat } from '../../client/gpuenc/formats.ts';
import { expect, test } from '../harness.ts';

test('the GPU reads every kind of block as the encoder meant it', async ({ lab }) => {
  const { misreadBy } = lab.load<typeof import('./blocks.page.ts')>('e2e/gpuenc/blocks.page.ts');
  const formats: BlockFormat[] = ['bc1', 'etc2-rgb', 'etc2-rgba', 'astc-4x4'];
  const differences = await Promise.all(formats.map(misreadBy));
  // A GPU may round the mixed colours of a block in its own way.
  expect(Math.max(...differences), `${differences}`).toBeLessThanOrEqual(1);
});
