// Reads a track from a file.
import { answerGpx } from './gpx-answer.ts';

declare const self: DedicatedWorkerGlobalScope;

self.onmessage = async ({ data }: MessageEvent<File>) => self.postMessage(await answerGpx(data));
