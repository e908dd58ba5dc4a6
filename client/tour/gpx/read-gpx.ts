// Reads a track in a worker of its own, since a long recording takes seconds. Where none can run, the page reads
// it itself.
import type { ParsedGpx } from '../../route/document/parse-gpx.ts';
import { answerGpx, type GpxAnswer } from './gpx-answer.ts';

export interface GpxWorker {
  postMessage(text: string): void;
  terminate(): void;
  onmessage: ((event: MessageEvent<GpxAnswer>) => void) | null;
  onerror: ((event: ErrorEvent) => void) | null;
}

const spawnWorker = (): GpxWorker =>
  new Worker(new URL('./gpx-worker.ts', import.meta.url), { type: 'module' });

/** Throws with a message for the person. */
export async function readGpx(text: string, spawn = spawnWorker): Promise<ParsedGpx> {
  const answer = await askWorker(text, spawn).catch((error: unknown) => {
    console.warn('the worker for tracks', error);
    return answerGpx(text);
  });
  if ('refusal' in answer) throw new Error(answer.refusal);
  return answer.parsed;
}

/** Rejects when the worker cannot start or breaks. */
async function askWorker(text: string, spawn: () => GpxWorker): Promise<GpxAnswer> {
  const worker = spawn();
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }) => resolve(data);
      worker.onerror = (event) => {
        // The browser would tell it as the page's own fault.
        event.preventDefault();
        reject(new Error(event.message));
      };
      worker.postMessage(text);
    });
  } finally {
    worker.terminate();
  }
}
