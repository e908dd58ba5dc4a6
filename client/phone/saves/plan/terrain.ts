// Heights and land cover of the 0.1 degree cells, and the finer heights that routes are searched on.
import { isRecord, listOf } from '../../../core/foreign-json.ts';
import type { GeoBox } from '../../../geo/rectangles.ts';
import { quartersOf, sixteenthsOf } from '../../../ground/cells/terrain-release.ts';
import { blocksOf, cellsNear, quartersNear } from '../area/pieces.ts';
import { bytesOf, entryOf, type JsonRecord, lists, type PlanDraft, RING } from './plan-draft.ts';

/** Blocks of so many cells a side stand in for cells from afar. */
const BLOCKS = { up1: 2, up2: 4, up3: 8 } as const;

export async function planTerrain(draft: PlanDraft): Promise<void> {
  const { roots, readIndex, add } = draft;
  const root = roots.terrain;
  if (!root) return;
  const [index, tree, d10, cover] = await Promise.all([
    readIndex(`${root}/index.json`, 'terrain index'),
    readIndex(`${root}/tree/index.json`, 'tree index'),
    readIndex(`${root}/tree/index_d10.json`, 'd10 index'),
    readIndex(`${root}/landcover/index.json`, 'land cover index'),
  ]);
  add(`${root}/index.json`, 'index');
  if (tree) add(`${root}/tree/index.json`, 'index');
  if (d10) add(`${root}/tree/index_d10.json`, 'index');
  if (cover) add(`${root}/landcover/index.json`, 'index');

  const quarters = quartersNear(draft.area, draft.nearCells);
  if (index) planGrids(draft, root, index, quarters);
  planTree(draft, `${root}/tree`, levelsOf(tree), levelsOf(d10), quarters);
  const covered = new Set(listOf(cover?.cells));
  for (const cell of draft.ringCells) {
    if (covered.has(cell)) {
      add(`${root}/landcover/${cell}.${cover?.format ?? 'png'}`, 'terrain');
    }
  }
}

function planGrids(
  { area, ringCells, nearCells, add }: PlanDraft,
  root: string,
  index: JsonRecord,
  quarters: readonly string[],
): void {
  const addListed = (tier: string, keys: readonly string[]) => {
    for (const key of keys) {
      const file = entryOf(index[tier], key);
      // Files that were baked anew have another address.
      const version = file?.v ? `?v=${file.v}` : '';
      if (file) add(`${root}/${tier}/${key}.nq.gz${version}`, 'terrain', bytesOf(file));
    }
  };
  addListed('coarse', ringCells);
  addListed('far', ringCells);
  const blocks = isRecord(index.farfill) ? Object.keys(index.farfill) : [];
  const isNear = (block: string) => {
    const box = entryOf(index.farfill, block)?.bbox;
    return Array.isArray(box) && area.near(...(box as unknown as GeoBox), RING.coarse);
  };
  addListed('farfill', blocks.filter(isNear));
  addListed('fine', nearCells);
  addListed('detail', quarters);
}

type KeysOf = (level: string) => unknown;

function levelsOf(index: JsonRecord | null): KeysOf {
  return (level) => entryOf(index?.levels, level)?.keys;
}

function planTree(
  { area, ringCells, nearCells, add }: PlanDraft,
  root: string,
  tree: KeysOf,
  d10: KeysOf,
  quarters: readonly string[],
): void {
  const addListed = (level: string, names: readonly string[], keys = tree(level)) => {
    for (const name of names) {
      if (!lists(keys, name)) continue;
      add(`${root}/${level}/${name}.nq.gz`, 'terrain', bytesOf(entryOf(keys, name), 'b'));
    }
  };
  const withWater = (level: string, cells: readonly string[]) =>
    cells.filter((cell) => entryOf(tree(level), cell)?.wf);
  addListed('coarse_w', withWater('coarse_w', ringCells));
  addListed('fine_w', withWater('fine_w', nearCells));
  for (const [level, side] of Object.entries(BLOCKS)) addListed(level, blocksOf(ringCells, side));
  addListed('d10', quarters, d10('d10'));
  // These can be read only with all parts of a cell, or of a quarter.
  addListed('q60', cellsNear(area, RING.q60).flatMap(quartersOf));
  addListed('d15', quarters.flatMap(sixteenthsOf));
}
