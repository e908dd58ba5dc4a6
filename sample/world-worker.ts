// One thread of the sample world's writers.
import { parentPort } from 'node:worker_threads';
import { RANGES } from './ground/lines.ts';
import { bakeGround, openGround } from './ground/open-ground.ts';
import type { Ground } from './stage.ts';
import { STAGES } from './stages.ts';
import type { Job } from './threads.ts';

let ground: Ground | undefined;

function answer({ kind, index, task, world }: Job): unknown {
  if (kind === 'bake') return bakeGround(world.groundFolder, RANGES[index]);
  ground ??= openGround(world.groundFolder);
  return STAGES[index].run(task, world, ground);
}

parentPort?.on('message', (job: Job) => parentPort?.postMessage(answer(job)));
