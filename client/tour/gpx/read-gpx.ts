// Reads a GPX file in a worker of its own, since a long recording takes seconds. Where none can run, the page reads
// it itself.
import {
  answerGpx,
  type GpxAnswer,
  type GpxQuestion,
  type GpxRead,
  type GpxReading,
} from './gpx-answer.ts';

export interface GpxWorker {
  postMessage(question: GpxQuestion): void;
  terminate(): void;
  onmessage: ((event: MessageEvent<GpxAnswer>) => void) | null;
  onerror: ((event: ErrorEvent) => void) | null;
}

const spawnWorker = (): GpxWorker =>
  new Worker(new URL('./gpx-worker.ts', import.meta.url), { type: 'module' });

/** Throws with a message for the person. */
export async function readGpx<Reading extends GpxReading>(
  question: GpxQuestion<Reading>,
  spawn = spawnWorker,
): Promise<GpxRead<Reading>> {
  const answer = await askWorker(question, spawn).catch((error: unknown) => {
    console.warn('the worker for tracks', error);
    return answerGpx(question);
  });
  if ('refusal' in answer) throw new Error(answer.refusal);
  return answer.read as GpxRead<Reading>;
}

/** Rejects when the worker cannot start or breaks. */
async function askWorker(question: GpxQuestion, spawn: () => GpxWorker): Promise<GpxAnswer> {
  const worker = spawn();
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }) => resolve(data);
      worker.onerror = (event) => {
        // The browser would tell it as the page's own fault.
        event.preventDefault();
        reject(new Error(event.message));
      };
      worker.postMessage(question);
    });
  } finally {
    worker.terminate();
  }
}
