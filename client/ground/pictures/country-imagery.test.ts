/*
 * Loads the provider modules against a made-up list of services and checks their tile addresses,
 * the length of their outlines and the source that Imagery picks for a place. The stubbed document
 * has to be in place before the modules load.
 */
import { expect, test, vi } from 'vitest';
import type { ProviderModule } from '../../imagery-providers/imagery-provider.ts';
import { PROVIDER_MODULES } from '../../imagery-providers/index.ts';
import { Imagery } from './imagery.ts';

const ids = ['austria', 'swisstopo', 'italybz', 'bavaria', 'bw-dop20', 'ign'];
const services = {
  orthophotos: Object.fromEntries(ids.map((id) => [id, `https://${id}.example`])),
};
// Any element asked for, whatever its id, holds the same JSON.
vi.stubGlobal('document', { getElementById: () => ({ textContent: JSON.stringify(services) }) });

/**
 * Static imports would run before the stub above, so these are dynamic.
 */
const modules = await Promise.all(
  PROVIDER_MODULES.map(
    (name) => import(`../../imagery-providers/${name}.ts`) as Promise<Required<ProviderModule>>,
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

test('places on both sides of the borders are drawn by their own country', () => {
  const imagery = new Imagery({ stat: () => ({}) });
  for (const each of modules) {
    imagery.addProvider(each);
    imagery.setProvider(each.provider.id, true);
  }
  // No module added above is called 'bing': it is the answer where none of their outlines holds
  // the place.
  const places: [name: string, lon: number, lat: number, source: string][] = [
    ['Innsbruck', 11.4, 47.27, 'austria'],
    ['Zermatt', 7.745, 46.02, 'swisstopo'],
    ['Sulden', 10.58, 46.52, 'italybz'],
    ['Garmisch', 11.09, 47.49, 'bavaria'],
    ['Feldberg', 8.0, 47.87, 'bw-dop20'],
    ["Val d'Isère", 6.98, 45.45, 'ign'],
    ['Font-Romeu', 2.04, 42.5, 'ign'],
    ['Courmayeur', 6.97, 45.79, 'bing'],
    ['Vielha', 0.79, 42.7, 'bing'],
  ];
  // A box without extent, so a single point decides.
  for (const [name, lon, lat, source] of places)
    expect(imagery.baseFor({ w: lon, e: lon, s: lat, n: lat }), name).toBe(source);
});
