// What a ski area has, as its panel lists it: runs by difficulty, lifts by kind.
import { t } from '../../core/language/i18n.ts';
import { difficultyStyle, LIFT_LABEL, type LineStyle, liftLabel } from '../lines/line-style.ts';
import type { LiftCounts, RunCounts } from './ski-area.ts';

/** From the easiest; runs without a grade have an empty key. */
const DIFF_ORDER = [
  'novice',
  'easy',
  'intermediate',
  'advanced',
  'expert',
  'extreme',
  'skiroute',
  'freeride',
  '',
];

export interface PisteRow {
  readonly label: string;
  readonly style: LineStyle;
  readonly n: number;
  readonly km: number;
}

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);

/** A kind that the map doesn't know is listed by its own name. */
function pisteLabel(key: string): string {
  if (!key) return t('Not graded');
  return DIFF_ORDER.includes(key) ? t(difficultyStyle(key).label) : key;
}

export function pisteRows(runs: RunCounts) {
  const others = Object.keys(runs).filter((key) => !DIFF_ORDER.includes(key));
  const keys = [...DIFF_ORDER.filter((key) => Object.hasOwn(runs, key)), ...others];
  const rows = keys.map((key): PisteRow => {
    const [n, km] = runs[key];
    return { label: pisteLabel(key), style: difficultyStyle(key), n, km };
  });
  return { rows, n: sum(rows.map(({ n }) => n)), km: sum(rows.map(({ km }) => km)) };
}

export function liftRows(lifts: LiftCounts) {
  const known = Object.keys(LIFT_LABEL).filter((key) => Object.hasOwn(lifts, key) && lifts[key]);
  const others = Object.keys(lifts).filter((key) => !Object.hasOwn(LIFT_LABEL, key));
  const rows = [...known, ...others].map((key) => ({ label: t(liftLabel(key)), n: lifts[key] }));
  return { rows, n: sum(rows.map(({ n }) => n)) };
}
