// Where a route starts and ends, and what it leads to, by name.
import type { LonLat } from '../../geo/lon-lat.ts';
import type { TourNode } from '../../route/document/types.ts';
import { distM } from '../../route/line/distance.ts';
import type { TourKind } from './difficulty.ts';
import { cleanName, eleOf, isStop, type NamedPlace, stopLabel } from './labels.ts';
import { objectNear, topObjective } from './near-places.ts';
import type { NamerLeg, Totals } from './route-legs.ts';
import type { TourEnd, TourObjective, TourShape } from './title.ts';

/** Metres that one walks to a lift or piste, which still names the end. */
const TO_LIFT_M = 200;
/** Pistes often have but a number. */
const SPOKEN = /\p{L}{3}/u;
/** Metres from its objective at which a route ends on it. */
const ON_OBJECTIVE_M = 250;
/** Metres climbed from which the highest point is worth a name. */
const WORTH_A_TOP_M = 200;

export interface NamedRoute {
  readonly legs: readonly NamerLeg[];
  readonly kind: TourKind;
  readonly shape: TourShape;
  readonly totals: Totals;
  /** The only ski area, or empty. */
  readonly area: string;
  readonly startAt: LonLat;
  readonly endAt: LonLat;
  /** Ids of the points at both ends. */
  readonly startNode: string;
  readonly endNode: string;
  readonly places: readonly NamedPlace[];
  node(id: string): TourNode | undefined;
}

/** The lift or piste near the end from which the legs are given. */
function leadLeg(legs: readonly NamerLeg[]): NamerLeg | null {
  let walked = 0;
  for (const leg of legs) {
    if (leg.mode === 'lift' || leg.mode === 'piste') return leg;
    walked += leg.once;
    if (walked > TO_LIFT_M || !['skin', 'walk', 'ski', 'boot'].includes(leg.mode)) return null;
  }
  return null;
}

function endOf(
  { area, kind, node, places }: NamedRoute,
  at: LonLat,
  nodeId: string,
  lead: NamerLeg | null,
): TourEnd | null {
  const { kind: nodeKind = '', name } = node(nodeId)?.properties ?? {};
  if (name && (nodeKind === 'summit' || nodeKind === 'hut')) {
    return { label: cleanName(name), kind: nodeKind, level: 1 };
  }
  const stop = isStop(nodeKind) ? stopLabel(nodeKind, name) : '';
  if (stop) return { label: stop, kind: nodeKind, level: 1 };
  const place = objectNear(places, at);
  if (place || !lead?.ref?.name) return place;
  const isSpoken = SPOKEN.test(lead.ref.name);
  if (area && (kind === 'freeride' || kind === 'piste' || !isSpoken)) {
    return { label: area, kind: 'area', level: 3 };
  }
  return isSpoken ? { label: cleanName(lead.ref.name), kind: lead.mode, level: 3 } : null;
}

/** The stronger of two ends, the first one where both are as strong. */
const stronger = (a: TourEnd | null, b: TourEnd | null): TourEnd | null =>
  a && b ? (b.level < a.level ? b : a) : (a ?? b);

export interface RouteEnds {
  readonly start: TourEnd | null;
  readonly finish: TourEnd | null;
}

export function endsOf(route: NamedRoute): RouteEnds {
  const { legs, shape, startAt, endAt, startNode, endNode } = route;
  const start = endOf(route, startAt, startNode, leadLeg(legs));
  const end = endOf(route, endAt, endNode, leadLeg(legs.toReversed()));
  const finish = end?.kind === 'area' && start && start.kind !== 'area' ? null : end;
  if (shape !== 'oneway') {
    const both = stronger(start, finish);
    return { start: both, finish: both };
  }
  return { start, finish: start && start.label === finish?.label ? null : finish };
}

export interface FoundObjective {
  readonly objective: TourObjective;
  readonly at: LonLat;
}

/** The highest named point of a kind; the later of two as high. */
function highestNode(
  { legs, node }: NamedRoute,
  kind: string,
  skip: readonly string[] = [],
): FoundObjective | null {
  let best: TourNode | null = null;
  let bestEle = Number.NEGATIVE_INFINITY;
  for (const id of new Set(legs.flatMap(({ from, to }) => [from, to]))) {
    const here = node(id);
    if (here?.properties.kind !== kind || !here.properties.name || skip.includes(id)) continue;
    const ele = eleOf(here.properties.name) || -1;
    if (ele < bestEle) continue;
    [best, bestEle] = [here, ele];
  }
  return (
    best && {
      objective: { label: cleanName(best.properties.name), kind, via: 'node' },
      at: best.geometry.coordinates,
    }
  );
}

export function objectiveOf(route: NamedRoute): FoundObjective | null {
  const { kind, totals, places, startNode, endNode } = route;
  if (kind === 'piste') return null;
  const node = highestNode(route, 'summit') ?? highestNode(route, 'hut', [startNode, endNode]);
  const { top, hTop, own, lift } = totals;
  const isClimb = (kind === 'tour' || kind === 'freeride') && own + lift >= WORTH_A_TOP_M;
  if (node || !top || !isClimb) return node;
  const objective = topObjective(places, top, hTop);
  return objective && { objective, at: top };
}

export function endsOn(
  { shape, endAt }: NamedRoute,
  { finish }: RouteEnds,
  found: FoundObjective | null,
): boolean {
  if (!found || shape !== 'oneway') return false;
  return finish?.label === found.objective.label || distM(...endAt, ...found.at) <= ON_OBJECTIVE_M;
}
