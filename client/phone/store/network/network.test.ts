import { afterEach, expect, test, vi } from 'vitest';
import { createPlugins } from '../../bridge/plugins.ts';
import { createFakeShell } from '../../fake/fake-shell.ts';
import { createFakeFiles } from '../../index/fake-files.ts';
import { decodeNativeBody } from './native-http.ts';
import { createNetwork } from './network.ts';
import { networkUrlFor } from './network-address.ts';

const page = {
  base: 'https://localhost/',
  origin: 'https://localhost',
  isOwnCopy: true,
  channel: 'https://beta.example',
};

afterEach(() => {
  globalThis.phoneShell = undefined;
});

test.each([
  ['data/current.json?a=1', {}, 'https://beta.example/data/current.json?a=1'],
  ['/index.html', {}, 'https://localhost/index.html'],
  ['/js/main.js', {}, 'https://localhost/js/main.js'],
  ['https://tiles.example/1', {}, 'https://tiles.example/1'],
  ['/data/current.json', { isOwnCopy: false }, 'https://localhost/data/current.json'],
  ['/data/a', { base: 'brelkan://localhost/' }, 'https://beta.example/data/a'],
  ['/data/current.json', { channel: '' }, 'https://localhost/data/current.json'],
])('the page asks %s with %o of %s', (url, place, address) => {
  expect(networkUrlFor(url, { ...page, ...place })).toBe(address);
});

test.each([
  ['aGk=', 'hi'],
  ['not base 64!', 'not base 64!'],
  ['', ''],
  [undefined, ''],
  [new TextEncoder().encode('hi').buffer, 'hi'],
  [new TextEncoder().encode('-hi').subarray(1), 'hi'],
  [{ a: [1] }, '{"a":[1]}'],
])('the phone answers %o', (data, text) => {
  expect(new TextDecoder().decode(decodeNativeBody(data))).toBe(text);
});

test('a host that refuses web views is asked by the phone; one that has answered them stays with them', async () => {
  const phone = vi.fn(async () => new Response('from the phone', { status: 203 }));
  globalThis.phoneShell = createFakeShell({ disk: createFakeFiles(), fetch: phone });
  const failing = new Set(['https://closed.example/a', 'https://open.example/b']);
  const web = vi.fn(async (url: string) => {
    if (failing.has(url)) throw new TypeError('Failed to fetch');
    return new Response('from the web view');
  });
  const network = createNetwork({
    page,
    plugin: createPlugins(),
    fetch: web as unknown as typeof fetch,
    isOnline: () => true,
    note: () => {},
  });
  const texts = [];
  for (const url of [
    'closed.example/a',
    'closed.example/c',
    'open.example/a',
    'open.example/b',
    'open.example/c',
  ]) {
    texts.push(await (await network.fetch(`https://${url}`)).text());
  }
  const [phones, webs] = ['from the phone', 'from the web view'];
  expect(texts).toEqual([phones, phones, webs, phones, webs]);
  expect(web).toHaveBeenCalledTimes(4);
});
