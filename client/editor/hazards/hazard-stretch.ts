// The part of a tour that its danger levels and its mobile coverage are told for: where people climb, or else all of
// it. What a lift, a bus or a train carries them through is no part of it. Pure.
import { HUMAN_UP, isRide } from '../../route/document/modes.ts';
import type { SampledRoute } from '../legs/leg-desk.ts';

type LegLine = Pick<SampledRoute, 'mode' | 's' | 'lon' | 'lat' | 'h' | 'slope' | 'aspect'>;

/** All samples of all legs in a row, one list for each quantity. */
export interface HazardStretch {
  readonly what: 'ascent' | 'route';
  readonly lon: Float64Array;
  readonly lat: Float64Array;
  /** Metres, NaN for unknown. */
  readonly h: Float64Array;
  /** Degrees of the ground; NaN for unknown, and the aspect on flat ground too. */
  readonly slope: Float64Array;
  readonly aspect: Float64Array;
  /** Metres along each leg, from its own start. */
  readonly s: Float64Array;
  /** The metres that each sample stands for: half of each step that counts belongs to each of its ends. */
  readonly w: Float64Array;
  /** The same where all steps count, down the other side too. */
  readonly wholeW: Float64Array;
  /** Whether the step from sample i - 1 to sample i counts. */
  keep(i: number): boolean;
}

const climbs = ({ mode, h }: LegLine, i: number) => HUMAN_UP.has(mode) && h[i] > h[i - 1];

/** Null where there is nothing to tell of. */
export function hazardStretch(way: readonly LegLine[]): HazardStretch | null {
  const legs = way.filter((leg) => !isRide(leg));
  const count = legs.reduce((sum, { s }) => sum + s.length, 0);
  const join = (read: (leg: LegLine) => ArrayLike<number>) => {
    const all = new Float64Array(count);
    let at = 0;
    for (const leg of legs) {
      all.set(read(leg), at);
      at += leg.s.length;
    }
    return all;
  };

  function weigh(counts: (leg: LegLine, i: number) => boolean) {
    const kept = new Uint8Array(count);
    const w = new Float64Array(count);
    let at = 0;
    for (const leg of legs) {
      for (let i = 1; i < leg.s.length; i++) {
        const step = leg.s[i] - leg.s[i - 1];
        if (!(step > 0) || !counts(leg, i)) continue;
        kept[at + i] = 1;
        w[at + i - 1] += step / 2;
        w[at + i] += step / 2;
      }
      at += leg.s.length;
    }
    return kept.includes(1) ? { w, keep: (i: number) => kept[i] === 1 } : null;
  }

  const whole = weigh(() => true);
  if (!whole) return null;
  const ascent = weigh(climbs);
  return {
    ...(ascent ?? whole),
    wholeW: whole.w,
    what: ascent ? 'ascent' : 'route',
    lon: join(({ lon }) => lon),
    lat: join(({ lat }) => lat),
    h: join(({ h }) => h),
    slope: join(({ slope }) => slope),
    aspect: join(({ aspect }) => aspect),
    s: join(({ s }) => s),
  };
}
