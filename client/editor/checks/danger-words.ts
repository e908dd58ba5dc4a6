// What the avalanche checks found on a leg, in a few words each.
import { number, t } from '../../core/language/i18n.ts';
import { lengthText } from '../../core/language/measures.ts';
import { isRide } from '../../route/document/modes.ts';
import type { SampledRoute } from '../legs/leg-desk.ts';
import { isPartUnrated, isUnsearched } from './unsearched.ts';

/** Classes from 0 to 1, in thirds: these count as high and as elevated. */
const HIGH = 0.99;
const ELEVATED = 0.6;
/** Metres that are worth a word. */
export const LEAST_M = { high: 20, elevated: 50 };

export interface DangerChip {
  readonly isHigh: boolean;
  readonly label: string;
  readonly tip: string;
}

/** Metres of a leg, by what lies on it, above it and below it; and how near slopes of a high class come. */
export function dangerMetres({ s, hazards }: Pick<SampledRoute, 's' | 'hazards'>) {
  const found = {
    on: 0,
    underHigh: 0,
    underElevated: 0,
    cliff: 0,
    drop: 0,
    nearestHigh: Number.POSITIVE_INFINITY,
  };
  if (!hazards) return found;
  const { on, under, underDist, below } = hazards;
  for (let i = 1; i < s.length; i++) {
    const step = Math.max(0, s[i] - s[i - 1]);
    if (below[i] > 0) {
      found.cliff += step;
      found.drop = Math.max(found.drop, below[i]);
    }
    if (under[i] >= HIGH) {
      found.underHigh += step;
      found.nearestHigh = Math.min(found.nearestHigh, underDist[i]);
    } else if (under[i] >= ELEVATED) found.underElevated += step;
    if (on[i] >= HIGH) found.on += step;
  }
  return found;
}

/** Of a whole tour, in a sentence; empty where no slide would reach a cliff. */
export function cliffWords(legs: readonly Pick<SampledRoute, 'mode' | 's' | 'hazards'>[]): string {
  const found = legs.filter((leg) => !isRide(leg)).map(dangerMetres);
  const length = found.reduce((total, { cliff }) => total + cliff, 0);
  if (length < LEAST_M.high) return '';
  const drop = Math.max(...found.map((each) => each.drop));
  return t(
    'On {length} of the route a slide would go over a cliff (largest drop about {metres} m).',
    { length: lengthText(length), metres: 5 * Math.round(drop / 5) },
  );
}

export function dangerChips(leg: SampledRoute): readonly DangerChip[] {
  if (isRide(leg)) return [];
  const { on, underHigh, underElevated, cliff, drop } = dangerMetres(leg);
  const chips: DangerChip[] = [];
  const add = (isHigh: boolean, label: string, tip: string) => chips.push({ isHigh, label, tip });
  // Without a word it would look safe.
  if (isUnsearched(leg.danger) && !leg.hazards) add(false, t('Danger not searched'), '');
  if (isPartUnrated(leg)) add(false, t('Danger not known'), '');
  if (on >= LEAST_M.high) {
    const length = lengthText(on);
    add(
      true,
      t('High slope risk ({length})', { length }),
      t('{length} crosses slopes rated high by VUROR', { length }),
    );
  }
  if (underHigh >= LEAST_M.high) {
    const length = lengthText(underHigh);
    add(
      true,
      t('High slope risk above ({length})', { length }),
      t('{length} lies under slopes rated high by VUROR', { length }),
    );
  } else if (underElevated >= LEAST_M.elevated) {
    const length = lengthText(underElevated);
    add(
      false,
      t('Elevated slope risk above ({length})', { length }),
      t('{length} lies under slopes rated elevated by VUROR', { length }),
    );
  }
  if (cliff >= LEAST_M.high) {
    const metres = number(5 * Math.round(drop / 5));
    add(
      true,
      t('Cliff of {metres} m below', { metres }),
      t('Slide risk over cliff drop up to {metres} m', { metres }),
    );
  }
  return chips;
}
