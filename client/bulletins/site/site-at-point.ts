// What the device knows about a point of the map, as the bulletins' statements are asked about it.
import { TREELINE, TREELINE_BAND_M } from '../danger/danger-scale.ts';
import type { LooseSite, TreelineEstimate } from '../statement.ts';
import { landcoverInfo } from './land-cover.ts';
import { siteOf } from './site-of.ts';

export interface PointFacts extends Omit<LooseSite, 'landcover' | 'treeline'> {
  /** A class; negative for none. */
  readonly landcover?: number | null;
  /** An estimate, or plain metres. */
  readonly treeline?: TreelineEstimate | number | null;
}

export const siteAtPoint = (facts: PointFacts) =>
  siteOf({
    ...facts,
    landcover: landcoverOf(facts.landcover),
    treeline: treelineFrom(facts.treeline),
  });

function landcoverOf(landcover: PointFacts['landcover']): LooseSite['landcover'] {
  const { code, name, forest } = landcoverInfo(landcover);
  return code < 0 ? null : { code, name, forest };
}

function treelineFrom(treeline: PointFacts['treeline']): TreelineEstimate {
  if (treeline && typeof treeline === 'object') return treeline;
  return typeof treeline === 'number' && Number.isFinite(treeline)
    ? { z: treeline, source: 'given', band: null }
    : { z: TREELINE, source: 'regional', band: TREELINE_BAND_M, n: 0 };
}
