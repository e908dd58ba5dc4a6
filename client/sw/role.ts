// What a build's worker does, by where the build lies. Pure.

/** One that has moved away takes its worker with it, and the previous one's waits. */
export function roleOf(scopePath: string): 'live' | 'retired' | 'previous' {
  if (/\/(beta\d*|tours)\/$/.test(scopePath)) return 'retired';
  return scopePath.endsWith('/_prev/') ? 'previous' : 'live';
}
