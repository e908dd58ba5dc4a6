// Cuts a claim back to what it may keep: samples of paint, of the line itself, and of no other claim.

/** First and last sample, the last one after the first. */
export type Claim = readonly [a: number, b: number];

/** Null without two ends on paint. */
export function trimToPaint(i0: number, i1: number, paint: Uint8Array): Claim | null {
  let a = i0;
  let b = i1;
  while (a < b && !paint[a]) a++;
  while (b > a && !paint[b]) b--;
  return b > a ? [a, b] : null;
}

/**
 * Leaves out paint that runs on past the ends of a line `L` metres long. `pos` is the place on the line
 * nearest to each sample, in metres from its first point.
 */
export function trimLiftClaim(
  i0: number,
  i1: number,
  pos: ArrayLike<number>,
  L: number,
  tol = 1,
): Claim {
  const isInner = (i: number) => pos[i]! > tol && pos[i]! < L - tol;
  let a = i0;
  let b = i1;
  while (a <= i1 && !isInner(a)) a++;
  if (a > i1) return [i0, i1];
  while (!isInner(b)) b--;
  return [Math.max(i0, a - 1), Math.min(i1, b + 1)];
}

/**
 * The whole claim while at least `share` of it is free. With `trim` also its free samples alone, where
 * they lie side by side.
 */
export function freeClaim(
  i0: number,
  i1: number,
  taken: (i: number) => boolean,
  { share = 0.8, trim = false }: { share?: number; trim?: boolean } = {},
): Claim | null {
  const free: number[] = [];
  for (let i = i0; i <= i1; i++) if (!taken(i)) free.push(i);
  if (free.length >= share * (i1 - i0 + 1)) return [i0, i1];
  const [a, b] = [free[0]!, free.at(-1)!];
  return trim && free.length > 1 && b - a === free.length - 1 ? [a, b] : null;
}
