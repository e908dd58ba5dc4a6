// Writes what is missing of the sample world, and what its new day asks for.
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { viennaDay } from '../client/core/days/vienna-clock.ts';
import { sha256 } from './files.ts';
import { unbakedStrips } from './ground/open-ground.ts';
import type { World } from './stage.ts';
import { STAGES } from './stages.ts';
import { type Job, startThreads, type Threads } from './threads.ts';

export type Report = (stage: string, done: number, total: number) => void;

/** `script` is the built thread; another build of it means another world. */
export async function writeWorld(
  root: string,
  script: URL,
  nowMs: number,
  report: Report = () => {},
): Promise<World> {
  const folder = join(root, 'world');
  const groundFolder = join(root, 'ground');
  const edition = sha256(readFileSync(script)).slice(0, 16);
  const stamp = join(root, 'edition');
  if (readText(stamp) !== edition) {
    for (const old of [folder, groundFolder, join(root, 'pictures')]) {
      rmSync(old, { recursive: true, force: true });
    }
    mkdirSync(root, { recursive: true });
    writeFileSync(stamp, edition);
  }
  const world: World = { folder, groundFolder, today: viennaDay(nowMs), nowMs };

  let threads: Threads | undefined;
  async function run(name: string, jobs: Job[]): Promise<unknown[]> {
    if (!jobs.length) return [];
    threads ??= startThreads(script);
    const { ask } = threads;
    let done = 0;
    report(name, done, jobs.length);
    return Promise.all(
      jobs.map(async (job) => {
        const answer = await ask(job);
        report(name, ++done, jobs.length);
        return answer;
      }),
    );
  }
  try {
    const strips = unbakedStrips(groundFolder);
    await run(
      'mountains',
      strips.map((strip): Job => ({ kind: 'bake', strip, world })),
    );
    for (const [index, stage] of STAGES.entries()) {
      const jobs = stage.plan(world).map((task): Job => ({ kind: 'stage', index, task, world }));
      const results = await run(stage.name, jobs);
      stage.finish?.(results, world);
    }
  } finally {
    await threads?.close();
  }
  return world;
}

function readText(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
