// The decode worker. In the phone app its address bears "vmoff=1", and a shim that answers requests
// from saved copies comes first.
import { createNqJobs } from './nq-jobs.ts';
import type { ToNqWorker } from './nq-protocol.ts';

declare const self: DedicatedWorkerGlobalScope;

const isOffline = new URLSearchParams(self.location.search).get('vmoff') === '1';
// A worker without its shim reports itself dead, so that its reads end and another takes over.
const ready = isOffline ? import('./offline-worker.ts').catch(reportError) : undefined;
const receive = createNqJobs((message, transfer = []) => self.postMessage(message, transfer));

self.onmessage = async ({ data }: MessageEvent<ToNqWorker>) => {
  await ready;
  await receive(data);
};
