// Writes what is missing of the sample world, and what its new day asks for.
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { viennaDay } from '../client/core/days/vienna-clock.ts';
import { sha256 } from './files.ts';
import { unbakedStrips } from './ground/areas.ts';
import { readRelief } from './ground/open-ground.ts';
import { share } from './made-up/share.ts';
import { type Size, USUAL_SIZE } from './made-up/size.ts';
import type { World } from './stage.ts';
import { STAGES } from './stages.ts';
import { type Job, startThreads } from './threads.ts';

export type Report = (stage: string, done: number, total: number) => void;

/**
 * Another build of the scripts makes other files: what an older one wrote goes. For who starts:
 * a site that has been running for hours must not lose its world to a build elsewhere.
 */
export function dropOlderWorld(root: string, script: URL): void {
  const baker = bakerBeside(script);
  keepOnlyIfMadeBy([baker], root, 'ground');
  keepOnlyIfMadeBy([baker, script], root, 'world', 'pictures', LARGER);
}

/** Where a larger world lies, beside the usual one. */
const LARGER = 'larger-world';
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
  report: Report = () => {},
  size?: Size,
): Promise<World> {
  const baker = bakerBeside(script);
  const ground = join(root, 'ground');
  const strips = unbakedStrips(ground).map(
    (strip): Job => ({ kind: 'bake', strip, folder: ground }),
  );
  await runAll(baker, [{ name: 'mountains', plan: () => strips }], report);
  const world: World = {
    folder: join(root, 'world'),
    relief: readRelief(ground),
    today: viennaDay(nowMs),
    nowMs,
    size: USUAL_SIZE,
  };
  await writeStages(world, script, report);
  if (!size) return world;
  const larger = { ...world, folder: join(root, LARGER), size, usual: world.folder };
  for (const path of SHARED) share(join(world.folder, path), join(larger.folder, path));
  await writeStages(larger, script, report);
  return larger;
}

async function writeStages(world: World, script: URL, report: Report): Promise<void> {
  const stages = STAGES.map(({ name, plan, finish }, index) => ({
    name,
    plan: () => plan(world).map((task): Job => ({ kind: 'stage', index, task, world })),
    finish: (results: unknown[]) => finish?.(results, world),
  }));
  await runAll(script, stages, report);
}

interface Work {
  name: string;
  plan(): Job[];
  finish?(results: unknown[]): void;
}

/** One after the other, each on all cores. Without any job no thread starts. */
async function runAll(script: URL, works: readonly Work[], report: Report): Promise<void> {
  let threads: ReturnType<typeof startThreads> | undefined;
  try {
    for (const { name, plan, finish } of works) {
      const jobs = plan();
      let done = 0;
      if (jobs.length) report(name, done, jobs.length);
      const results = await Promise.all(
        jobs.map(async (job) => {
          threads ??= startThreads(script);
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

const bakerBeside = (script: URL) => new URL('./bake-worker.js', script);

function keepOnlyIfMadeBy(scripts: readonly URL[], root: string, ...folders: string[]): void {
  const edition = sha256(...scripts.map((script) => readFileSync(script))).slice(0, 16);
  const stamp = join(root, `${folders[0]}.edition`);
  if (readText(stamp) === edition) return;
  for (const folder of folders) rmSync(join(root, folder), { recursive: true, force: true });
  mkdirSync(root, { recursive: true });
  writeFileSync(stamp, edition);
}

function readText(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
