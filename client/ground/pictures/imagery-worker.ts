// The worker that compresses pictures. In the phone app its first message is meant for somebody else: it
// is answered as a list without tiles, which nobody waits for.
import { encodePicture, encodeTileList, textOf } from './imagery-jobs.ts';
import type { ImageryAnswer, PictureRequest, TileListRequest } from './imagery-protocol.ts';

declare const self: DedicatedWorkerGlobalScope;

self.onmessage = async ({ data }: MessageEvent<PictureRequest | TileListRequest>) => {
  const startMs = performance.now();
  let answer: ImageryAnswer;
  try {
    answer = await ('bmp' in data ? encodePicture(data) : encodeTileList(data));
  } catch (error) {
    const ms = { total: performance.now() - startMs };
    answer = { id: data.id, ok: false, error: textOf(error), ms };
  }
  self.postMessage(answer, buffersOf(answer));
};

function buffersOf(answer: ImageryAnswer): ArrayBuffer[] {
  if ('buffer' in answer) return [answer.buffer];
  return 'levels' in answer ? answer.levels.map(({ data }) => data.buffer) : [];
}
