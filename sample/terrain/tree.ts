// Finer heights for routes, in tiles that are put together where they are read.
import { D10_CELL, D15_CELL, FORECAST_CELLS, TOUR_CELLS } from '../cells.ts';
import { exists, writeBytes, writeJson } from '../files.ts';
import { looksOf, withMadeCells } from '../made-up/cells.ts';
import type { Stage } from '../stage.ts';
import { heightFile, quarterBounds, sampleGrid } from './grids.ts';

interface TreeTask {
  level: 'q60' | 'd15' | 'd10';
  key: string;
  bounds: Parameters<typeof sampleGrid>[1];
}

interface TreeFile extends Pick<TreeTask, 'level' | 'key'> {
  b: number;
}

/**
 * Samples along a side, edges included. A quarter has 90 intervals as `q60`, 4 * 90 = 360 over its
 * `d15` tiles and 540 as `d10`.
 */
const SAMPLES = { q60: 91, d15: 91, d10: 541 };
const INDEX = 'terrain/tree/index.json';

/** Sixteen tiles a quarter: their columns run from the west, their rows from the north. */
function sixteenths({ key, bounds: { w, s, e, n } }: Omit<TreeTask, 'level'>): TreeTask[] {
  const [wide, high] = [(e - w) / 4, (n - s) / 4];
  return Array.from({ length: 16 }, (_, i): TreeTask => {
    // Tile 6 is in column 2 and row 1, and its key ends in `_21`: the column comes first.
    const [column, row] = [i % 4, Math.floor(i / 4)];
    const [west, north] = [w + column * wide, n - row * high];
    const bounds = { w: west, s: north - high, e: west + wide, n: north };
    return { level: 'd15', key: `${key}_${column}${row}`, bounds };
  });
}

export const heightTree: Stage<TreeTask, TreeFile> = {
  name: 'heights for routes',
  plan(world) {
    if (exists(world, INDEX)) return [];
    const q60 = [...FORECAST_CELLS, ...TOUR_CELLS]
      .flatMap(quarterBounds)
      .map((quarter): TreeTask => {
        return { level: 'q60', ...quarter };
      });
    // A larger world has them in half of its cells.
    const detailed = looksOf(world.size).filter((_, i) => i % 2 === 0);
    // The fixed cell may be among the others too, and the set keeps its tiles from being baked
    // twice.
    const d15 = [...new Set([D15_CELL, ...detailed])].flatMap(quarterBounds);
    // The first two quarters are the northern half of the cell.
    const d10 = quarterBounds(D10_CELL).slice(0, 2);
    return [
      ...q60,
      ...d15.flatMap(sixteenths),
      ...d10.map((quarter): TreeTask => ({ level: 'd10', ...quarter })),
    ];
  },
  run({ level, key, bounds }, world, ground) {
    const file = heightFile(sampleGrid(ground, bounds, SAMPLES[level]), SAMPLES[level]);
    return { level, key, b: writeBytes(world, `terrain/tree/${level}/${key}.nq.gz`, file) };
  },
  finish(files, world) {
    if (!files.length) return;
    const of = (level: TreeTask['level']) => files.filter((file) => file.level === level);
    const table = (some: readonly TreeFile[]) =>
      Object.fromEntries(some.map(({ key, b }) => [key, { b }]));
    // Made-up cells are added to these two levels only; `d10` lists what was baked and one key
    // more.
    const keys = (level: TreeTask['level']) => table(withMadeCells(of(level), world.size));
    // Listed, yet not there: the next coarser heights have to answer.
    const [missing] = quarterBounds(D10_CELL).slice(2);
    const d10 = { ...table(of('d10')), [missing!.key]: { b: 1 } };
    writeJson(world, 'terrain/tree/index_d10.json', { levels: { d10: { keys: d10 } } });
    // Written after the other index, because this is the one `plan` looks for: once it exists,
    // nothing is baked again.
    writeJson(world, INDEX, { levels: { q60: { keys: keys('q60') }, d15: { keys: keys('d15') } } });
  },
};
