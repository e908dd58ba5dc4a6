/*
 * Writes small pictures as WebP and PNG, serves them through routes and expects the browser's
 * decoder to give back the very same bytes.
 */
import { encodePng } from '../../sample/formats/png.ts';
import { encodeWebp } from '../../sample/formats/webp.ts';
import { expect, test } from '../harness.ts';

const WIDTH = 13;
const HEIGHT = 7;

const pictures: Record<string, (at: number) => number> = {
  plain: () => 200,
  'smooth with holes': (at) => (at % 4 === 3 ? (at % 24 === 3 ? 0 : 255) : (at * 3) & 255),
  // The top byte of a wrapping product, which jumps from byte to byte: 158, then 60.
  noisy: (at) => Math.imul(at + 1, 0x9e3779b1) >>> 24,
};

test('written pictures come back byte for byte', async ({ lab }) => {
  const { decode } = lab.load<typeof import('./webp.page.ts')>('e2e/sample/webp.page.ts');
  for (const [name, value] of Object.entries(pictures)) {
    const pixels = Uint8Array.from({ length: 4 * WIDTH * HEIGHT }, (_, at) => value(at));
    const files = {
      webp: encodeWebp(pixels, WIDTH, HEIGHT),
      png: encodePng(pixels, WIDTH, HEIGHT, 4),
    };
    for (const [type, body] of Object.entries(files)) {
      const url = `/${name.replaceAll(' ', '-')}.${type}`;
      await lab.page.route(`**${url}`, (route) => route.fulfill({ body }));
      expect(await decode(url), url).toEqual({ width: WIDTH, height: HEIGHT, pixels: [...pixels] });
    }
  }
});
