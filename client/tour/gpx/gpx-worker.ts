// Reads a GPX file.
import { answerGpx, type GpxQuestion } from './gpx-answer.ts';

declare const self: DedicatedWorkerGlobalScope;

self.onmessage = async ({ data }: MessageEvent<GpxQuestion>) =>
  self.postMessage(await answerGpx(data));
