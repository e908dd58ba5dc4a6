// What the bulletin says of a place, by its region, height and aspect, and by the steep ground around it where
// that has been computed.
import type { Octant } from '../aspects.ts';
import { type ConditionsSummary, summaryOf } from '../conditions/summary.ts';
import { regionVector } from '../conditions/vector.ts';
import { levelOf, rankOf, type SignedLevel } from '../danger/level-here.ts';
import { type HalfLevel, levelsOfDay } from '../danger/point-danger.ts';
import type { RegionRecord } from '../danger/region-index.ts';
import type { AvalancheDayFile, BulletinSource } from '../day-file.ts';
import { hasBound, isOpenAt } from '../elevation-range.ts';
import { mayPaint } from '../issue/rate.ts';
import {
  aspectOf,
  type BulletinSays,
  bulletinSays,
  type MeasuredPlace,
  type ShownIssue,
} from '../matching/bulletin-says.ts';
import { ratingBulletin } from '../region-bulletin.ts';
import type { SelectedBulletinState } from '../selected-state.ts';

export interface CoarseInputs<Overview> extends Omit<ShownIssue, 'daily'>, Partial<MeasuredPlace> {
  /** Only a file that may paint the day. */
  readonly daily: AvalancheDayFile | null;
  readonly state: Pick<SelectedBulletinState, 'valid' | 'paint' | 'kind' | 'loading'>;
  readonly region?: Pick<RegionRecord, 'id'> | null;
  /** Metres: where the region's forests end. */
  readonly treeline: number;
  readonly lang?: string;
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
      /** At the place's height, or the region's highest; none where the bulletin has none. */
      readonly levels: readonly HalfLevel[];
      /** The region's highest, wherever that is a higher level than those. */
      readonly elsewhere: SignedLevel | null;
      /** Those of all heights in words; empty where the bulletin names none. */
      readonly heights: string;
      /** So near the treeline, either of them may hold. */
      readonly isUnsure: boolean;
      /** Issued the day before, with levels only. */
      readonly isPreview: boolean;
      readonly src: string;
      readonly source: BulletinSource | null;
      /** Null where it has no statement. Without a height, none is ruled out by the place. */
      readonly says: BulletinSays | null;
      readonly summary: ConditionsSummary | null;
      readonly overview: Overview | null;
    };

export function coarseAvalancheAt<Overview extends { readonly hl?: unknown }>(
  inputs: CoarseInputs<Overview>,
): CoarseReading<Overview> {
  const { daily, advice, other, period, region, state, slopeAspect, lang = 'en' } = inputs;
  const aspect = aspectOf(slopeAspect)?.name ?? null;
  const isLoading = (state.loading && !daily) || (inputs.loadingRegions && !region);
  if (isLoading) return { mode: 'loading', aspect };
  if (!state.loading && !mayPaint(state)) return { mode: 'novalid', aspect };

  const bulletin = region && ratingBulletin(daily, region.id);
  const beside = region && ratingBulletin(other?.daily, region.id);
  // Of both halves of the day, as long as the bulletin speaks for both.
  const spoken = beside ? 'all_day' : period;
  const vector = region && regionVector(daily, advice, region.id, { period: spoken });
  if (!daily || !bulletin || !vector) return { mode: 'placeholder', aspect };
  const overview = inputs.overviewFor?.(region.id) ?? null;
  if (!(vector.max > 0) && !vector.problems.length && !overview?.hl) {
    return { mode: 'placeholder', aspect };
  }

  const { z = Number.NaN, treeline } = inputs;
  const summary = summaryOf(vector, { lang });
  const heights = (vector.danger.some(hasBound) && summary?.title) || '';
  const areSplit = heights !== '' && new Set(vector.danger.map(levelOf)).size > 1;
  // Ground too coarse to tell a height tells neither its aspect nor how steep it is.
  const place = Number.isFinite(z) ? { ...inputs, z } : { z };
  const levelsAt = (zM: number) => levelsOfDay(bulletin, beside, zM, { period, treeline });
  const highest = (all: readonly HalfLevel[]) =>
    all.reduce<SignedLevel>((a, b) => (rankOf(b) > rankOf(a) ? b : a), { level: 0 });
  const levels = levelsAt(z);
  const most = highest(levelsAt(Number.NaN));
  return {
    mode: 'bulletin',
    aspect,
    levels,
    elsewhere: most.level > highest(levels).level ? most : null,
    heights,
    isUnsure: areSplit && vector.danger.some((band) => isOpenAt(band, z, treeline)),
    isPreview: bulletin.outlook ?? false,
    src: bulletin.src,
    source: daily.sources?.[bulletin.src] ?? null,
    says: bulletinSays({ ...inputs, daily }, region.id, place, lang),
    summary,
    overview,
  };
}
