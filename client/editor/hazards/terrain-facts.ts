// What the search for avalanche danger found along a whole tour, in sentences. Pure.
import { inHalf } from '../../avalanche/risk-words.ts';
import type { Period } from '../../bulletins/selected-state.ts';
import { capital } from '../../bulletins/words/sentence-language.ts';
import { onDay } from '../../core/days/day-words.ts';
import { labelled, t } from '../../core/language/i18n.ts';
import { lengthText } from '../../core/language/measures.ts';
import { isRide } from '../../route/document/modes.ts';
import { cliffWords, dangerMetres, LEAST_M } from '../checks/danger-words.ts';
import { coarseGroundM, isPartUnrated, unsearchedWords } from '../checks/unsearched.ts';
import type { SampledRoute } from '../legs/leg-desk.ts';
import type { HazardLine } from './hazard-line.ts';

interface SearchedFor {
  /** The shown one. */
  readonly day?: string;
  /** Only where the danger is another in each. */
  readonly half?: Period | null;
  /** A bulletin speaks for the route, or for part of it. */
  readonly hasLevels?: boolean;
}

export function terrainFacts(
  legs: readonly Pick<
    SampledRoute,
    'mode' | 's' | 'back' | 'danger' | 'hazards' | 'avyEstimated' | 'groundM'
  >[],
  { day, half, hasLevels = false }: SearchedFor = {},
): HazardLine[] {
  const searched = legs.filter((leg) => leg.hazards && !isRide(leg));
  const found = searched.map(dangerMetres);
  const sum = (what: 'on' | 'underHigh' | 'underElevated') =>
    found.reduce((total, each) => total + each[what], 0);
  const [on, underHigh, underElevated] = [sum('on'), sum('underHigh'), sum('underElevated')];
  const nearest = Math.min(...found.map((each) => each.nearestHigh));
  const estimate = hasLevels
    ? t('(in part from the Velmora estimate)')
    : t('(from the Velmora estimate, not an official bulletin)');
  const source = searched.some(({ avyEstimated }) => avyEstimated) ? ` ${estimate}` : '';
  const texts: string[] = [];
  const rated = (text: string, words: Readonly<Record<string, string | number>>) => {
    const told = onDay(day, text, { ...words, source });
    texts.push(half ? labelled(capital(inHalf(half)), told) : told);
  };
  if (on >= LEAST_M.high) {
    rated('{length} of the route crosses slopes the VUROR model rates high today{source}.', {
      length: lengthText(on),
    });
  }
  if (underHigh >= LEAST_M.high) {
    const metres = 10 * Math.round(nearest / 10);
    rated(
      '{length} of the route lies under slopes rated high today (nearest about {metres} m above){source}.',
      { length: lengthText(underHigh), metres },
    );
  } else if (underElevated >= LEAST_M.elevated) {
    rated('{length} of the route lies under slopes rated elevated today{source}.', {
      length: lengthText(underElevated),
    });
  }
  if (half && searched.length && !texts.length) {
    texts.push(t('The slopes are searched for the shown half of the day alone.'));
  }
  const cliff = cliffWords(searched);
  if (cliff) texts.push(cliff);
  else if (
    !coarseGroundM(legs) &&
    texts.length &&
    searched.some(({ hazards }) => hazards?.coarse)
  ) {
    texts.push(t('Cliffs under about 30 m are not visible in the 30 m terrain model used here.'));
  }
  if (legs.some(({ danger }) => danger === 'reading')) {
    texts.push(t('The route is being searched for avalanche danger …'));
  }
  const isRated = hasLevels || searched.some(({ hazards }) => hazards?.on.some(Number.isFinite));
  const where = t(isRated ? 'part of the route' : 'the whole route');
  const unknown = searched.some(isPartUnrated)
    ? [t('For {where} there is no bulletin: the avalanche danger there is not known.', { where })]
    : [];
  const warned = (text: string) => ({ text, isWarning: true });
  // A day without a bulletin finds less, and looks calmer for it: that is read first.
  return [
    ...unknown.map(warned),
    ...texts.map((text) => ({ text })),
    ...unsearchedWords(legs).map(warned),
  ];
}
