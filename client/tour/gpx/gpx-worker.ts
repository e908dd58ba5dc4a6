// Reads a track from a file's text.
import { answerGpx } from './gpx-answer.ts';

declare const self: DedicatedWorkerGlobalScope;

self.onmessage = ({ data }: MessageEvent<string>) => self.postMessage(answerGpx(data));
