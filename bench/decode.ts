// What it costs to decode the snow of one cell, beside what the browser takes to inflate the file.
import { encodeNq1, gzipStill } from '../sample/formats/nq1.ts';
import { fractal } from '../sample/ground/noise.ts';
import type { DecodeTimes } from './decode.page.ts';
import { askWorker } from './lab/ask-worker.ts';
import type { Bench, Figure } from './lab/take.ts';

const SIDE = 360;

/** Depths in whole centimetres over hills, as the forecast has them: code 1 is 0, then millimetres. */
function snowField(): Buffer {
  const codes = Uint16Array.from({ length: SIDE * SIDE }, (_, at) => {
    const hills = fractal((at % SIDE) / 90, Math.floor(at / SIDE) / 90, 7, 1);
    return 1 + 10 * Math.max(0, Math.round(120 + 120 * hills));
  });
  return gzipStill(encodeNq1({ w: SIDE, h: SIDE, frames: [codes], scale: 0.001, offset: 0 }));
}

async function decode(): Promise<Figure[]> {
  const { inflateMs, decodeMs } = await askWorker<DecodeTimes>(
    'bench/decode.page.ts',
    '/field.nq.gz',
    { 'field.nq.gz': snowField() },
  );
  const ratio = (decodeMs / inflateMs).toFixed(2);
  return [
    { name: `Decoding a ${SIDE} x ${SIDE} snow field`, value: `${decodeMs.toFixed(2)} ms` },
    { name: 'The same beside inflating it alone', value: `${ratio} times as long` },
  ];
}

export const benchDecode: Bench = (take) => take(decode);
