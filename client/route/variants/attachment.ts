// Where a variant leaves the main line, and where it joins it again.
import type { LonLat } from '../../geo/lon-lat.ts';
import {
  projectOnRoute,
  type RouteProfile,
  type RouteProjection,
  sampleBefore,
} from '../bends/route-profile.ts';
import { isRide, SKI_DOWN } from '../document/modes.ts';
import type { Mode } from '../document/types.ts';
import { distM } from '../line/distance.ts';
import { placeAt, type RoutePlace, routeTops } from './main-line.ts';
import { edgeOnPass, type PaintedEnd, passesNear, touchedPasses } from './passes.ts';
import type { VariantNumbers } from './variant-rules.ts';

export interface Attaching {
  readonly main: RouteProfile;
  readonly rules: VariantNumbers;
  /** Another way down; else another way up. */
  readonly isDescent: boolean;
  /** Metres along the main line to its highest point. */
  readonly topS: number;
  /** The pass that fits may be so many metres farther away than another. */
  readonly slackM: number;
  /** Where the person put the end that decides: a descent's start, an approach's end. */
  readonly byHand?: LonLat;
}

/** Metres: places this close along the main line are one. */
const SAME_M = 1;
/** How far from the main line the person's own place may lie. */
const HAND_REACH_M = 60;
const ROUNDING_M = 1e-6;

/** A descent leaves and joins the way down, an approach the way up. */
export const fits = (
  { isDescent, topS }: Pick<Attaching, 'isDescent' | 'topS'>,
  { s }: Pick<RoutePlace, 's'>,
): boolean => (isDescent ? s >= topS - SAME_M : s <= topS + SAME_M);

const UP: ReadonlySet<Mode> = new Set<Mode>(['skin', 'boot', 'lift']);

/** On a way up or down as the paint is, whichever top that belongs to. */
function isAlike({ main, rules, isDescent }: Attaching, { s }: RoutePlace): boolean {
  const [modes, before, after] = isDescent ? [SKI_DOWN, 0, rules.PASS_M] : [UP, rules.PASS_M, 0];
  return main.legs.some(({ a, b, mode }) => modes.has(mode) && s >= a - before && s <= b + after);
}

/**
 * The passes that an end of the paint may mean: those that it touches, or else the nearest one. If none of
 * them leads its way, also the nearest that does: it may have been dragged away from under the paint.
 */
function passesFor(
  attaching: Attaching,
  touched: readonly RouteProjection[],
  at: LonLat,
  after = 0,
): readonly RouteProjection[] {
  const { main, isDescent, topS, slackM } = attaching;
  if (touched.some((pass) => isAlike(attaching, pass))) return touched;
  const top = sampleBefore(main.s, topS);
  const first = sampleBefore(main.s, after);
  const last = main.n - 1;
  const nearest = touched.length ? null : projectOnRoute(main, at, [first, last]);
  const passes = nearest ? [nearest] : touched;
  const fitting = projectOnRoute(main, at, isDescent ? [Math.max(first, top), last] : [first, top]);
  const leastM = Math.min(...passes.map(({ d }) => d));
  return fitting && fitting.d <= leastM + slackM ? [...passes, fitting] : passes;
}

/** The nearest pass beyond `after` metres; one on the wrong side of the top counts as farther away. */
function bestPass(
  attaching: Attaching,
  passes: readonly RouteProjection[],
  after = Number.NEGATIVE_INFINITY,
): RouteProjection | null {
  let best: RouteProjection | null = null;
  let least = Infinity;
  for (const pass of passes) {
    const score = pass.d + (fits(attaching, pass) ? 0 : attaching.slackM);
    if (pass.s <= after || score >= least) continue;
    best = pass;
    least = score;
  }
  return best;
}

/** Where the paint leaves a pass. Near the top that may be nearer on the other side of it. */
function edgeOn(attaching: Attaching, pass: RouteProjection, end: PaintedEnd): RouteProjection {
  const edge = edgeOnPass(attaching.main, pass, end);
  return fits(attaching, pass) && !fits(attaching, edge) ? pass : edge;
}

/** Whether no other pass would be chosen for an end that lies at a place of the main line. */
export function isWhereItBelongs(attaching: Attaching, { s, ll }: RoutePlace): boolean {
  const place = { s, ll, d: 0, i: sampleBefore(attaching.main.s, s) };
  return bestPass(attaching, passesFor(attaching, [place], ll)) === place;
}

export interface VariantStart {
  /** The first sample of the paint, and the brush's radius there in metres. */
  readonly first: LonLat;
  readonly radius: number;
  /** Null where the paint starts off the main line. */
  readonly end: PaintedEnd | null;
  /** The greatest height of the paint near where it leaves the main line. */
  readonly height: number;
  /** It left the main line before, and still does wherever that is now. */
  readonly isHeld: boolean;
}

export function findSplit(
  attaching: Attaching,
  { first, radius, end, height, isHeld }: VariantStart,
): { place: RoutePlace | null; isTop: boolean } {
  const { main, rules, isDescent, topS, byHand } = attaching;
  if (isDescent && byHand) {
    const passes = passesFor(attaching, passesNear(main, byHand, HAND_REACH_M), byHand);
    return { place: bestPass(attaching, passes), isTop: false };
  }
  let place: RoutePlace | null = isHeld
    ? bestPass(attaching, passesFor(attaching, [], first))
    : null;
  if (end) {
    const passes = passesFor(attaching, touchedPasses(main, end), end.edge);
    place = edgeOn(attaching, bestPass(attaching, passes)!, end);
  }
  if (!isDescent) return { place, isTop: false };
  if (end && place && place.s >= topS - SAME_M) {
    return { place: withoutClimb(attaching, place, height), isTop: false };
  }
  const top = nearestTop(main, first, Math.max(rules.TOP_FACTOR * radius, rules.TOP_MIN_M));
  return { place: top ?? place, isTop: Boolean(top) };
}

function nearestTop(main: RouteProfile, at: LonLat, reach: number): RoutePlace | null {
  let best: RoutePlace | null = null;
  let nearest = reach;
  for (const top of routeTops(main)) {
    const d = distM(...top.ll, ...at);
    if (d > nearest) continue;
    best = top;
    nearest = d;
  }
  return best;
}

/** Back up the main line to about the height that the paint begins with. */
function withoutClimb(
  { main, rules, topS }: Attaching,
  split: RoutePlace,
  height: number,
): RoutePlace {
  const { s, h } = main;
  const isLow = (i: number) => height - h[i]! > rules.SPLIT_CLIMB_M;
  let i = sampleBefore(s, split.s);
  if (s[i]! < split.s && i < main.n - 1) i++;
  if (!isLow(i)) return split;
  while (isLow(i) && s[i]! > topS && split.s - s[i]! < rules.SPLIT_BACK_M) i--;
  const isHighEnough = height - h[i]! <= rules.SPLIT_CLIMB_M || s[i]! <= topS;
  return isHighEnough ? placeAt(main, i) : split;
}

export interface VariantEnd {
  /** The last sample of the paint. */
  readonly last: LonLat;
  /** Null where the paint ends off the main line. */
  readonly end: PaintedEnd | null;
  /** The person's word on whether the variant comes back to the main line. */
  readonly returns?: boolean;
  /** It came back to the main line before, and still does wherever that is now. */
  readonly isHeld: boolean;
}

export function findJoin(
  attaching: Attaching,
  split: RoutePlace | null,
  { last, end, returns, isHeld }: VariantEnd,
): RoutePlace | null {
  if (returns === false) return null;
  const { main, isDescent, byHand } = attaching;
  const after = split ? split.s + SAME_M : Number.NEGATIVE_INFINITY;
  let join: RoutePlace | null = null;
  if (!isDescent && byHand) {
    const passes = passesFor(attaching, passesNear(main, byHand, HAND_REACH_M), byHand);
    join = bestPass(attaching, passes, after);
  } else if (end) {
    const touched = touchedPasses(main, end);
    const passes = touched.length ? passesFor(attaching, touched, end.edge) : [];
    const beyond = passes.filter(({ s }) => s > after);
    const pass = beyond.sort((a, b) => a.s - b.s)[0];
    const edge = pass && edgeOn(attaching, pass, end);
    join = (edge && edge.s > after ? edge : pass) ?? null;
  }
  if (join || !(returns || isHeld)) return join;
  return bestPass(attaching, passesFor(attaching, [], last, after), after);
}

/**
 * A ride is left and joined at its stations: left at its far end and joined at its near one where that
 * is within `reach` metres, else (`isOther`) at the other.
 */
export function atStation(
  main: RouteProfile,
  place: RoutePlace,
  side: 'from' | 'to',
  reach: number,
): { place: RoutePlace; isOther: boolean } {
  const ride = main.legs.find(
    (leg) => isRide(leg) && place.s >= leg.a - ROUNDING_M && place.s <= leg.b + ROUNDING_M,
  );
  if (!ride) return { place, isOther: false };
  const [wanted, other] = side === 'from' ? [ride.i1, ride.i0] : [ride.i0, ride.i1];
  const isOther = Math.abs(main.s[wanted]! - place.s) > reach;
  return { place: placeAt(main, isOther ? other : wanted), isOther };
}
