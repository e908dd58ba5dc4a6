// Which paint of a variant lies on the main line and which is its own, and whether that climbs.
import { clamp } from '../../core/clamp.ts';
import type { RouteProfile } from '../bends/route-profile.ts';
import { gainLoss } from '../line/profile-stats.ts';
import type { PaintedCorridor } from '../strokes/corridor.ts';
import { groundDistance } from './main-line.ts';
import type { VariantNumbers } from './variant-rules.ts';

/** How near, in metres, an end of the paint has to come to the main line. */
export const endReach = ({ rad }: PaintedCorridor, i: number, rules: VariantNumbers): number =>
  clamp(rules.END_FRAC * rad[i]!, rules.END_MIN_M, rules.END_MAX_M);

export interface OwnPart {
  /** First and last sample off the main line. */
  readonly a: number;
  readonly b: number;
  readonly startsOn: boolean;
  readonly endsOn: boolean;
  /** Metres from each sample to the main line's ground. */
  readonly distances: readonly number[];
}

/** Null where the paint hardly leaves the main line. `own`: 1 where it is the variant's in any case. */
export function ownPart(
  corridor: PaintedCorridor,
  main: RouteProfile,
  rules: VariantNumbers,
  own?: Uint8Array,
): OwnPart | null {
  const { n, lon, lat, s, rad } = corridor;
  const toGround = groundDistance(main);
  const distances = Array.from(s, (_, i) => toGround([lon[i]!, lat[i]!]));
  const isOwn = (d: number, i: number) => {
    const isEnd = i === 0 || i === n - 1;
    const reach = isEnd
      ? endReach(corridor, i, rules)
      : clamp(rules.ON_FRAC * rad[i]!, rules.ON_MIN_M, rules.ON_MAX_M);
    return Boolean(own?.[i]) || d > reach;
  };
  const a = distances.findIndex(isOwn);
  const b = distances.findLastIndex(isOwn);
  const startsOn = a > 0;
  const endsOn = b < n - 1;
  if (a < 0 || ((startsOn || endsOn) && s[b]! - s[a]! < rules.MIN_OWN_M)) return null;
  return { a, b, startsOn, endsOn, distances };
}

/** Of samples `a` to `b`, in whole metres. Without heights they are flat. */
export function shapeOf(heights: Float64Array | null, a: number, b: number, rules: VariantNumbers) {
  const stretch = heights?.subarray(a, b + 1) ?? new Float64Array();
  const { up, down } = gainLoss(stretch.filter(Number.isFinite), 0);
  const net = stretch[stretch.length - 1]! - stretch[0]! || 0;
  const isLevel = Math.abs(net) < rules.NET_UP_M;
  return {
    climbs: net >= rules.NET_UP_M && up > rules.UP_RATIO * down,
    net: Math.round(net),
    up: Math.round(up),
    down: Math.round(down),
    isFlat: isLevel && Math.max(up, down) < 2 * rules.NET_UP_M,
  };
}
