// How finely the terrain under a route was measured, as people read it.

/** Metres between the samples of the published tiers. */
const NOMINAL_M = [2, 5, 10, 15, 30, 60, 120];

/** The published spacing nearest to a measured one. */
export function nominalSpacing(m: number): number | null {
  if (!(m > 0 && Number.isFinite(m))) return null;
  return NOMINAL_M.reduce((best, spacing) =>
    Math.abs(spacing - m) < Math.abs(best - m) ? spacing : best,
  );
}

/** "5 m", or from the finest to the coarsest "5–30 m"; null without any. */
export function sourceLabel(spacings: Iterable<number>): string | null {
  const nominal = Array.from(spacings, nominalSpacing).filter((m) => m !== null);
  if (nominal.length === 0) return null;
  const finest = Math.min(...nominal);
  const coarsest = Math.max(...nominal);
  return finest === coarsest ? `${finest} m` : `${finest}–${coarsest} m`;
}
