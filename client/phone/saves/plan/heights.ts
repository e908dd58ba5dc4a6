// Heights of the map's pyramid, as far as the release has them.
import { isRecord } from '../../../core/foreign-json.ts';
import { childrenOf, key, MAX_Z, parentOf } from '../../../geo/mercator.ts';
import { type CoverageFile, MercCoverage } from '../../../merc/release/merc-coverage.ts';
import { tilesNear } from '../area/pieces.ts';
import type { PlanDraft } from './plan-draft.ts';

/** Metres beyond the radius: the finer, the less far. */
function reachM(z: number): number {
  if (z <= 10) return 14_000;
  if (z <= 13) return 3000;
  return z === 14 ? 1000 : 0;
}

export async function planHeights({ roots, area, readIndex, add }: PlanDraft): Promise<void> {
  const root = roots.merc;
  if (!root) return;
  const manifest = await readIndex(`${root}/manifest.json`, 'terrain pyramid manifest');
  if (!manifest?.version) return;
  const folder = `${root}/${manifest.version}`;
  const file = await readIndex(`${folder}/coverage.json`, 'terrain pyramid coverage');
  if (!isRecord(file?.coverage)) return;
  add(`${root}/manifest.json`, 'index');
  add(`${folder}/coverage.json`, 'index');
  const coverage = new MercCoverage(file as unknown as CoverageFile);
  const tiles = manifest.standinTiles === true ? root : folder;
  for (const tile of tilesNear(area, 0, MAX_Z, reachM)) {
    // The map refines a tile only when it has all four of its parts.
    const parent = parentOf(...tile);
    for (const part of parent ? childrenOf(...parent) : [tile]) {
      if (coverage.hasHeights(...part)) add(`${tiles}/${key(...part)}.nq.gz`, 'terrain');
    }
  }
}
