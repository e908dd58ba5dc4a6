// Where a sample world lies, and who made it.
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { viennaDay } from '../client/core/days/vienna-clock.ts';
import { sha256 } from './files.ts';
import { type Size, USUAL_SIZE } from './made-up/size.ts';
import type { World } from './stage.ts';

/** Where a larger world lies, beside the usual one. */
const LARGER = 'larger-world';
/** Of the baked mountains. */
export const groundIn = (root: string) => join(root, 'ground');
export const bakerBeside = (script: URL) => new URL('./bake-worker.js', script);

/** The world as it lies in a folder, of another size than the usual one if that is given. */
export function openWorld(root: string, nowMs: number, size?: Size): World {
  const world: World = {
    folder: join(root, 'world'),
    today: viennaDay(nowMs),
    nowMs,
    size: USUAL_SIZE,
  };
  return size ? { ...world, folder: join(root, LARGER), size, usual: world.folder } : world;
}

/**
 * Another build of the scripts makes other files: what an older one wrote goes. For who starts:
 * a site that has been running for hours must not lose its world to a build elsewhere.
 */
export function dropOlderWorld(root: string, script: URL): void {
  const baker = bakerBeside(script);
  keepOnlyIfMadeBy([baker], root, 'ground');
  keepOnlyIfMadeBy([baker, script], root, 'world', 'pictures', LARGER);
}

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
