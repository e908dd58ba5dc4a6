import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { net } from '../../core/net/net.ts';
import { keepSite, tellWhatIsRead } from './keep-site.ts';

const TILE = '/terrain/merc/v-1/6/1/1.nq.gz';
const landed = vi.hoisted(() => new Set<string>());
vi.mock('../../core/raster/nq.ts', () => ({ nq: { landed } }));

const pageIn = ({ SITE = '.', isPhone = false, runtime = fakeRuntime() }) =>
  ({
    roots: { SITE },
    q: new URLSearchParams(),
    runtime,
    neighbours: { phone: { nativeOn: () => isPhone } },
  }) as unknown as Parameters<typeof keepSite>[0];

test.each([
  ['the phone app', true, '.', []],
  ['a build beside the live one', false, '..', ['/', '/_prev/']],
])('%s registers no worker, and removes those that have no use', async (_, isPhone, SITE, left) => {
  const registered = new Set(['/', '/beta2/', '/tours/', '/_prev/']);
  const registrations = [...registered].map((path) => ({
    scope: `https://map.example${path}`,
    unregister: async () => registered.delete(path),
  }));
  await keepSite(pageIn({ SITE, isPhone }), {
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
  const page = pageIn({ runtime });
  keepSite(page, {
    controller: null,
    ready: new Promise(() => {}),
    async register(url: URL) {
      if (asked.push(url) === 1) throw failure;
    },
  } as unknown as ServiceWorkerContainer).catch(() => {});
  await runtime.advance(600_000);
  expect(asked).toHaveLength(tries);
});

test.each([
  [
    'began before the worker took over tells it of all that has come',
    0,
    ['/js/a.js', '/sky', TILE],
  ],
  ['was opened by the worker tells it of its code alone', 8, ['/js/a.js']],
])('a page that %s', async (_, workerStart, files) => {
  const meta = { content: 'a' };
  vi.stubGlobal('document', { baseURI: 'https://map.example/', querySelector: () => meta });
  const read = { '/js/a.js': 200, '/sky': 200, '/js/on-dead-link.js': 0 };
  const entries = Object.entries(read).map(([name, responseStatus]) => ({ name, responseStatus }));
  vi.spyOn(performance, 'getEntriesByType').mockImplementation((kind) =>
    kind === 'navigation' ? [{ name: '/serles', workerStart } as never] : (entries as never[]),
  );
  landed.add(TILE);
  const told: unknown[] = [];
  const active = { postMessage: (message: unknown) => void told.push(message) };
  await keepSite(pageIn({}), {
    controller: active,
    ready: Promise.resolve({ active }),
    register: async () => {},
  } as unknown as ServiceWorkerContainer);
  expect(told).toEqual([{ cmd: 'keep', build: 'a', ground: 'v-1', page: '/serles', files }]);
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
