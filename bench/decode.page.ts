// Runs in the browser as a worker, as the decoder of the page does.
import { gunzip } from '../client/core/net/gunzip.ts';
import { decodeFile } from '../client/core/raster/nq-jobs.ts';

export interface DecodeTimes {
  inflateMs: number;
  decodeMs: number;
}

const READS = 100;

async function eachMs(read: () => Promise<unknown>): Promise<number> {
  const startMs = performance.now();
  for (let i = 0; i < READS; i++) await read();
  return (performance.now() - startMs) / READS;
}

self.onmessage = async ({ data: url }: MessageEvent<string>) => {
  const file = new Uint8Array(await (await fetch(url)).arrayBuffer());
  const run = async (): Promise<DecodeTimes> => ({
    inflateMs: await eachMs(() => gunzip(file)),
    decodeMs: await eachMs(() => decodeFile(file, 'half')),
  });
  await run();
  self.postMessage(await run());
};
