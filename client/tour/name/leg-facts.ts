// What the name and the difficulty of a tour need to know of one leg. Each angle is one that the leg holds for
// a while; none comes from a single sample.
import type { LonLat } from '../../geo/lon-lat.ts';
import { isRide } from '../../route/document/modes.ts';
import type { LegStatsRecord, SampledLeg } from '../../route/stats/leg-stats.ts';
import { sustained } from '../../route/stats/sustained.ts';

type Channel = ArrayLike<number>;

/** Metres over which the track's angle is smoothed, and its long pitches are judged. */
const TRACK_SMOOTH_M = 50;
const TRACK_SUSTAIN_M = 100;
/** Share of the smoothing that a window must reach. */
const LEAST_WINDOW = 0.8;
const EXPOSED = 0.5;
const DEG = 180 / Math.PI;

/** Of the track itself, whatever the ground beside it; degrees and metres, NaN where unknown. */
export interface TrackFacts {
  /** Held over 40 m and over 100 m. */
  readonly lineSteep: number;
  readonly trackSustained100: number;
  /** Height walked at 40 and at 35 degrees or steeper. */
  readonly vert40: number;
  readonly vert35: number;
}

export interface LegFacts extends TrackFacts {
  /** Share of its ground that is known. */
  readonly coverage: number;
  readonly length: number;
  readonly up: number;
  readonly down: number;
  readonly hStart: number;
  readonly hEnd: number;
  readonly hTop: number;
  readonly top: LonLat | null;
  /** Held by the ground. */
  readonly steep: number;
  /** Metres of bootpack. */
  readonly bootM: number;
  readonly avyExposed: boolean;
  /** A danger level on this leg. */
  readonly avyDanger?: number;
  /** Told from coarser ground than there is. */
  readonly isRough: boolean;
}

/** A sampled leg with its places and its numbers. */
export interface MeasuredLeg extends SampledLeg {
  readonly lon?: Channel;
  readonly lat?: Channel;
  readonly isRough?: boolean;
  readonly stats: LegStatsRecord;
}

const NO_TRACK: TrackFacts = {
  lineSteep: Number.NaN,
  trackSustained100: Number.NaN,
  vert40: 0,
  vert35: 0,
};

const angleOf = (rise: number, run: number): number => Math.atan2(Math.abs(rise), run) * DEG;

/** The track's own angle at each sample, from heights without a gap between. */
function trackAngles(h: Channel, s: Channel, smoothM: number): Float64Array {
  const last = h.length - 1;
  const least = LEAST_WINDOW * smoothM;
  const angles = new Float64Array(h.length).fill(Number.NaN);
  for (let from = 0; from <= last; from++) {
    if (!Number.isFinite(h[from])) continue;
    let to = from;
    while (to < last && Number.isFinite(h[to + 1])) to++;
    const length = s[to]! - s[from]!;
    if (length >= least) {
      for (let k = from; k <= to; k++) {
        let [lo, hi] = [k, k];
        while (lo > from && s[k]! - s[lo - 1]! <= smoothM / 2) lo--;
        while (hi < to && s[hi + 1]! - s[k]! <= smoothM / 2) hi++;
        while (lo > from && s[hi]! - s[lo]! < least) lo--;
        while (hi < to && s[hi]! - s[lo]! < least) hi++;
        const run = s[hi]! - s[lo]!;
        if (run >= least) angles[k] = angleOf(h[hi]! - h[lo]!, run);
      }
    } else if (length > 0 && from === 0 && to === last) {
      angles.fill(angleOf(h[to]! - h[from]!, length));
    }
    from = to;
  }
  return angles;
}

export function trackProfile(h: Channel, s: Channel, smoothM = TRACK_SMOOTH_M): TrackFacts {
  const last = h.length - 1;
  if (last < 1 || s.length !== h.length) return NO_TRACK;
  const angles = trackAngles(h, s, smoothM);
  let [vert40, vert35] = [0, 0];
  for (let i = 1; i <= last; i++) {
    const known = [angles[i - 1]!, angles[i]!].filter(Number.isFinite);
    const climb = Math.abs(h[i]! - h[i - 1]!);
    if (!known.length || !Number.isFinite(climb)) continue;
    const angle = known.reduce((sum, each) => sum + each, 0) / known.length;
    if (angle >= 40) vert40 += climb;
    if (angle >= 35) vert35 += climb;
  }
  const isLong = s[last]! - s[0]! >= TRACK_SUSTAIN_M;
  return {
    lineSteep: sustained(angles, s),
    trackSustained100: isLong ? sustained(angles, s, TRACK_SUSTAIN_M) : Number.NaN,
    vert40,
    vert35,
  };
}

export function legFacts(leg: MeasuredLeg): LegFacts {
  const { mode, s, h, slope, lon, lat, stats } = leg;
  const heights = Array.from(h);
  const known = heights.filter(Number.isFinite);
  const hTop = known.length ? Math.max(...known) : Number.NaN;
  const at = heights.indexOf(hTop);
  const { coverage, length, up, down, avyOn, avyUnder, avyOnShare, avyUnderShare } = stats;
  return {
    coverage,
    length,
    up,
    down,
    hStart: known[0] ?? Number.NaN,
    hEnd: known.at(-1) ?? Number.NaN,
    hTop,
    top: at >= 0 && lon && lat ? [lon[at]!, lat[at]!] : null,
    steep: isRide(leg) || !slope ? Number.NaN : sustained(slope, s),
    ...(isRide(leg) ? NO_TRACK : trackProfile(h, s)),
    bootM: mode === 'boot' ? up || length : 0,
    isRough: leg.isRough === true,
    avyExposed: avyOnShare > 0 || avyUnderShare > 0 || avyOn >= EXPOSED || avyUnder >= EXPOSED,
  };
}
