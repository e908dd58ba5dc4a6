// Writes what is missing of the sample world, and what its new day asks for.
import { join } from 'node:path';
import { unbakedStrips } from './ground/areas.ts';
import { readRelief } from './ground/open-ground.ts';
import { share } from './made-up/share.ts';
import type { Size } from './made-up/size.ts';
import { bakerBeside, groundIn, openWorld } from './open-world.ts';
import type { World } from './stage.ts';
import { STAGES } from './stages.ts';
import { type Job, startThreads, type Threads } from './threads.ts';

export type Report = (stage: string, done: number, total: number) => void;

/** What it has of the usual one: these rasters are the same, and take long to draw. */
const SHARED = [
  'data/merc',
  'data/overview',
  'terrain/globe',
  'terrain/overview',
  'terrain/winter_flights',
];

/**
 * `script` is the built thread, beside the one that bakes the mountains. A world of another size than the usual one
 * is written after that.
 */
export async function writeWorld(
  root: string,
  script: URL,
  nowMs: number,
  report: Report,
  size?: Size,
): Promise<void> {
  const folder = groundIn(root);
  const strips = unbakedStrips(folder).map((strip): Job => ({ kind: 'bake', strip, folder }));
  const startBakers = () => startThreads(bakerBeside(script));
  await runAll(startBakers, [{ name: 'mountains', plan: () => strips }], report);
  const start = () => startThreads(script, readRelief(folder));
  const world = openWorld(root, nowMs);
  await writeStages(world, start, report);
  if (!size) return;
  const larger = openWorld(root, nowMs, size);
  for (const path of SHARED) share(join(world.folder, path), join(larger.folder, path));
  await writeStages(larger, start, report);
}

async function writeStages(world: World, start: () => Threads, report: Report): Promise<void> {
  const stages = STAGES.map(({ name, plan, finish }, index) => ({
    name,
    plan: () => plan(world).map((task): Job => ({ kind: 'stage', index, task, world })),
    finish: (results: unknown[]) => finish?.(results, world),
  }));
  await runAll(start, stages, report);
}

interface Work {
  name: string;
  plan(): Job[];
  finish?(results: unknown[]): void;
}

/** One after the other, each on all cores. Without any job no thread starts. */
async function runAll(start: () => Threads, works: readonly Work[], report: Report): Promise<void> {
  let threads: Threads | undefined;
  try {
    for (const { name, plan, finish } of works) {
      const jobs = plan();
      let done = 0;
      if (jobs.length) report(name, done, jobs.length);
      const results = await Promise.all(
        jobs.map(async (job) => {
          threads ??= start();
          const result = await threads.ask(job);
          report(name, ++done, jobs.length);
          return result;
        }),
      );
      finish?.(results);
    }
  } finally {
    await threads?.close();
  }
}
