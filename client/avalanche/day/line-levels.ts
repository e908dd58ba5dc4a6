// Which danger a line meets on the shown day, in each half of it.
import {
  type LineDanger,
  type LineOptions,
  type LineSamples,
  lineDanger,
} from '../../bulletins/danger/line-danger.ts';
import type { DayHalf } from '../../bulletins/selected-state.ts';
import type { IssueInForce } from './shown-bulletin.ts';

export interface HalfDanger extends DayHalf {
  readonly danger: LineDanger;
}

/** The morning first; only one half where no bulletin speaks for the other. */
export function dangerAlong(
  { daily, regions, period, other }: IssueInForce,
  line: LineSamples,
  options: Pick<LineOptions, 'keep'> = {},
): readonly HalfDanger[] {
  const halves: DayHalf[] = [{ period, daily }, ...(other ? [other] : [])];
  return halves
    .sort((a, b) => Number(b.period === 'morning') - Number(a.period === 'morning'))
    .map((half) => ({
      ...half,
      danger: lineDanger(half.daily, regions, line, { ...options, period: half.period }),
    }));
}
