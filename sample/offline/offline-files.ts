// Files that the map doesn't read itself: they are only kept on phones for their apps.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { cellEdges, cellId } from '../../client/geo/frame.ts';
import { exists, writeBytes, writeJson } from '../files.ts';
import type { Stage } from '../stage.ts';
import { heightFile, sampleGrid } from '../terrain/grids.ts';

interface LevelTask {
  readonly level: string;
  readonly key: string;
  /** Cells a side. */
  readonly cells: number;
}

interface LevelFile extends LevelTask {
  readonly b: number;
}

/** Blocks by their south-western cell, and cells whose lakes have a file of their own. */
const LEVELS: readonly LevelTask[] = [
  { level: 'up1', key: cellId(110, 468), cells: 2 },
  { level: 'up2', key: cellId(108, 468), cells: 4 },
  { level: 'up3', key: cellId(104, 464), cells: 8 },
  { level: 'coarse_w', key: cellId(110, 469), cells: 1 },
  { level: 'fine_w', key: cellId(110, 469), cells: 1 },
];
/**
 * The same for a block of any size, so the larger ones are sampled more coarsely.
 */
const SAMPLES = 91;
const INDEX = 'terrain/tree/index.json';
const fileOf = ({ level, key }: LevelTask) => `terrain/tree/${level}/${key}.nq.gz`;

export const offlineFiles: Stage<LevelTask, LevelFile> = {
  name: 'files for phones only',
  plan: (world) => LEVELS.filter((task) => !exists(world, fileOf(task))),
  run(task, world, ground) {
    const { w, s, e, n } = cellEdges(task.key);
    // The block grows east and north from its south-western cell: four cells from 10.8, 46.8 reach
    // 11.2, 47.2.
    const bounds = { w, s, e: w + task.cells * (e - w), n: s + task.cells * (n - s) };
    const file = heightFile(sampleGrid(ground, bounds, SAMPLES), SAMPLES);
    return { ...task, b: writeBytes(world, fileOf(task), file) };
  },
  finish(files, world) {
    writeJson(world, 'places/overlays/corrections.json', {});
    // With no new files the index stays untouched. Otherwise it must already be on disk, since it
    // is read and extended here.
    if (!files.length) return;
    const index = JSON.parse(readFileSync(join(world.folder, INDEX), 'utf8'));
    for (const { level, key, b } of files) {
      const hasWater = level.endsWith('_w');
      // This replaces the level's whole entry, which holds as long as `LEVELS` has one block for
      // each level. A second block of the same level would push out the first.
      index.levels[level] = { keys: { [key]: { b, ...(hasWater && { wf: 1 }) } } };
    }
    writeJson(world, INDEX, index);
  },
};
