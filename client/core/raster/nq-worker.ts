// The decode worker.
import { TZ } from '../days/vienna-clock.ts';
import { createNqJobs } from './nq-jobs.ts';
import type { ToNqWorker } from './nq-protocol.ts';

declare const self: DedicatedWorkerGlobalScope;

// The first formatters of a browser's process read its tables of languages and time zones. Here that
// happens while there is nothing to decode yet; the page's own thread would pay for it as it starts.
new Intl.DateTimeFormat(undefined, { timeZone: TZ, weekday: 'short' }).format();
new Intl.NumberFormat().format(0.5);

const receive = createNqJobs((answers, transfer) => self.postMessage(answers, transfer));

self.onmessage = ({ data }: MessageEvent<ToNqWorker>) => receive(data);
