/** How far a value has come on the way from `low` to `high`: 0 before it, 1 behind. */
export const between = (value: number, low: number, high: number) =>
  Math.min(1, Math.max(0, (value - low) / (high - low)));
