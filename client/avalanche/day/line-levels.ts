// Which danger a line meets on the shown day: in the half of it that is shown, and in the other one where that is worse.
import {
  type LineDanger,
  type LineOptions,
  type LineSamples,
  lineDanger,
} from '../../bulletins/danger/line-danger.ts';
import type { Period } from '../../bulletins/selected-state.ts';
import type { IssueInForce } from './shown-bulletin.ts';

export interface HalfDanger {
  readonly half: Period;
  readonly danger: LineDanger;
}

export interface DayDanger {
  readonly shown: HalfDanger;
  /** Null where the other half of the day is no worse. */
  readonly worse: HalfDanger | null;
}

export function dangerAlong(
  { daily, regions, period, other }: IssueInForce,
  line: LineSamples,
  options: Pick<LineOptions, 'keep'> = {},
): DayDanger {
  const shown = {
    half: period,
    danger: lineDanger(daily, regions, line, { ...options, period }),
  };
  const beside = other && {
    half: other.period,
    danger: lineDanger(other.daily, regions, line, { ...options, period: other.period }),
  };
  const isWorse = beside && (beside.danger.maxLevel ?? 0) > (shown.danger.maxLevel ?? 0);
  return { shown, worse: isWorse ? beside : null };
}

/** The highest level that the line meets on that day; null where nobody rates it. */
export const levelAlong = ({ shown, worse }: DayDanger): number | null =>
  (worse ?? shown).danger.maxLevel;
