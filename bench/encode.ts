// What it costs to compress a picture of the ground, with all its smaller levels.
import type { EncodeTimes } from './encode.page.ts';
import { askWorker } from './lab/ask-worker.ts';
import type { Bench, Figure } from './lab/take.ts';

async function encode(): Promise<Figure[]> {
  const times = await askWorker<EncodeTimes>('bench/encode.page.ts', null);
  return times.map(([format, ms]) => ({
    name: `Compressing a 256 x 256 picture to ${format}`,
    value: `${ms.toFixed(2)} ms`,
  }));
}

export const benchEncode: Bench = (take) => take(encode);
