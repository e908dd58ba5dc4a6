import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { keepSite } from './keep-site.ts';

vi.mock('../../core/raster/nq.ts', () => ({ nq: {} }));

test.each([
  ['the phone app', true, '.', []],
  ['a build beside the live one', false, '..', ['/', '/_prev/']],
])('%s registers no worker, and removes those that have no use', async (_, isPhone, SITE, left) => {
  const registered = new Set(['/', '/beta2/', '/tours/', '/_prev/']);
  const registrations = [...registered].map((path) => ({
    scope: `https://map.example${path}`,
    unregister: async () => registered.delete(path),
  }));
  const page = {
    ...{ roots: { SITE }, q: new URLSearchParams(), runtime: fakeRuntime() },
    neighbours: { phone: { nativeOn: () => isPhone } },
  } as unknown as Parameters<typeof keepSite>[0];
  await keepSite(page, {
    getRegistrations: async () => registrations,
    register: async () => registered.add('new'),
  } as unknown as ServiceWorkerContainer);
  expect([...registered]).toEqual(left);
});
