// Runs in the browser as a worker, as the page's picture encoder does.
import type { BlockFormat } from '../client/gpuenc/formats.ts';
import { encodeTileMips } from '../client/gpuenc/gpuenc.ts';

const SIDE = 256;
const FORMATS: BlockFormat[] = ['bc1', 'etc2-rgb', 'etc2-rgba', 'astc-4x4'];
const PICTURES = 60;

export type EncodeTimes = [format: BlockFormat, ms: number][];

/** Woods and snow with grain, so that no block is easy. */
function landscape(): Uint8Array {
  const rgba = new Uint8Array(SIDE * SIDE * 4);
  for (let at = 0; at < SIDE * SIDE; at++) {
    const [x, y] = [at % SIDE, Math.floor(at / SIDE)];
    const [r, g, b] = Math.sin(x / 23) * Math.cos(y / 31) > 0.1 ? [205, 212, 224] : [62, 80, 54];
    const grain = ((x * 7919) ^ (y * 104729)) % 24;
    rgba.set([r + grain, g + grain, b + grain, 255], at * 4);
  }
  return rgba;
}

self.onmessage = async () => {
  const picture = landscape();
  const times: EncodeTimes = [];
  for (const format of FORMATS) {
    const eachMs: number[] = [];
    for (let i = 0; i < PICTURES; i++) {
      const startMs = performance.now();
      await encodeTileMips(picture, SIDE, SIDE, format);
      eachMs.push(performance.now() - startMs);
    }
    times.push([format, eachMs.sort((a, b) => a - b)[PICTURES / 2]]);
  }
  self.postMessage(times);
};
