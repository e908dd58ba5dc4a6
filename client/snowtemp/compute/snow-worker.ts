// Computes slices of a line's snow, one after the other.
import { runJob } from './job.ts';
import { practiceJobs } from './practice.ts';
import type { PisteWorkerReply, PisteWorkerRequest } from './protocol.ts';

/**
 * The cast picks the worker's form of `postMessage`, whose second argument lists the buffers to
 * move.
 */
const post = (reply: PisteWorkerReply, transfer: Transferable[] = []) =>
  (self as unknown as Worker).postMessage(reply, transfer);

self.onmessage = ({ data: { id, job, i0, i1 } }: MessageEvent<PisteWorkerRequest>) => {
  const startMs = performance.now();
  try {
    const res = runJob(job, i0, i1);
    // The three buffers move to the page instead of being copied, so `res` can't be read here
    // after the post.
    const buffers = [res.p10, res.p50, res.p90].map(({ buffer }) => buffer as ArrayBuffer);
    post({ id, res, ms: performance.now() - startMs }, buffers);
  } catch (error) {
    post({ id, error: error instanceof Error ? error.message : String(error) });
  }
};

// Requests that arrive during this loop wait in the queue. Its results are dropped.
for (const job of practiceJobs()) runJob(job, 0, 1);
