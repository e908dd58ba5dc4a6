/**
 * Interpolates between neighbours in an ascending list: for [1, 2, 4, 8] and 0.5, position 1.5
 * gives 3. An empty list gives NaN.
 */
export function quantile(sorted: readonly number[], p: number): number {
  if (!sorted.length) return Number.NaN;
  const at = (sorted.length - 1) * p;
  const low = sorted[Math.floor(at)];
  return low + (sorted[Math.ceil(at)] - low) * (at - Math.floor(at));
}

/**
 * `filter` copies, so the caller's order stays.
 */
export const sortedFinite = (values: readonly number[]): number[] =>
  values.filter(Number.isFinite).sort((a, b) => a - b);

export const median = (values: readonly number[]): number => quantile(sortedFinite(values), 0.5);
