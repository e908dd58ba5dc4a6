// One thread of those that bake the mountains. It is apart from the others, so that only a change of
// the mountains asks for new ones.
import { parentPort } from 'node:worker_threads';
import { writeStrip } from './ground/bake.ts';
import type { Job } from './threads.ts';

parentPort?.on('message', (job: Job) => {
  if (job.kind === 'bake') writeStrip(job.folder, job.strip);
  parentPort?.postMessage(null);
});
