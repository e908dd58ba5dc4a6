// What the panel says of one leg. Pure.
import { number, t } from '../../core/language/i18n.ts';
import { fmtDist, fmtDuration } from '../../core/language/measures.ts';
import { MODE_LABEL, type TourLeg } from '../../route/document/types.ts';
import { isGroundKnown } from '../../route/stats/tour-time.ts';
import { legHeights } from '../../tour/view/tour-rows.ts';
import type { SampledRoute } from '../legs/leg-desk.ts';

/** Shares and degrees from which they are worth a word. */
const WINDING = 0.15;
const STEEP_DEG = 30;

interface TravelWords {
  /** How one travels, and the lift, piste or road. */
  readonly label: string;
  readonly name: string;
}

export interface LegWords extends TravelWords {
  readonly detail: string;
  readonly climb: string;
  readonly length: string;
}

function nameOf({ properties: { ref } }: TourLeg): string {
  if (!ref) return '';
  if (ref.name || ref.kind !== 'road') return ref.name;
  return t(ref.group === 'path' ? 'marked path' : 'forest road');
}

/** What was not found by a search, nor is on the map, was drawn point by point. */
const isByHand = ({ properties: { mode, router, ref } }: TourLeg) =>
  (mode === 'skin' || mode === 'ski') && !router && !ref;

export const percent = (share: number): string => `${number(Math.round(100 * share))} %`;

export const travelWords = (
  leg: TourLeg,
  { stats: { up, down } }: Pick<SampledRoute, 'stats'>,
): TravelWords => ({
  label:
    leg.properties.mode === 'skin' && down > up
      ? t('On skins')
      : t(MODE_LABEL[leg.properties.mode]),
  name: nameOf(leg),
});

/** `seconds`: its share of the tour's time. */
export function legWords(
  leg: TourLeg,
  { stats }: Pick<SampledRoute, 'stats'>,
  seconds: number,
): LegWords {
  const { mode, back } = leg.properties;
  const { up, down, coverage, length, switchbacks, steepTerrain } = stats;
  const isOnSlope = mode !== 'piste' && mode !== 'lift' && steepTerrain >= STEEP_DEG;
  const detail = [
    back && t('there and back'),
    switchbacks > WINDING && t('switchbacks on {share}', { share: percent(switchbacks) }),
    isOnSlope && t('terrain to {slope}', { slope: `${Math.round(steepTerrain)}°` }),
    isByHand(leg) && t('by hand'),
  ];
  return {
    ...travelWords(leg, { stats }),
    detail: detail.filter(Boolean).join(' · '),
    // Its greater part first, however one travels.
    climb: isGroundKnown(coverage)
      ? legHeights({ kind: mode === 'lift' ? mode : 'walk', up, down })
      : '–',
    length: [fmtDist(length), fmtDuration(seconds)].join(' · '),
  };
}
