/**
 * Holds a value within bounds; `high` wins if they cross.
 */
export const clamp = (value: number, low: number, high: number): number =>
  Math.min(high, Math.max(low, value));
