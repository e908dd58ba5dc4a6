// Runs a stage's tasks on all cores. The threads start from the bundle beside this one.
import { availableParallelism } from 'node:os';
import { Worker } from 'node:worker_threads';
import type { World } from './stage.ts';

/** A named piece of work; the worker's file says what the names mean. */
export interface Job {
  kind: 'bake' | 'stage';
  /** Place of the range or the stage in its list. */
  index: number;
  task?: unknown;
  world: World;
}

export interface Threads {
  /** Answers in the order of the jobs. */
  run(jobs: readonly Job[], done: () => void): Promise<unknown[]>;
  close(): Promise<void>;
}

export function startThreads(script: URL, count = availableParallelism()): Threads {
  const workers = Array.from({ length: count }, () => new Worker(script));
  return {
    async run(jobs, done) {
      const answers: unknown[] = new Array(jobs.length);
      let next = 0;
      async function serve(worker: Worker): Promise<void> {
        while (next < jobs.length) {
          const index = next++;
          answers[index] = await ask(worker, jobs[index]);
          done();
        }
      }
      await Promise.all(workers.map(serve));
      return answers;
    },
    async close() {
      await Promise.all(workers.map((worker) => worker.terminate()));
    },
  };
}

function ask(worker: Worker, job: Job): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const onExit = (code: number) => fail(new Error(`a thread ended with code ${code}`));
    const stopListening = () => {
      worker.off('message', succeed).off('error', fail).off('exit', onExit);
    };
    const succeed = (answer: unknown) => {
      stopListening();
      resolve(answer);
    };
    const fail = (error: Error) => {
      stopListening();
      reject(error);
    };
    worker.on('message', succeed).on('error', fail).on('exit', onExit);
    worker.postMessage(job);
  });
}
