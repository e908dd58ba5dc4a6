// The numbers of one leg: length, climb, steepness, snow, danger and time.
import { isRide, SKI_DOWN } from '../document/modes.ts';
import type { LegRef, Mode } from '../document/types.ts';
import { profileStats } from '../line/profile-stats.ts';
import { PACE } from './pace.ts';
import { STEEP_M, sustained } from './sustained.ts';

/** One value a sample, NaN where unknown. */
type Channel = ArrayLike<number>;

/** A leg read along the ground. */
export interface SampledLeg {
  readonly mode: Mode;
  /** Metres along the leg, and above the sea. */
  readonly s: Channel;
  readonly h: Channel;
  /** Steepness of the ground itself, in degrees. */
  readonly slope?: Channel;
  /** Metres of snow, and of new snow. */
  readonly depth?: Channel;
  readonly powder?: Channel;
  /** 0 to 1: avalanches that the leg itself may release, and those from above. */
  readonly avyOn?: Channel;
  readonly avyUnder?: Channel;
  readonly ref?: LegRef;
  /** Travelled out and back again. */
  readonly back?: boolean;
}

export interface LegStatsRecord {
  readonly mode: Mode;
  /** Metres; both ways of a leg there and back. */
  readonly length: number;
  readonly up: number;
  readonly down: number;
  /** Share of samples with a height. */
  readonly coverage: number;
  readonly hmin: number;
  readonly hmax: number;
  /** Degrees that the ground below it holds over 20 m. */
  readonly steepTerrain: number;
  /** Shares of the length on ground of at least 30 and 35 degrees. */
  readonly over30: number;
  readonly over35: number;
  /** Means in metres. */
  readonly depth: number;
  readonly powder: number;
  readonly avyOn: number;
  readonly avyUnder: number;
  readonly avyOnShare: number;
  readonly avyUnderShare: number;
  readonly back: boolean;
  readonly ref: LegRef | null;
  /** Metres of the track itself with its turns, and the share of the leg that needs them. */
  readonly walked: number;
  readonly switchbacks: number;
  /** At a pace of its own: for the times that people read, see `legTimes`. */
  readonly seconds: number;
}

const SWITCHBACK_WINDOW_M = 30;
const TRANSIT_M_PER_S = 8;
const EXPOSED = 0.5;

function finite(values: Channel = []): number[] {
  return Array.from(values).filter(Number.isFinite);
}

const mean = (values: readonly number[]) =>
  values.reduce((sum, value) => sum + value, 0) / values.length;

export function greatest(values: Channel | undefined): number {
  const known = finite(values);
  return known.length ? Math.max(...known) : Number.NaN;
}

/** Share of the length whose samples reach `least`; each stretch is judged by its end. */
function shareAbove(values: Channel | undefined, s: Channel, least: number): number {
  let known = 0;
  let above = 0;
  for (let i = 1; i < (values?.length ?? 0); i++) {
    const value = values![i]!;
    if (!Number.isFinite(value)) continue;
    const step = s[i]! - s[i - 1]!;
    known += step;
    if (value >= least) above += step;
  }
  return above / known;
}

type Heights = Pick<LegStatsRecord, 'up' | 'down' | 'coverage' | 'hmin' | 'hmax'>;

const NO_HEIGHTS: Heights = {
  up: 0,
  down: 0,
  coverage: 0,
  hmin: Number.NaN,
  hmax: Number.NaN,
};

/** Between two stations only their heights count: the ground below a cable says nothing of the ride. */
function ride(h: Channel): Heights {
  const heights = finite(h);
  if (heights.length < 2) return NO_HEIGHTS;
  const first = heights[0]!;
  const last = heights.at(-1)!;
  return {
    ...NO_HEIGHTS,
    up: Math.max(0, last - first),
    down: Math.max(0, first - last),
    coverage: 1,
    hmin: Math.min(first, last),
    hmax: Math.max(first, last),
  };
}

function ownPower({ h, s }: SampledLeg): Heights {
  const { coverage, up, down, minH: hmin, maxH: hmax, valid } = profileStats(h, s);
  if (valid < 2) return { ...NO_HEIGHTS, coverage };
  // What was too little to count at the leg's end: a tour of many legs would lose it at each.
  const rest = coverage === 1 ? h[h.length - 1]! - h[0]! - (up - down) : 0;
  return { up: up + Math.max(0, rest), down: down + Math.max(0, -rest), coverage, hmin, hmax };
}

/** Where a slope is steeper than a skin track should be, the track winds. */
function windingTrack({ s, h }: SampledLeg): { walked: number; winding: number } {
  const comfortable = Math.tan((PACE.skinIdeal * Math.PI) / 180);
  let walked = 0;
  let winding = 0;
  for (let i = 0; i < s.length - 1; ) {
    let end = i + 1;
    while (end < s.length - 1 && s[end]! - s[i]! < SWITCHBACK_WINDOW_M) end++;
    const run = s[end]! - s[i]!;
    const rise = h[end]! - h[i]!;
    if (rise / run > comfortable && Number.isFinite(rise)) {
      walked += (rise / comfortable) * (1 + PACE.kick);
      winding += run;
    } else walked += run;
    i = end;
  }
  return { walked, winding };
}

/** A unit of effort is a kilometre or 100 m of height; each mode does so many an hour. */
export function legSeconds(
  leg: Pick<LegStatsRecord, 'mode' | 'length' | 'up' | 'down'> &
    Partial<Pick<LegStatsRecord, 'walked' | 'back' | 'ref'>>,
): number {
  const { mode, length, up, down, back, ref } = leg;
  if (mode === 'lift') {
    const type = ref?.kind === 'lift' && 'type' in ref ? ref.type : undefined;
    const speed = (type && Object.hasOwn(PACE.lift, type) && PACE.lift[type]) || 4;
    return back ? 0 : length / speed + PACE.liftWaitMin * 60;
  }
  if (mode === 'transit') return length / TRANSIT_M_PER_S;
  const km = ((mode === 'skin' ? leg.walked : undefined) ?? length) / 1000;
  const unitsPerHour = mode === 'unknown' ? 4 : PACE[mode];
  const hours = SKI_DOWN.has(mode)
    ? (km + down / 100) / unitsPerHour + up / 100 / PACE.skin
    : (km + up / 100) / unitsPerHour + down / 100 / (unitsPerHour * 2.5);
  return hours * 3600;
}

export function legStats(leg: SampledLeg): LegStatsRecord {
  const { mode, s, h, ref, back = false } = leg;
  const heights = isRide(leg) ? ride(h) : ownPower(leg);
  const oneWay = s.length ? s[s.length - 1]! - s[0]! : 0;
  // A road already winds up the slope.
  const winds = mode === 'skin' && s.length > 1 && ref?.kind !== 'road';
  const track = winds ? windingTrack(leg) : { walked: oneWay, winding: 0 };
  const ways = back ? 2 : 1;
  const both = heights.up + heights.down;
  const stats = {
    mode,
    ...heights,
    ...(back ? { up: both, down: both } : {}),
    length: oneWay * ways,
    steepTerrain: sustained(leg.slope ?? [], s, STEEP_M),
    over30: shareAbove(leg.slope, s, 30),
    over35: shareAbove(leg.slope, s, 35),
    depth: mean(finite(leg.depth)),
    powder: mean(finite(leg.powder)),
    avyOn: greatest(leg.avyOn),
    avyUnder: greatest(leg.avyUnder),
    avyOnShare: shareAbove(leg.avyOn, s, EXPOSED),
    avyUnderShare: shareAbove(leg.avyUnder, s, EXPOSED),
    back,
    ref: ref ?? null,
    walked: track.walked * ways,
    switchbacks: oneWay ? track.winding / oneWay : 0,
  };
  return { ...stats, seconds: legSeconds(stats) };
}
