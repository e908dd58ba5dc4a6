// Gives a tour its title from its route: what kind of day it is, its shape, where it starts and ends, what it
// leads to, and how hard it is.
import { t } from '../../core/language/i18n.ts';
import { HUMAN_UP, isRide, SKI_DOWN } from '../../route/document/modes.ts';
import { legs as legsOf, nodeById } from '../../route/document/read.ts';
import { setTitle, titleIsAuto } from '../../route/document/title.ts';
import type { TourDocument, TourLeg } from '../../route/document/types.ts';
import { distM } from '../../route/line/distance.ts';
import { groundShare, isGroundKnown } from '../../route/stats/tour-time.ts';
import { coveredShare } from './covered-share.ts';
import { type Decide, decider, type NameSides } from './decisions.ts';
import { type TourKind, tourDifficulty } from './difficulty.ts';
import { endsOf, endsOn, type NamedRoute, objectiveOf, type RouteEnds } from './ends.ts';
import { explain } from './explain.ts';
import type { NamedPlace } from './labels.ts';
import type { LegFacts } from './leg-facts.ts';
import { placeAround } from './near-places.ts';
import { estimate, type NamerLeg, readLeg, sum, type Totals, totalsOf } from './route-legs.ts';
import { type TitleParts, type TourEnd, type TourShape, titleOf } from './title.ts';

export const UNTITLED = 'Untitled tour';

/** Metres, shares and degrees at which a route becomes another kind or shape. */
const LIMITS = {
  ownMin: 250,
  ownShare: 0.35,
  liftMin: 100,
  freeDown: 150,
  freeShare: 0.5,
  backShare: 0.45,
  loopFrac: 0.06,
  loopMin: 120,
  loopMax: 400,
  loopLenMin: 600,
  retraceM: 50,
  retraceFrac: 0.75,
};

export interface NameOptions {
  /** Of the main line's legs, in their order or by their ids. */
  readonly facts?: readonly LegFacts[] | ReadonlyMap<string, LegFacts>;
  readonly places?: readonly NamedPlace[];
  /** The last answer for the same tour. */
  readonly prev?: TourNameResult | null;
  readonly avyDanger?: number;
  /** False while dangerous slopes may yet be found along it: then nobody is told that it is easy. */
  readonly isSearched?: boolean;
}

export interface TourNameResult
  extends Pick<TitleParts, 'start' | 'finish' | 'objective' | 'near' | 'level'> {
  readonly title: string;
  /** Why; several lines. */
  readonly tip: string;
  readonly kind: TourKind | null;
  readonly shape: TourShape | null;
  readonly area: string | null;
  readonly at: string;
  readonly sides: NameSides;
  /** Judged from lengths. */
  readonly approx: boolean;
  /** Nothing is drawn. */
  readonly empty: boolean;
}

const nothingDrawn = (): Omit<TourNameResult, 'sides'> => ({
  title: UNTITLED,
  tip: t('Nothing drawn yet. The name is made from the route once there is one.'),
  kind: null,
  shape: null,
  level: null,
  start: null,
  finish: null,
  objective: null,
  near: null,
  area: null,
  at: '',
  approx: false,
  empty: true,
});

const shareOf = (part: number, other: number, none: number): number =>
  part + other > 0 ? part / (part + other) : none;

function kindOf(legs: readonly NamerLeg[], totals: Totals, decide: Decide): TourKind {
  const { own, lift, off, piste } = totals;
  const modes = new Set(legs.map(({ mode }) => mode));
  const isOnFoot = !(['skin', 'ski', 'piste', 'lift', 'boot'] as const).some((mode) =>
    modes.has(mode),
  );
  if (isOnFoot && modes.has('walk')) return 'walk';
  if (
    decide('own', own, LIMITS.ownMin, 40) &&
    (lift < 1 || decide('share', shareOf(own, lift, 1), LIMITS.ownShare, 0.05))
  ) {
    return 'tour';
  }
  if (lift >= LIMITS.liftMin) {
    const isFree =
      decide('freeDown', off, LIMITS.freeDown, 30) &&
      decide('freeShare', shareOf(off, piste, 0), LIMITS.freeShare, 0.07);
    return isFree ? 'freeride' : 'piste';
  }
  if (piste > 0 && piste >= off) return 'piste';
  return own > 0 || off > 0 ? 'tour' : 'route';
}

/** Length that is travelled twice: legs there and back, and descents along the way up. */
function retraced(legs: readonly NamerLeg[], isClosed: boolean): number {
  const backs = sum(
    legs.filter(({ back }) => back),
    ({ once }) => once,
  );
  const climbs = legs.filter(({ mode, back }) => HUMAN_UP.has(mode) && !back);
  if (!isClosed || !climbs.length) return backs;
  const lines = climbs.map(({ line }) => line);
  const descents = legs.filter(
    ({ mode, back, line }) =>
      SKI_DOWN.has(mode) &&
      !back &&
      coveredShare(line, lines, LIMITS.retraceM) >= LIMITS.retraceFrac,
  );
  return backs + sum(descents, ({ once }) => once);
}

/** `chord` is the distance between both ends. */
function shapeOf(
  legs: readonly NamerLeg[],
  { kind, length, chord }: { kind: TourKind; length: number; chord: number },
  decide: Decide,
): TourShape {
  /** Up to which they are one place. */
  const tol = Math.min(LIMITS.loopMax, Math.max(LIMITS.loopMin, LIMITS.loopFrac * length));
  const isClosed = length >= LIMITS.loopLenMin && decide('loop', tol - chord, 0, 0.2 * tol);
  const retShare = length ? retraced(legs, isClosed) / length : 0;
  const canRetrace = kind === 'tour' || kind === 'walk';
  const isBack = isClosed && canRetrace && decide('back', retShare, LIMITS.backShare, 0.05);
  if (isBack) return 'back';
  return isClosed ? 'loop' : 'oneway';
}

const isAreaOrNone = (end: TourEnd | null) => !end || end.kind === 'area';

/** A freeride whose ends are named by their ski area alone is placed at it. */
function atArea(
  { kind, area }: NamedRoute,
  ends: RouteEnds,
  endsOnObjective: boolean,
): RouteEnds & { readonly at: string } {
  const { start, finish } = ends;
  const isPlaced = kind === 'freeride' && area && isAreaOrNone(start) && isAreaOrNone(finish);
  if (!isPlaced) return { ...ends, at: '' };
  if (endsOnObjective) return { start: start ?? finish, finish: null, at: '' };
  return { start: null, finish: null, at: area };
}

export function nameTour(
  document: TourDocument,
  { facts, places = [], prev, avyDanger, isSearched = true }: NameOptions = {},
): TourNameResult {
  const drawn = legsOf(document, 'main');
  const sides: NameSides = {};
  if (!drawn.length) return { ...nothingDrawn(), sides };

  const factsOf = (leg: TourLeg, i: number) =>
    facts instanceof Map ? facts.get(leg.id) : (facts as readonly LegFacts[] | undefined)?.[i];
  const legs = drawn.map((leg, i) => readLeg(leg, factsOf(leg, i)));
  const approx = estimate(legs);
  const totals = totalsOf(legs);
  const decide = decider(prev?.sides ?? {}, sides);
  const kind = kindOf(legs, totals, decide);

  const [first, last] = [legs[0]!, legs.at(-1)!];
  const startAt = first.line[0]!;
  const endAt = last.back ? last.line[0]! : last.line.at(-1)!;
  const endNode = last.back ? last.from : last.to;
  const chord = first.from === endNode ? 0 : distM(...startAt, ...endAt);
  const shape = shapeOf(legs, { kind, length: totals.length, chord }, decide);

  const area = totals.areas.length === 1 ? totals.areas[0]![1] : '';
  const route: NamedRoute = {
    legs,
    kind,
    shape,
    totals,
    area,
    startAt,
    endAt,
    startNode: first.from,
    endNode,
    places,
    node: (id) => nodeById(document, id),
  };
  const ends = endsOf(route);
  const highest = objectiveOf(route);
  const found = highest?.objective.label === ends.start?.label ? null : highest;
  const objective = found?.objective ?? null;
  const endsOnObjective = endsOn(route, ends, found);
  const { start, finish, at } = atArea(route, ends, endsOnObjective);

  const { own, lift } = totals;
  /** Coarse ground looks gentler: only a band from the same, finest ground may be kept. */
  const isRough = legs.some((leg) => leg.isRough);
  /** An easy part says nothing of the rest. */
  const isWhole = isGroundKnown(groundShare(legs.filter((leg) => !isRide(leg))));
  const rated = tourDifficulty(legs, {
    kind,
    totalAsc: own + lift,
    prevIdx: isRough ? undefined : prev?.sides.band,
    ...(avyDanger !== undefined && { avyDanger }),
  });
  const isEarly = !isSearched && rated?.word === 'easy';
  const level = isWhole && !isEarly ? rated : null;
  if (level && !isRough) sides.band = level.index;

  const isNamed = start || finish || objective || at || (kind === 'piste' && totals.areas.length);
  const near = isNamed ? null : (placeAround(places, startAt) ?? placeAround(places, endAt));
  const parts: TitleParts = {
    kind,
    shape,
    start,
    finish,
    objective,
    near,
    area,
    at,
    areas: totals.areas,
    endsOnObjective,
    level,
  };
  const tip = explain(parts, {
    totals,
    chord,
    ownShare: shareOf(own, lift, 1),
    offShare: shareOf(totals.off, totals.piste, 0),
    approx,
  });
  return { ...parts, title: titleOf(parts), tip, sides, approx, empty: false };
}

/** Null for a title that a person typed, which stays. */
export function nameDoc(document: TourDocument, options?: NameOptions): TourNameResult | null {
  if (!titleIsAuto(document)) return null;
  const named = nameTour(document, options);
  setTitle(document, named.empty ? '' : named.title, true);
  return named;
}
