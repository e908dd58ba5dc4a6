import type { BlockFormat } from '../../client/gpuenc/formats.ts';
import { encodePng } from '../../sample/formats/png.ts';
import { expect, test } from '../harness.ts';

type Lab = typeof import('./imagery-encode.page.ts');
const PAGE = 'e2e/ground/imagery-encode.page.ts';

test('a compressed picture is drawn as its source, near and far', async ({ lab }) => {
  const { drawCompressed } = lab.load<Lab>(PAGE);
  const formats: [BlockFormat, bytes: number][] = [
    ['bc1', 43_704],
    ['etc2-rgb', 43_704],
    ['etc2-rgba', 87_408],
    ['astc-4x4', 87_408],
  ];
  for (const [format, bytes] of formats) {
    const { full, quarter, ...rest } = await drawCompressed(format);
    expect(rest).toEqual({ bytes, glError: 0 });
    expect(full, format).toBeLessThan(5);
    expect(quarter, format).toBeLessThan(5);
  }
});

test('without its module every picture fails', async ({ lab }) => {
  await lab.page.context().route('**/gpuenc*.wasm', (route) => route.fulfill({ status: 404 }));
  const { drawCompressed } = lab.load<Lab>(PAGE);
  await expect(drawCompressed('bc1')).rejects.toThrow(/gpuenc\S*\.wasm 404/);
});

test('a browser that hides what a canvas shows gets no false pictures', async ({ lab }) => {
  const { encodeGuarded } = lab.load<Lab>(PAGE);
  await expect(encodeGuarded()).rejects.toThrow('canvas pixels are kept from pages');
});

test('a picture that is not quite opaque needs a format with alpha', async ({ lab }) => {
  const { encodeWithHole } = lab.load<Lab>(PAGE);
  expect([await encodeWithHole('bc1'), await encodeWithHole('etc2-rgba')]).toEqual([null, 4]);
});

test('a device is asked for its formats without a trace', async ({ lab }) => {
  const { device } = lab.load<Lab>(PAGE);
  expect(await device()).toEqual({
    canUseWorkerEncode: true,
    chosen: 'raw',
    isSoft: true,
    uploads: [true, true, true, true],
    keptBinding: true,
  });
});

test('a tile that stays away leaves a hole in the picture', async ({ lab }) => {
  const { composeTiles } = lab.load<Lab>(PAGE);
  const origin = new URL(lab.page.url()).origin;
  let asked = 0;
  const pixels: Record<string, number[]> = { red: [255, 0, 0], blue: [0, 0, 255] };
  await lab.page.context().route('**/tile/*', (route) => {
    const rgb = pixels[route.request().url().split('/').at(-1)!];
    if (rgb) return route.fulfill({ body: encodePng(Uint8Array.from(rgb), 1, 1, 3) });
    asked++;
    return route.fulfill({ status: 404 });
  });
  const [red, lost, blue] = ['red', 'lost', 'blue'].map((name) => `${origin}/tile/${name}`);
  const failed = [{ url: lost, error: 'HTTP 404' }];
  expect(await composeTiles([red, lost, blue], 'bc1')).toEqual({
    failed,
    colours: [
      [255, 0, 0, 255],
      [0, 0, 0, 255],
      [0, 0, 255, 255],
    ],
  });
  expect(asked).toBe(2);
  expect((await composeTiles([red, lost], 'astc-4x4')).colours).toEqual([
    [255, 0, 0, 255],
    [0, 0, 0, 0],
  ]);
  expect(await composeTiles([lost, lost, lost], 'bc1')).toEqual({
    error: 'all 3 tiles failed (HTTP 404)',
  });
});
