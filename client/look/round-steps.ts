// Round numbers for axes and scales. Pure; the unit is the caller's.

/** The first step that covers `span` with at most so many of them; the last one where none does. */
export const stepFor = (steps: readonly number[], span: number, most: number): number =>
  steps.find((step) => span / step <= most) ?? steps[steps.length - 1];

const FACTORS = [1, 2, 2.5, 5, 10, 20, 25, 50];
/** Fractions that cannot be written exactly ask for no further step. */
const HAIR = 1e-9;

/** From 0 over a value in at most `count` + 1 steps. */
export function niceScale(max: number, floor = 1, count = 3): { top: number; step: number } {
  const top = Math.max(floor, max);
  const size = 10 ** Math.floor(Math.log10(top / (count + 1)));
  const step = size * stepFor(FACTORS, top / size, count + 1 + HAIR);
  return { top: step * Math.ceil(top / step - HAIR), step };
}

const TOPS = [
  0.05, 0.1, 0.15, 0.2, 0.25, 0.3, 0.4, 0.5, 0.6, 0.8, 1, 1.25, 1.5, 2, 2.5, 3, 4, 5, 6, 8, 10,
];

/** The top of a colour scale that holds a value and reads well. */
export const niceCeil = (value: number): number =>
  TOPS.find((top) => top >= value) ?? Math.ceil(value);
