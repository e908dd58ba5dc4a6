/*
 * Checks plain reads, pictures over a backdrop and shared vector reads against answers made up by
 * routes. The page module turns each result into plain data, and the routes decide what arrives
 * and, for vectors, when.
 */
import { gzipSync } from 'node:zlib';
import { encodeWebp } from '../../sample/formats/webp.ts';
import { expect, type Lab, test } from '../harness.ts';

const load = (lab: Lab) => lab.load<typeof import('./fetches.page.ts')>('e2e/core/fetches.page.ts');

test('a file is inflated by its content, and tells where it came from', async ({ lab }) => {
  const page = load(lab);
  // The long file is gzip without a header that says so, so only its content can tell. The short
  // one has just the two bytes that gzip starts with, and comes back as it is, with length 2.
  const answers: Record<string, { body: Buffer | string; status?: number; headers?: object }> = {
    'long.json': { body: gzipSync(JSON.stringify('x'.repeat(300_000))) },
    short: { body: Buffer.of(0x1f, 0x8b) },
    saved: { body: '{}', headers: { 'X-From-SW-Cache': '1' } },
    missing: { body: '', status: 404, headers: { 'X-Velmora-Offline': '1' } },
  };
  await lab.page.route('**/files/*', (route) => {
    const answer = answers[route.request().url().split('/').at(-1) ?? ''];
    return route.fulfill({ ...answer, headers: { ...answer.headers } });
  });
  expect(await page.json('/files/long.json')).toHaveLength(300_000);
  const meta = { fromSWCache: false, fromOffline: false };
  expect(await page.bytes('/files/short')).toEqual({ length: 2, meta });
  expect(await page.bytes('/files/saved')).toEqual({
    length: 2,
    meta: { ...meta, fromSWCache: true },
  });
  expect(await page.bytes('/files/missing')).toEqual({
    message: '404 /files/missing',
    status: 404,
    meta: { ...meta, fromOffline: true },
  });
});

test('a transparent picture is laid over its backdrop', async ({ lab }) => {
  const page = load(lab);
  // Four zero bytes for each of 8 × 8 pixels make the picture fully transparent, so its pixels
  // show what lies beneath.
  const clear = encodeWebp(new Uint8Array(4 * 8 * 8), 8, 8);
  await lab.page.route('**/clear.webp', (route) => route.fulfill({ body: clear }));
  const backdrop = '#204060';
  // 0x20, 0x40 and 0x60 are 32, 64 and 96. Only the right half of the backdrop is painted, so this
  // colour at the left edge also proves that the source offset is kept.
  const blue = [32, 64, 96, 255];
  expect(await page.picture('/clear.webp', { backdrop })).toEqual({
    size: [8, 8],
    pixel: blue,
    closed: 1,
    inFlight: 0,
  });
  expect(await page.picture('/clear.webp', { backdrop, maxPx: 4 })).toMatchObject({
    size: [4, 4],
    pixel: blue,
  });
  // A backdrop that fails does not fail the picture: it arrives transparent, and there is nothing
  // to close.
  expect(await page.picture('/clear.webp', { isBroken: true })).toMatchObject({
    pixel: [0, 0, 0, 0],
    closed: 0,
  });
});

test('a vector file is read for as long as any of its callers wants it', async ({ lab }) => {
  const page = load(lab);
  let release = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  // Every answer waits until the release file is asked for, which keeps the first four reads under
  // way. The release resolves the promise before awaiting it, so it does not block itself.
  await lab.page.route('**/vectors/*', async (route) => {
    const name = route.request().url().split('/').at(-1);
    if (name === 'release') release();
    await released;
    await route.fulfill({ json: name });
  });
  const others = [1, 2, 3, 4].map((n) => `/vectors/${n}`);
  // Four reads are under way, so the fifth is the one queued. Its second caller still wants it, so
  // nothing is dropped and both get the one answer.
  expect(await page.shareVector('/vectors/pistes', others, '/vectors/release')).toEqual({
    dropped: 0,
    queued: 1,
    answers: ['pistes', 'pistes'],
  });
});
