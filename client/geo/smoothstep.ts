/** Exactly 0 up to `from` and exactly 1 from `to` on; in between an even S. */
export function smoothstep(x: number, from: number, to: number): number {
  const t = Math.min(1, Math.max(0, (x - from) / (to - from)));
  return t * t * (3 - 2 * t);
}
