// Which ratings of a bulletin speak for a half of the day. Cards, colours and tours go by the same ones, so that none of
// them misses a danger that another tells.
import type { Bulletin, DangerBand, PeriodKey, ProblemZone } from '../day-file.ts';
import { isInPeriod } from '../issue/period.ts';

export interface PeriodBand extends DangerBand {
  readonly per: PeriodKey;
}

export interface HalfRatings {
  readonly bands: readonly PeriodBand[];
  /** With those that have no level of their own. */
  readonly problems: readonly ProblemZone[];
}

const PERIODS = ['earlier', 'later', 'all_day'] as const;

/** Null, so that all of the day is read, where no band is given for the asked half. */
export const ratedHalf = (asked: PeriodKey | null, given: Iterable<PeriodKey>): PeriodKey | null =>
  [...given].some((per) => isInPeriod(per, asked)) ? asked : null;

/** Some services give a region's highest level and no band: then it holds at every height. */
export const bandsOrHighest = <Band extends DangerBand>(
  bands: readonly Band[],
  highest: Band,
): readonly Band[] => (bands.length || !highest.lvl ? bands : [highest]);

/** That of the half and that of the whole day alike. */
export function ratingsIn(
  { danger = {}, problems = [], max }: Bulletin,
  asked: PeriodKey | null,
): HalfRatings {
  const given = PERIODS.filter((per) => danger[per]?.length);
  const half = ratedHalf(asked, given);
  // Copies by `...` cost several times as much, and a day has hundreds of bulletins.
  const bands = given
    .filter((per) => isInPeriod(per, half))
    .flatMap((per) =>
      (danger[per] ?? []).map(({ lvl, sub, lo, hi }) => ({ lvl, sub, lo, hi, per })),
    );
  return {
    bands: bandsOrHighest<PeriodBand>(bands, { lvl: max, per: 'all_day' }),
    problems: problems.filter(({ per }) => isInPeriod(per, half)),
  };
}
