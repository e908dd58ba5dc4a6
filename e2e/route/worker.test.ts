/*
 * Finds one route twice, first with the compiled search and then with requests for it aborted, and
 * expects the same line both times.
 */
import { expect, test } from '../harness.ts';

test('the route worker finds the same way with and without its compiled search', async ({
  lab,
}) => {
  const { findRoute } = lab.load<typeof import('./worker.page.ts')>('e2e/route/worker.page.ts');
  const compiled = await findRoute('wasm');
  expect(compiled).toEqual({ line: expect.any(Array), local: 0 });
  // Keeps two empty lines from passing as the same way.
  expect(compiled.line.length).toBeGreaterThan(20);
  await lab.page.context().route('**/*.wasm', (route) => route.abort());
  expect(await findRoute('script')).toEqual(compiled);
});
