// The days that a forecast covers, and how a clock moves among them.
export interface CoveredDay {
  readonly date: string;
  /** First and last covered minute of the local day, multiples of 5. */
  readonly lo: number;
  readonly hi: number;
}

export const dayOf = (days: readonly CoveredDay[], date: string | null): CoveredDay | undefined =>
  days.find((day) => day.date === date);

/** The next covered day in a direction; from a day outside, the way back in. */
export function dayBeside(
  days: readonly CoveredDay[],
  date: string,
  step: 1 | -1,
): CoveredDay | undefined {
  const beyond = days.filter((day) => (step > 0 ? day.date > date : day.date < date));
  return step > 0 ? beyond[0] : beyond.at(-1);
}

export const within = (minutes: number, { lo, hi }: CoveredDay): number =>
  Math.max(lo, Math.min(hi, minutes));
