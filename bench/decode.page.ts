// Runs in the browser as a worker, as the decoder of the page does.
import { gunzip } from '../client/core/net/gunzip.ts';
import { decodeFile } from '../client/core/raster/nq-jobs.ts';

export interface DecodeTimes {
  inflateMs: number;
  decodeMs: number;
}

const ROUNDS = 40;
const READS = 10;

async function eachMs(read: () => Promise<unknown>): Promise<number> {
  const startMs = performance.now();
  for (let i = 0; i < READS; i++) await read();
  return (performance.now() - startMs) / READS;
}

const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1];

self.onmessage = async ({ data: url }: MessageEvent<string>) => {
  const file = new Uint8Array(await (await fetch(url)).arrayBuffer());
  const inflateMs: number[] = [];
  const decodeMs: number[] = [];
  // In turns, so that a machine busy with other work slows both alike.
  for (let i = 0; i < ROUNDS; i++) {
    inflateMs.push(await eachMs(() => gunzip(file)));
    decodeMs.push(await eachMs(() => decodeFile(file, 'half')));
  }
  const times: DecodeTimes = { inflateMs: median(inflateMs), decodeMs: median(decodeMs) };
  self.postMessage(times);
};
