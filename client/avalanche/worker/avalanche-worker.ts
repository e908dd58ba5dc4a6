// The avalanche worker. The shim comes first, so that in the phone app it hears the worker's first
// message, and answers its requests from saved copies.
import '../../core/raster/offline-worker.ts';
import { createAvyJobs } from './jobs.ts';
import type { ToAvyWorker } from './protocol.ts';

declare const self: DedicatedWorkerGlobalScope;

const receive = createAvyJobs({
  post: (message, transfer = []) => self.postMessage(message, transfer),
});

self.onmessage = ({ data }: MessageEvent<ToAvyWorker>) => receive(data);
