// Cuts a line over open ground into what is climbed, skied, booted and walked.
import type { LonLat } from '../../geo/lon-lat.ts';
import { type DenseLine, densifyPoints } from '../../route/line/densify.ts';
import { alongM, distM } from '../../route/line/distance.ts';
import { type AutoLeg, autoLegs, SKI_CLIMB_MAX_M } from '../../route/stats/auto-legs.ts';
import { STEP_M } from './leg-samples.ts';

const MOST_SAMPLES = 3000;
/** What a climb may lose and still be one: a share of the whole height, and at least so many metres. */
const DIP = { share: 0.18, leastM: 50 };

export interface CutLine {
  readonly line: DenseLine;
  readonly legs: readonly AutoLeg[];
  /** The samples that stand on waypoints, in their order. */
  readonly snapped: readonly number[];
}

export function cutRouted(
  coords: readonly LonLat[],
  via: readonly LonLat[],
  heightAt: (lon: number, lat: number) => number,
): CutLine {
  const { lon, lat } = densifyPoints(coords, STEP_M, MOST_SAMPLES);
  const snapped = via.map(([x, y]) => {
    let [nearest, nearestM] = [0, Infinity];
    for (let i = 0; i < lon.length; i++) {
      const metres = distM(lon[i], lat[i], x, y);
      if (metres < nearestM) [nearest, nearestM] = [i, metres];
    }
    [lon[nearest], lat[nearest]] = [x, y];
    return nearest;
  });
  const s = alongM({ lon, lat });
  const h = Float64Array.from(s, (_, i) => heightAt(lon[i], lat[i]));
  const known = h.filter(Number.isFinite).sort();
  const rangeM = known.length ? known[known.length - 1] - known[0] : 0;
  const thr = Math.max(DIP.leastM, DIP.share * rangeM);
  return {
    line: { lon, lat, s, L: s.at(-1) ?? 0 },
    legs: autoLegs(s, h, { thr, climbThr: SKI_CLIMB_MAX_M }),
    snapped,
  };
}
