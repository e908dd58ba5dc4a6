/*
 * Serves made-up raster files from routes set up in each test and checks what the page's reader
 * makes of them. The first test covers sharing and decoding, the second giving up, the third the
 * messages of failures. A route has to be in place before the page asks for its file.
 */
import { constants, deflateRawSync, gzipSync } from 'node:zlib';
import { encodeNq1, gzipStill } from '../../sample/formats/nq1.ts';
import { expect, test } from '../harness.ts';

/** Depths in millimetres that grow east by 1 and south by 100. */
const field = encodeNq1({
  w: 40,
  h: 30,
  frames: [Uint16Array.from({ length: 1200 }, (_, k) => 1 + (k % 40) + 100 * Math.floor(k / 40))],
  scale: 0.001,
  offset: 0,
});

/** 128 MB of zeros in 128 KB, and no end: a reader that inflates it all calls it cut off instead. */
function bomb() {
  // A full flush ends the output on a whole byte without a final block, so copies can be joined
  // into one stream. Each inflates to 16 MB: two reach the limit of 33554432 bytes and the third
  // goes over it.
  const block = deflateRawSync(Buffer.alloc(2 ** 24), { finishFlush: constants.Z_FULL_FLUSH });
  return Buffer.concat([gzipSync('').subarray(0, 10), ...Array<Buffer>(8).fill(block)]);
}

function changed(change: Record<number, number>) {
  return Buffer.from(Object.assign(field.slice(), change));
}

test('a snow field is downloaded once and gives its depth, pixel by pixel', async ({ lab }) => {
  const page = lab.load<typeof import('./raster.page.ts')>('e2e/core/raster.page.ts');
  let downloads = 0;
  await lab.page.context().route('**/field.nq.gz', (route) => {
    downloads++;
    return route.fulfill({ body: gzipStill(field) });
  });
  // A place with its eastern and southern neighbours. The number stored at [10, 5] is 1 + 10 + 500
  // = 511 and is read as 0.510, one step of 0.001 less; likewise the largest, 2940, becomes 2.939.
  const { isShared, values, stats } = await page.readTwice('/field.nq.gz', [
    [10, 5],
    [11, 5],
    [10, 6],
  ]);
  expect([downloads, isShared]).toEqual([1, true]);
  for (const [i, depthM] of [0.51, 0.511, 0.61].entries()) expect(values[i]).toBeCloseTo(depthM, 3);
  expect(stats).toMatchObject({ n: 1200, max: 2.939 });
});

test('a read that nobody wants is given up, and its slot comes back', async ({ lab }) => {
  const page = lab.load<typeof import('./raster.page.ts')>('e2e/core/raster.page.ts');
  // Never answered, so the request stays in flight until the reader itself gives it up.
  await lab.page.context().route('**/slow.nq.gz', () => {});
  expect(await page.loseInterest('/slow.nq.gz')).toEqual({
    inFlight: 1,
    reason: 'aborted',
    live: 0,
    files: 0,
  });
});

test('hostile files end in an ordinary failure', async ({ lab }) => {
  const page = lab.load<typeof import('./raster.page.ts')>('e2e/core/raster.page.ts');
  // Low byte first: 65535 gives 255 and 255, which go over bytes 4 to 7 for the two sides.
  const size = (side: number) => [side & 255, side >> 8];
  const [low, high] = size(65535);
  const huge = { 4: low, 5: high, 6: low, 7: high };
  const files: Record<string, [body: Buffer, reason: RegExp]> = {
    'other.nq': [
      Buffer.from('<!doctype html><title>Not found</title><p>Nothing here'),
      /not an NQ1/,
    ],
    'huge.nq': [changed(huge), /impossible size/],
    'huge.nq.gz': [gzipSync(changed(huge)), /impossible size/],
    'short.nq': [Buffer.from(field.subarray(0, 900)), /cut off/],
    'broken.nq.gz': [gzipSync(field).subarray(0, 300), /./],
    'bomb.nq.gz': [bomb(), /more than 33554432 bytes/],
    'empty.nq': [Buffer.alloc(0), /not an NQ1/],
  };
  await lab.page.context().route('**/hostile/*', (route) => {
    const file = files[route.request().url().split('/').at(-1) ?? ''];
    return route.fulfill(file ? { body: file[0] } : { status: 404 });
  });
  for (const [name, [, reason]] of Object.entries(files)) {
    expect(await page.failure(`/hostile/${name}`), name).toMatch(reason);
  }
  expect(await page.failure('/hostile/missing.nq')).toMatch(/^404 http/);
});
