// Which danger a line meets on the shown day, in each half of it.
import { halvesDiffer } from '../../bulletins/danger/halves-differ.ts';
import {
  type LineDanger,
  type LineOptions,
  type LineSamples,
  lineDanger,
} from '../../bulletins/danger/line-danger.ts';
import { regionsNear } from '../../bulletins/danger/region-index.ts';
import type { DayHalf, Period } from '../../bulletins/selected-state.ts';
import { ABOVE_M } from '../route/hazards.ts';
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

/** Beside a border, the higher level of the region beyond may count in one half alone. */
export const regionsAlong = (halves: readonly HalfDanger[]): readonly string[] => [
  ...new Set(halves.flatMap(({ danger }) => danger.regions)),
];

/** Samples from one look around to the next: they lie ten metres apart. */
const LOOK_EVERY = 10;

/**
 * The half of the day that what is told of the line is for; null where its regions, and those of the slopes above it,
 * have the same danger in both.
 */
export function halfAlong(issue: IssueInForce, { lon, lat }: LineSamples): Period | null {
  const regions = new Set<string>();
  for (let i = 0; i < lon.length; i += LOOK_EVERY) {
    for (const { id } of regionsNear(issue.regions, lon[i], lat[i], ABOVE_M)) regions.add(id);
  }
  return halvesDiffer(issue, issue.other, regions) ? issue.period : null;
}
