// Where phones have a signal. Tiles that are of one value throughout have no file.
import { type CoverageIndexFile, unruns } from '../../../core/mobile-coverage/tiles.ts';
import { cellsNear } from '../area/pieces.ts';
import { type PlanDraft, RING } from './plan-draft.ts';

export async function planMobileCoverage({
  roots,
  area,
  readIndex,
  add,
}: PlanDraft): Promise<void> {
  const root = roots.coverage;
  if (!root) return;
  const index = (await readIndex(
    `${root}index.json`,
    'coverage index',
  )) as CoverageIndexFile | null;
  if (!index?.dir) return;
  add(`${root}index.json`, 'index');
  const published = unruns(index.tiles);
  for (const cell of cellsNear(area, RING.coverage)) {
    if (published.has(cell)) add(`${root}${index.dir}/${cell}.bin`, 'avalanche');
  }
}
