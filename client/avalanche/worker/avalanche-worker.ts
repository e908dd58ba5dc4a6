// The avalanche worker.
import { createAvyJobs } from './jobs.ts';
import type { ToAvyWorker } from './protocol.ts';

declare const self: DedicatedWorkerGlobalScope;

const receive = createAvyJobs({
  post: (message, transfer = []) => self.postMessage(message, transfer),
});

// The promise is left to run, so a `cancel` message can be heard while earlier jobs still wait.
self.onmessage = ({ data }: MessageEvent<ToAvyWorker>) => receive(data);
