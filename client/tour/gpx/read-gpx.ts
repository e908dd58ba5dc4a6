// Reads a track in a worker of its own, since a long recording takes seconds. Where none can run, the page reads
// it itself.
import { answerGpx, type GpxAnswer, type TextFile } from './gpx-answer.ts';
import type { GpxOutline } from './gpx-outline.ts';

export interface GpxWorker {
  postMessage(file: TextFile): void;
  terminate(): void;
  onmessage: ((event: MessageEvent<GpxAnswer>) => void) | null;
  onerror: ((event: ErrorEvent) => void) | null;
}

const spawnWorker = (): GpxWorker =>
  new Worker(new URL('./gpx-worker.ts', import.meta.url), { type: 'module' });

/** Throws with a message for the person. */
export async function readGpx(file: TextFile, spawn = spawnWorker): Promise<GpxOutline> {
  const answer = await askWorker(file, spawn).catch((error: unknown) => {
    console.warn('the worker for tracks', error);
    return answerGpx(file);
  });
  if ('refusal' in answer) throw new Error(answer.refusal);
  return answer.outline;
}

/** Rejects when the worker cannot start or breaks. */
async function askWorker(file: TextFile, spawn: () => GpxWorker): Promise<GpxAnswer> {
  const worker = spawn();
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }) => resolve(data);
      worker.onerror = (event) => {
        // The browser would tell it as the page's own fault.
        event.preventDefault();
        reject(new Error(event.message));
      };
      worker.postMessage(file);
    });
  } finally {
    worker.terminate();
  }
}
