// Lengths, heights and angles of a line as people read them: metric whatever unit the snow has.

const NONE = '–';

export function fmtDist(m: number): string {
  if (!Number.isFinite(m)) return NONE;
  if (m < 1000) return `${Math.round(m)} m`;
  return `${(m / 1000).toFixed(m < 10_000 ? 2 : 1)} km`;
}

/** `signed` puts a plus before a rise. */
export function fmtH(m: number, signed = false): string {
  if (!Number.isFinite(m)) return NONE;
  const metres = Math.round(m);
  const sign = metres < 0 ? '−' : signed && metres > 0 ? '+' : '';
  return `${sign}${Math.abs(metres)} m`;
}

export function fmtDeg(deg: number): string {
  return Number.isFinite(deg) ? `${Math.round(deg)}°` : NONE;
}
