// Cuts the main line where a variant leaves or joins it, and heals it where none does any more.
import type { LonLat } from '../../geo/lon-lat.ts';
import type { RouteProfile } from '../bends/route-profile.ts';
import { joinLegs, nodesInUse, splitLeg } from '../document/edit.ts';
import { isRide } from '../document/modes.ts';
import { isNode, legs, nodeById } from '../document/read.ts';
import type { MapId, TourDocument, TourFeature, TourLeg } from '../document/types.ts';
import { distM, metresAlong } from '../line/distance.ts';
import { project } from '../line/polyline.ts';
import type { RoutePlace } from './main-line.ts';
import { VAR } from './variant-rules.ts';

export interface MainCut {
  readonly node: string;
  /** A leg was cut in two for it. */
  readonly cut: boolean;
}

/**
 * A node of the main line at a place on it. Rides are never cut: a variant leaves them at the station
 * behind and joins them at the one ahead. `main` is the document's own: where the line passes a place
 * twice, only the metres along it tell which leg is meant. Null without a main line.
 */
export function cutMainAt(
  document: TourDocument,
  main: RouteProfile,
  { s, ll }: RoutePlace,
  { minM = VAR.CUT_MIN_M, side }: { minM?: number; side?: 'from' | 'to' } = {},
): MainCut | null {
  const id = (main.legs.find(({ b }) => s <= b) ?? main.legs.at(-1))?.id;
  const leg = legs(document, 'main').find((each) => each.id === id);
  const line = leg?.geometry.coordinates ?? [];
  const place = project(line, ll);
  if (!leg || !place) return null;
  const { i: seg, t, at } = place;
  const along = metresAlong(line);
  const before = along[seg]! + t * (along[seg + 1]! - along[seg]!);
  const after = along.at(-1)! - before;
  const { from, to, back } = leg.properties;
  const nearerEnd = before <= after ? from : to;
  if (Math.min(before, after) < minM) return { node: nearerEnd, cut: false };
  if (isRide(leg.properties) || back) {
    return { node: side ? leg.properties[side] : nearerEnd, cut: false };
  }
  const { node } = splitLeg(document, leg.id, seg, vertexNear(leg, seg, at) ?? at)!;
  return { node, cut: true };
}

/** The search chose the vertices; the chord between two may cross a dip that the route never sees. */
function vertexNear({ geometry }: TourLeg, seg: number, at: LonLat): LonLat | undefined {
  const line = geometry.coordinates;
  const [toA, toB] = [distM(...line[seg]!, ...at), distM(...line[seg + 1]!, ...at)];
  const vertex = toA <= toB ? seg : seg + 1;
  const isInner = vertex > 0 && vertex < line.length - 1;
  return isInner && Math.min(toA, toB) <= VAR.CUT_VERTEX_M ? line[vertex] : undefined;
}

/** Joins the halves of cut legs again, but not at the nodes to keep. Answers how often. */
export function healCuts(document: TourDocument, keep: ReadonlySet<string> = new Set()): number {
  const main = legs(document, 'main');
  let healed = 0;
  for (let i = main.length - 1; i > 0; i--) {
    const [a, b] = [main[i - 1]!, main[i]!];
    if (!areHalves(a, b) || keep.has(b.properties.from)) continue;
    const joint = nodeById(document, b.properties.from);
    const meeting = legs(document).filter(({ properties: { from, to } }) => {
      return from === joint?.id || to === joint?.id;
    });
    if (!joint || !isUnnamedDecision(joint) || meeting.length > 2) continue;
    joinLegs(document, a.id, b.id);
    healed++;
  }
  return healed;
}

const refId = ({ properties: { ref } }: TourLeg): MapId | undefined =>
  ref && 'id' in ref ? ref.id : undefined;

const areHalves = (a: TourLeg, b: TourLeg): boolean =>
  b.properties.cut === true &&
  a.properties.to === b.properties.from &&
  !a.properties.back &&
  !b.properties.back &&
  refId(a) === refId(b) &&
  (['mode', 'by', 'after'] as const).every((key) => a.properties[key] === b.properties[key]);

const isUnnamedDecision = (feature: TourFeature): boolean =>
  isNode(feature) && feature.properties.kind === 'decision' && !feature.properties.name;

/** Takes away the nodes of cuts that healed, and of variants that moved. */
export function pruneDecisions(document: TourDocument): void {
  const inUse = nodesInUse(document);
  document.features = document.features.filter(
    (feature) => !isUnnamedDecision(feature) || inUse.has(String(feature.id)),
  );
}

/** The lifts between split and join: a variant that rode them as well would be none. */
export function replacedLifts(
  document: TourDocument,
  main: RouteProfile,
  split: Pick<RoutePlace, 's'> | null,
  join: Pick<RoutePlace, 's'> | null,
): Set<MapId> {
  const [from, to] = [split?.s ?? Number.NEGATIVE_INFINITY, join?.s ?? Infinity];
  const replaced = new Set(
    main.legs
      .filter(({ mode, a, b }) => mode === 'lift' && (a + b) / 2 > from && (a + b) / 2 < to)
      .map(({ id }) => id),
  );
  const ridden = legs(document, 'main').filter(({ id }) => replaced.has(id));
  return new Set(ridden.map(refId).filter((id) => id !== undefined));
}
