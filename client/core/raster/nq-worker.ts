// The decode worker. The shim comes first, so that in the phone app it hears the worker's first
// message, and answers its requests from saved copies.
import './offline-worker.ts';
import { createNqJobs } from './nq-jobs.ts';
import type { ToNqWorker } from './nq-protocol.ts';

declare const self: DedicatedWorkerGlobalScope;

const receive = createNqJobs((message, transfer = []) => self.postMessage(message, transfer));

self.onmessage = ({ data }: MessageEvent<ToNqWorker>) => receive(data);
