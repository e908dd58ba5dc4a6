// Spreads work over all cores. The threads start from the bundle beside this one.
import { availableParallelism } from 'node:os';
import { Worker } from 'node:worker_threads';
import type { Tile } from '../client/geo/mercator.ts';
import type { Strip } from './ground/areas.ts';
import type { Look } from './pictures/paint.ts';
import type { WebcamPicture } from './pictures/webcam.ts';
import type { Relief, World } from './stage.ts';

/**
 * Jobs travel by `postMessage`, which clones them, so they may hold plain data but no functions.
 */
export type Job =
  | { kind: 'bake'; strip: Strip; folder: string }
  /** `index` is the stage's place in the list. */
  | { kind: 'stage'; index: number; task: unknown; world: World }
  | { kind: 'ground'; tile: Tile; world: World }
  | { kind: 'picture'; tile: Tile; look: Look; world: World }
  | { kind: 'webcam'; picture: WebcamPicture; world: World };

export interface Threads {
  /** First come, first served. */
  ask(job: Job): Promise<unknown>;
  close(): Promise<void>;
}

interface Asked {
  job: Job;
  resolve(answer: unknown): void;
  reject(error: Error): void;
}

/**
 * Starts `count` workers at once and gives each one job at a time. A worker waits in `idle` or
 * stands in `busy` with the job it has, and jobs beyond that queue in `waiting`.
 */
export function startThreads(
  script: URL,
  relief: Relief = [],
  count = availableParallelism(),
): Threads {
  const waiting: Asked[] = [];
  const idle: Worker[] = [];
  const busy = new Map<Worker, Asked>();

  // Called whenever a job or a worker becomes available, and hands out work until one of the two
  // runs out.
  function next(): void {
    while (idle.length && waiting.length) {
      const worker = idle.pop() as Worker;
      const asked = waiting.shift() as Asked;
      busy.set(worker, asked);
      worker.postMessage(asked.job);
    }
  }
  function start(): Worker {
    const worker = new Worker(script, { workerData: relief });
    // A message carries no job number: it answers whatever the worker is busy with, so the script
    // has to send exactly one for each job.
    worker.on('message', (answer) => {
      busy.get(worker)?.resolve(answer);
      busy.delete(worker);
      idle.push(worker);
      next();
    });
    // A thread that fails is not used again; its job tells why.
    worker.on('error', (error) => {
      busy.get(worker)?.reject(error instanceof Error ? error : new Error(String(error)));
      busy.delete(worker);
      // The replacement takes the same place in the list, so `close` finds it, and `start` has
      // already made it idle for the next job.
      workers.splice(workers.indexOf(worker), 1, start());
      next();
    });
    idle.push(worker);
    return worker;
  }
  const workers: Worker[] = [];
  for (let i = 0; i < count; i++) workers.push(start());

  return {
    ask: (job) =>
      new Promise((resolve, reject) => {
        waiting.push({ job, resolve, reject });
        next();
      }),
    async close() {
      // Promises of jobs that still run or wait are not settled by this, so callers should have
      // their answers before they close.
      await Promise.all(workers.map((worker) => worker.terminate()));
    },
  };
}
