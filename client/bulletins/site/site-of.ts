// Puts what a caller knows of a place into the one form in which statements are asked about it.
import { periodKey } from '../issue/period.ts';
import type { EvaluatorSite, LooseSite } from '../statement.ts';
import { sunFromAspect } from './sun-side.ts';

export function siteOf(at: LooseSite): EvaluatorSite {
  const { region = null, mask = null, landcover = null, treeline, terrain = null, day = null } = at;
  return {
    region,
    z: at.z ?? Number.NaN,
    msa: at.msa ?? Number.NaN,
    isCoarse: at.isCoarse ?? false,
    mask,
    isAround: at.isAround ?? false,
    sun: at.sun === undefined ? sunFromAspect(mask, at.period).value : at.sun,
    landcover,
    treeline,
    terrain,
    period: periodKey(at.period),
    day,
  };
}
