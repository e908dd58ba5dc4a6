// Matches a newly found route to the one on the screen, so that it can ease from one into the other.
import type { LonLat } from '../../geo/lon-lat.ts';
import { alongM, distM } from '../line/distance.ts';
import { sampleBefore } from './route-profile.ts';

interface Line {
  readonly lon: ArrayLike<number>;
  readonly lat: ArrayLike<number>;
}

const STEP_M = 10;

/** Its own length: a bent profile counts that of the route before. */
function measured({ lon, lat }: Line) {
  const s = alongM({ lon, lat });
  const L = s.at(-1) ?? 0;
  const at = (metres: number): LonLat => {
    const i = Math.min(Math.max(0, s.length - 2), sampleBefore(s, metres));
    const next = Math.min(i + 1, s.length - 1);
    const t = Math.min(1, Math.max(0, (metres - s[i]!) / (s[next]! - s[i]! || 1)));
    return [lon[i]! + t * (lon[next]! - lon[i]!), lat[i]! + t * (lat[next]! - lat[i]!)];
  };
  return { s, L, at };
}

/** A place on `from` for each sample of `to`: the same one as far as both agree within `tolerance` m. */
export function alignRoutes(from: Line, to: Line, tolerance = 3): LonLat[] {
  if (from.lon.length === 0) return [];
  const was = measured(from);
  const is = measured(to);
  const shorter = Math.min(was.L, is.L);
  const agreed = (end: number, pair: (metres: number) => readonly [LonLat, LonLat]) => {
    let metres = 0;
    for (; metres < end; metres += STEP_M) {
      const [a, b] = pair(metres);
      if (distM(...a, ...b) > tolerance) break;
    }
    return Math.max(0, metres - STEP_M);
  };
  const head = agreed(shorter, (metres) => [was.at(metres), is.at(metres)]);
  const tail = agreed(shorter - head, (metres) => [was.at(was.L - metres), is.at(is.L - metres)]);
  const changed = is.L - tail - head || 1;
  return Array.from(is.s, (metres) => {
    if (metres <= head) return was.at(metres);
    if (metres >= is.L - tail) return was.at(was.L - (is.L - metres));
    return was.at(head + ((metres - head) / changed) * (was.L - tail - head));
  });
}
