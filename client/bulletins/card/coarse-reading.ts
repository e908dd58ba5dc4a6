// What the bulletin says at a place whose slopes have not been computed: what can be told from its
// region, height and aspect, and nothing of steepness or cliffs.
import { type Octant, octantOf } from '../aspects.ts';
import { type ConditionsSummary, summaryOf } from '../conditions/summary.ts';
import { regionVector } from '../conditions/vector.ts';
import type { ConditionsDocument } from '../conditions-document.ts';
import { TREELINE } from '../danger/danger-scale.ts';
import { levelAt } from '../danger/point-danger.ts';
import type { RegionRecord } from '../danger/region-index.ts';
import type {
  AdviceFile,
  AvalancheDayFile,
  Bulletin,
  BulletinSource,
  SubLevel,
} from '../day-file.ts';
import { periodKey } from '../issue/period.ts';
import { type BulletinSays, bulletinSays } from '../matching/bulletin-says.ts';
import { bulletinOf } from '../region-bulletin.ts';
import type { SelectedBulletinState } from '../selected-state.ts';
import { siteOf } from '../site/site-of.ts';
import { statementsForRegion } from '../statements/region-statements.ts';

/** On flatter ground the aspect of a coarse surface is noise. */
export const MIN_ASPECT_SLOPE_DEG = 5;

type SlopeAspect = { readonly slope_deg: number; readonly aspect_deg: number };

export interface CoarseInputs<Overview> {
  /** Only a file that may paint the day. */
  readonly daily?: AvalancheDayFile | null;
  readonly advice?: AdviceFile | null;
  readonly conditions?: ConditionsDocument | null;
  readonly state?: Pick<SelectedBulletinState, 'valid' | 'loading'> | null;
  /** `terrainOnly`: nothing is rated on this day. */
  readonly summary?: { readonly terrainOnly?: boolean } | null;
  readonly region?: Pick<RegionRecord, 'id'> | null;
  /** Metres above the sea. */
  readonly z?: number | null;
  readonly slopeAspect?: SlopeAspect | null;
  readonly period?: string | null;
  /** Metres: where the region's forests end. */
  readonly treeline?: number;
  readonly lang?: string;
  readonly day?: string | null;
  readonly loadingRegions?: boolean;
  /** The service's own headline for a region, in the viewer's language. */
  overviewFor?(regionId: string): Overview | null;
}

type AspectName = Octant['name'] | null;

export type CoarseReading<Overview> =
  | { readonly mode: 'loading' | 'novalid' | 'placeholder'; readonly aspect: AspectName }
  | {
      readonly mode: 'bulletin';
      readonly aspect: AspectName;
      /** Null where the bulletin has none, or needs a height that nobody knows. */
      readonly level: number | null;
      readonly sub: SubLevel | '';
      readonly src: string;
      readonly source: BulletinSource | null;
      readonly says: BulletinSays | null;
      readonly summary: ConditionsSummary | null;
      readonly overview: Overview | null;
    };

export function aspectMaskFromSlope(
  slopeAspect: SlopeAspect | null | undefined,
  minSlopeDeg = MIN_ASPECT_SLOPE_DEG,
): { readonly mask: number | null; readonly aspect: AspectName } {
  const isSlope = slopeAspect && slopeAspect.slope_deg >= minSlopeDeg;
  const octant = isSlope ? octantOf(slopeAspect.aspect_deg) : null;
  return { mask: octant?.bit ?? null, aspect: octant?.name ?? null };
}

export function coarseAvalancheAt<Overview extends { readonly hl?: unknown }>(
  inputs: CoarseInputs<Overview>,
): CoarseReading<Overview> {
  const { daily, advice, state, region } = inputs;
  const { mask, aspect } = aspectMaskFromSlope(inputs.slopeAspect);
  const isLoading = (state?.loading && !daily) || (inputs.loadingRegions && !region);
  if (isLoading) return { mode: 'loading', aspect };
  const abstains = state && !state.valid && !state.loading;
  if (inputs.summary?.terrainOnly || abstains) return { mode: 'novalid', aspect };

  const period = periodKey(inputs.period);
  const bulletin = region && bulletinOf(daily, region.id);
  const vector = region && regionVector(daily, advice, region.id, { period });
  if (!daily || !bulletin || !vector) return { mode: 'placeholder', aspect };
  const overview = inputs.overviewFor?.(region.id) ?? null;
  if (!(vector.max > 0) && !vector.problems.length && !overview?.hl) {
    return { mode: 'placeholder', aspect };
  }

  const z = inputs.z ?? Number.NaN;
  const summary = summaryOf(vector, { maxNotes: 2, lang: inputs.lang });
  return {
    mode: 'bulletin',
    aspect,
    ...levelHere(bulletin, z, inputs),
    src: bulletin.src,
    source: daily.sources?.[bulletin.src] ?? null,
    says: Number.isFinite(z) ? sayAt({ ...inputs, daily, region, z }, mask, summary) : null,
    summary,
    overview,
  };
}

function levelHere(bulletin: Bulletin, zM: number, { period, treeline }: CoarseInputs<unknown>) {
  const found = levelAt(bulletin, zM, { period, treeline: treeline ?? TREELINE });
  return found.level && Number.isFinite(zM)
    ? { level: found.level, sub: found.band?.sub ?? ('' as const) }
    : { level: null, sub: '' as const };
}

interface CoarsePlace extends CoarseInputs<unknown> {
  readonly daily: AvalancheDayFile;
  readonly region: Pick<RegionRecord, 'id'>;
  readonly z: number;
}

/** Without slope and treeline, whatever rests on them stays open. */
function sayAt(
  { daily, advice, conditions, region, z, lang = 'en', ...place }: CoarsePlace,
  mask: number | null,
  summary: ConditionsSummary | null,
): BulletinSays | null {
  const { id } = region;
  const period = periodKey(place.period);
  const statements = statementsForRegion(daily, advice, conditions, id, { period });
  if (!statements.length) return null;
  const day = place.day ?? daily.day;
  const site = siteOf({ region: id, z, mask, treeline: null, period, day });
  return bulletinSays({ daily, advice, conditions }, statements, site, { lang, summary });
}
