// What the device knows about a point of the map, as the bulletins' statements are asked about it.
import { TREELINE } from '../danger/danger-scale.ts';
import type { EvaluatorSite, LooseSite, TreelineEstimate } from '../statement.ts';
import { landcoverInfo } from './land-cover.ts';
import { sunFromAspect } from './sun-side.ts';

export interface PointFacts
  extends Pick<
    LooseSite,
    'region' | 'z' | 'msa' | 'mask' | 'sun' | 'sunBasis' | 'terrain' | 'period' | 'day'
  > {
  /** Left out, the steep aspects tell the side; null is no side. */
  readonly sun?: LooseSite['sun'];
  /** A class; negative for none. */
  readonly landcover?: number | null;
  /** An estimate, or plain metres. */
  readonly treeline?: TreelineEstimate | number | null;
}

export const siteAtPoint = (facts: PointFacts, siteOf: (at: LooseSite) => EvaluatorSite) =>
  siteOf({
    ...facts,
    sun: facts.sun === undefined ? sunFromAspect(facts.mask, facts.period).value : facts.sun,
    sunBasis: facts.sunBasis ?? 'aspect',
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
    : { z: TREELINE, source: 'regional', band: 150, n: 0 };
}
