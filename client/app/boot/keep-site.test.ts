import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { net } from '../../core/net/net.ts';
import { keepSite, tellWhatIsRead } from './keep-site.ts';

const landed = vi.hoisted(() => new Set<string>());
vi.mock('../../core/raster/nq.ts', () => ({ nq: { landed } }));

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

test.each([
  ['a link that dies', new TypeError('Failed to fetch'), 2],
  ['a private window', new DOMException('not here', 'SecurityError'), 1],
])('after %s, the site is kept at the next try that can help', async (_, failure, tries) => {
  vi.stubGlobal('document', { baseURI: 'https://map.example/' });
  const runtime = fakeRuntime();
  const asked: URL[] = [];
  const page = {
    ...{ roots: { SITE: '.' }, q: new URLSearchParams(), runtime },
    neighbours: { phone: { nativeOn: () => false } },
  } as unknown as Parameters<typeof keepSite>[0];
  keepSite(page, {
    ...{ controller: null, ready: new Promise(() => {}) },
    async register(url: URL) {
      if (asked.push(url) === 1) throw failure;
    },
  } as unknown as ServiceWorkerContainer).catch(() => {});
  await runtime.advance(600_000);
  expect(asked).toHaveLength(tries);
});

test('ground that is read once and stays on the screen counts as used', async () => {
  const runtime = fakeRuntime();
  const told: (readonly string[])[] = [];
  tellWhatIsRead(runtime, {
    readPastIt: () => ['/js/a.js'],
    groundAtHand: () => ['horizon'],
    tell: (files) => void told.push(files),
  });
  for (let i = 0; i < 700; i++) {
    landed.add(`other ground ${i}`);
    net.begin(i, 0, '');
    net.end(i);
    if (i % 100 === 99) await runtime.advance(2000);
  }
  expect(told).toEqual([['/js/a.js'], ['/js/a.js', 'horizon'], ['/js/a.js', 'horizon']]);
});
