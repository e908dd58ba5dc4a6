/*
 * Loads the provider modules against made-up origins and checks that each has a tile address there
 * and a short outline.
 */
import { expect, test, vi } from 'vitest';
import type { ProviderModule } from './imagery-provider.ts';
import { PROVIDER_MODULES } from './index.ts';

const ids = ['austria', 'swisstopo', 'italybz', 'bavaria', 'bw-dop20', 'ign'];
const services = {
  orthophotos: Object.fromEntries(ids.map((id) => [id, `https://${id}.example`])),
};
// Has to stand before the imports below: a provider such as swisstopo asks for its origin while
// its module loads.
vi.stubGlobal('document', { getElementById: () => ({ textContent: JSON.stringify(services) }) });

const modules = await Promise.all(
  PROVIDER_MODULES.map(
    (name) => import(`../imagery-providers/${name}.ts`) as Promise<Required<ProviderModule>>,
  ),
);

test('every source has an address for each tile, and an outline that is quick to test', () => {
  expect(modules.map(({ provider }) => provider.id)).toEqual(ids);
  for (const { provider, coverage } of modules) {
    expect(provider.url).toMatch(new RegExp(`^https://${provider.id}\\.example/`));
    // Two pieces mean that the placeholder occurs exactly once.
    for (const part of ['{z}', '{x}', '{y}']) expect(provider.url.split(part)).toHaveLength(2);
    expect((coverage[0] as unknown[]).length).toBeLessThan(200);
  }
});
