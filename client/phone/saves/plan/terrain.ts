// Heights and land cover of the 0.1 degree cells, and the finer heights that routes are searched on.
import { isRecord, listOf } from '../../../core/foreign-json.ts';
import type { GeoBox } from '../../../geo/rectangles.ts';
import { quartersOf, sixteenthsOf } from '../../../ground/cells/terrain-release.ts';
import type { TileList } from '../../../ground/cells/tile-list.ts';
import { blocksOf, cellsNear, quartersNear } from '../area/pieces.ts';
import { bytesOf, entryOf, type JsonRecord, lists, type PlanDraft, RING } from './plan-draft.ts';

/** Blocks of so many cells a side stand in for cells from afar. */
const BLOCKS = { up1: 2, up2: 4, up3: 8 } as const;

export async function planTerrain(draft: PlanDraft): Promise<void> {
  const { roots, readIndex, readTiles, add } = draft;
  const root = roots.terrain;
  if (!root) return;
  const [index, tree, d10, cover] = await Promise.all([
    readIndex(`${root}/index.json`, 'terrain index'),
    readTiles(`${root}/tree/index.json`, 'tree index'),
    readTiles(`${root}/tree/index_d10.json`, 'd10 index'),
    readIndex(`${root}/landcover/index.json`, 'land cover index'),
  ]);
  add(`${root}/index.json`, 'index');
  if (tree) add(`${root}/tree/index.json`, 'index');
  if (d10) add(`${root}/tree/index_d10.json`, 'index');
  if (cover) add(`${root}/landcover/index.json`, 'index');

  const quarters = quartersNear(draft.area, draft.nearCells);
  if (index) planGrids(draft, root, index, quarters);
  planTree(draft, `${root}/tree`, { tree, d10 }, quarters);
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

function planTree(
  { area, ringCells, nearCells, add }: PlanDraft,
  root: string,
  { tree, d10 }: Readonly<Record<'tree' | 'd10', TileList | null>>,
  quarters: readonly string[],
): void {
  const blocks = Object.entries(BLOCKS).map(
    ([level, side]) => [level, blocksOf(ringCells, side)] as const,
  );
  const cells = [...new Set([ringCells, ...blocks.map(([, keys]) => keys)].flat())];
  const levels: JsonRecord = { ...tree?.levelsIn(cells), d10: d10?.levelsIn(cells).d10 };
  const addListed = (level: string, keys: readonly string[]) => {
    for (const key of keys) {
      if (!lists(levels[level], key)) continue;
      add(`${root}/${level}/${key}.nq.gz`, 'terrain', bytesOf(entryOf(levels[level], key), 'b'));
    }
  };
  const withWater = (level: string, keys: readonly string[]) =>
    keys.filter((key) => entryOf(levels[level], key)?.wf);
  addListed('coarse_w', withWater('coarse_w', ringCells));
  addListed('fine_w', withWater('fine_w', nearCells));
  for (const [level, keys] of blocks) addListed(level, keys);
  addListed('d10', quarters);
  // These can be read only with all parts of a cell, or of a quarter.
  addListed('q60', cellsNear(area, RING.q60).flatMap(quartersOf));
  addListed('d15', quarters.flatMap(sixteenthsOf));
}
