// The stretch of paint that goes to a lift or a road because the person put a waypoint on it.
import type { LonLat } from '../../geo/lon-lat.ts';
import { distM, metresAlong } from '../line/distance.ts';
import { project } from '../line/polyline.ts';
import type { PaintedCorridor } from './corridor.ts';
import { type Claim, trimToPaint } from './narrow-claim.ts';

const within = ({ n }: PaintedCorridor, i: number) => Math.max(0, Math.min(n - 1, i));

/** The painted sample nearest to a place, from sample `first` to `endM` metres along. */
function nearestPainted(
  { n, lon, lat, s, paint }: PaintedCorridor,
  place: LonLat,
  first: number,
  endM: number,
): { i: number; d: number } {
  let best = { i: -1, d: Infinity };
  for (let i = first; i < n && s[i]! <= endM; i++) {
    const d = paint[i] ? distM(lon[i]!, lat[i]!, ...place) : Infinity;
    if (d < best.d) best = { i, d };
  }
  return best;
}

/**
 * From the lower station `base` up to `top`. `iAt` is the sample of the waypoint: a route that passes
 * the lift twice rides it there.
 */
export function forcedLiftClaim(
  corridor: PaintedCorridor,
  iAt: number,
  base: LonLat,
  top: LonLat,
  { windowM }: { windowM?: number } = {},
): Claim | null {
  const { n, lon, lat, s } = corridor;
  if (n === 0) return null;
  const length = distM(...base, ...top);
  const reach = windowM ?? Math.max(1500, 2 * length);
  const at = s[within(corridor, iAt)]!;
  const first = s.findIndex((metres) => metres >= at - reach);
  const a = nearestPainted(corridor, base, first, at + reach).i;
  if (a < 0) return null;
  const b = nearestPainted(corridor, top, a + 1, s[a]! + reach + 2 * length);
  return b.d < distM(lon[a]!, lat[a]!, ...top) ? [a, b.i] : null;
}

/** Where a waypoint was dragged off the paint, the road may lie this far away, in metres. */
const DRAGGED_M = 250;
const REACH_MIN_M = 140;
const BRUSH_M = 60;
/** Samples in a row that the claim may pass over: paint that strays, and connectors. */
const STRAY_N = 3;
const UNPAINTED_N = 6;

export function forcedRoadClaim(
  corridor: PaintedCorridor,
  iAt: number,
  road: readonly LonLat[],
  { windowM = 400, reachM }: { windowM?: number; reachM?: number } = {},
): Claim | null {
  const { n, lon, lat, s, rad, paint } = corridor;
  if (n < 2 || road.length < 2) return null;

  const along = metresAlong(road);
  const onRoad = (i: number) => {
    const { i: k, t, d } = project(road, [lon[i]!, lat[i]!])!;
    return { d, pos: along[k]! + t * (along[k + 1]! - along[k]!) };
  };
  const toRoad = (i: number) => onRoad(i).d;

  const start = within(corridor, iAt);
  let c = start;
  let nearest = toRoad(c);
  for (let i = 0; i < n; i++) {
    if (!paint[i] || Math.abs(s[i]! - s[start]!) > windowM) continue;
    const d = toRoad(i);
    if (d >= nearest) continue;
    c = i;
    nearest = d;
  }
  const reach = reachM ?? Math.max(1.5 * (rad[c] || BRUSH_M), REACH_MIN_M);
  if (nearest > Math.max(reach, DRAGGED_M)) return null;

  const endOf = (direction: -1 | 1) => {
    let end = c;
    let missed = 0;
    for (let i = c + direction; i >= 0 && i < n; i += direction) {
      if (paint[i] && toRoad(i) <= reach) {
        end = i;
        missed = 0;
      } else if (++missed > (paint[i] ? STRAY_N : UNPAINTED_N)) break;
    }
    return end;
  };
  /** Up a road and back down it, the paint is beside it all the time: the claim is the way that `c` lies on. */
  function oneWay(a: number, b: number): Claim {
    const ends = [onRoad(a).pos, onRoad(b).pos];
    const [least, most] = [Math.min(...ends), Math.max(...ends)];
    let turn = a;
    let farthest = reach;
    for (let i = a; i <= b; i++) {
      const { pos } = onRoad(i);
      const beyond = Math.max(least - pos, pos - most);
      if (beyond <= farthest) continue;
      turn = i;
      farthest = beyond;
    }
    if (farthest === reach) return [a, b];
    return c <= turn ? [a, turn] : [turn, b];
  }
  return (
    trimToPaint(...oneWay(endOf(-1), endOf(1)), paint) ??
    trimToPaint(within(corridor, c - 2), within(corridor, c + 2), paint)
  );
}
