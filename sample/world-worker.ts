// One thread of the sample world's writers and painters.
import { parentPort, workerData } from 'node:worker_threads';
import { encodePng } from './formats/png.ts';
import { openGround } from './ground/open-ground.ts';
import { PICTURE_PX, paintTile } from './pictures/paint.ts';
import { paintWebcam } from './pictures/webcam.ts';
import type { Ground, Relief } from './stage.ts';
import { STAGES } from './stages.ts';
import { encodeTile } from './terrain/pyramid.ts';
import type { Job } from './threads.ts';

let ground: Ground | undefined;

function answer(job: Job): unknown {
  if (job.kind === 'bake') throw new Error('mountains have a thread of their own');
  ground ??= openGround(workerData as Relief);
  if (job.kind === 'stage') return STAGES[job.index].run(job.task, job.world, ground);
  if (job.kind === 'ground') return encodeTile(ground, job.tile);
  if (job.kind === 'webcam') {
    const { picture } = job;
    return encodePng(paintWebcam(ground, picture), picture.width, picture.height, 3);
  }
  return encodePng(paintTile(ground, ...job.tile, job.look), PICTURE_PX, PICTURE_PX, 4);
}

parentPort?.on('message', async (job: Job) => parentPort?.postMessage(await answer(job)));
