/*
 * Makes 100 seeded changes to both shelves and expects equal contents after each, with over 30
 * different states among them.
 */
import { expect, test } from '../harness.ts';

test('the database of drafts takes, puts and leaves alone what the unit tests rely on', async ({
  lab,
}) => {
  const { bothShelves } = lab.load<typeof import('./drafts.page.ts')>('e2e/editor/drafts.page.ts');
  const states = await bothShelves(100);
  expect(states.map(([database]) => database)).toEqual(states.map(([, fake]) => fake));
  expect(new Set(states.flat()).size).toBeGreaterThan(30);
});
