// How far the avalanche danger along a way is known, and which parts of it are not searched. Pure.
import { number, t } from '../../core/language/i18n.ts';
import { isRide } from '../../route/document/modes.ts';
import { type DangerKnown, isUnrated } from '../../tour/danger/danger-known.ts';
import type { SampledRoute } from '../legs/leg-desk.ts';
import type { LegDanger, Unsearched } from './danger-checks.ts';

const WHY: Readonly<Record<Unsearched, string>> = {
  bulletin:
    'The avalanche bulletin could not be read yet: the danger along the route is not known.',
  search: 'Not searched for avalanche danger yet: {where}. The search goes on by itself.',
  ground:
    'Not all of the ground could be read yet: {where}. There may be more avalanche danger than shown.',
  reach: 'Cannot be searched for avalanche danger: {where}.',
};
const COARSE =
  'The search had only heights {metres} m apart here: the danger may be greater than shown.';

export const isUnsearched = (danger: LegDanger | undefined): danger is Unsearched =>
  danger !== undefined && danger in WHY;

/**
 * Heights are missing along the way, or some that are farther apart stand in: it may be higher, steeper and more
 * dangerous than what is known of it. Any gap counts: time and climb bear a small one, the one steep slope doesn't.
 */
export const isGroundUnread = (
  legs: readonly Pick<SampledRoute, 'danger' | 'mode' | 'stats'>[],
): boolean =>
  legs.some((leg) => leg.danger === 'ground' || (!isRide(leg) && leg.stats.coverage < 1));

/** Undefined where there is nothing to search. What is still being read may yet be known. */
export function dangerKnown(
  legs: readonly Pick<SampledRoute, 'danger'>[],
): DangerKnown | undefined {
  const all = legs.flatMap(({ danger }) => danger ?? []);
  if (all.includes('reading')) return 'reading';
  if (all.some(isUnsearched)) return 'unread';
  return all[0] && 'known';
}

export const isPartUnrated = ({ hazards }: Pick<SampledRoute, 'hazards'>): boolean =>
  hazards?.on.some((risk, i) => isUnrated(risk, hazards.msa[i])) ?? false;

const ONE_DIGIT = { minimumFractionDigits: 1, maximumFractionDigits: 1 };
const km = (metres: number) => number(metres / 1000, ONE_DIGIT);

/** The map's own heights are 30 m apart. Banks and the sides of gullies vanish in those that stand in for them. */
const COARSE_M = 45;

/** Metres between the heights that were searched, where these are too far apart for it; else 0. */
export function coarseGroundM(legs: readonly Pick<SampledRoute, 'groundM'>[]): number {
  const widest = Math.max(0, ...legs.map(({ groundM = 0 }) => groundM));
  return widest < COARSE_M ? 0 : 10 * Math.round(widest / 10);
}

/** Why there may be more danger than was found, in a sentence for each reason. */
export function unsearchedWords(
  legs: readonly Pick<SampledRoute, 'danger' | 's' | 'back' | 'groundM'>[],
): string[] {
  const spans = new Map<Unsearched, { from: number; to: number }[]>();
  let from = 0;
  for (const { danger, s, back } of legs) {
    const to = from + s[s.length - 1] * (back ? 2 : 1);
    if (isUnsearched(danger)) {
      const found = spans.get(danger) ?? [];
      spans.set(danger, found);
      const last = found.at(-1);
      if (last?.to === from) last.to = to;
      else found.push({ from, to });
    }
    from = to;
  }
  const texts = [...spans].map(([why, found]) => {
    const isAll = legs.every(({ danger }) => !danger || danger === why);
    const parts = found.map((each) => `km ${km(each.from)}–${km(each.to)}`);
    return t(WHY[why], { where: isAll ? t('the whole route') : parts.join(', ') });
  });
  const metres = coarseGroundM(legs);
  return metres ? [...texts, t(COARSE, { metres })] : texts;
}
