// Changes to a tour's legs, nodes and variants. One that throws has changed nothing.
import type { LonLat } from '../../geo/lon-lat.ts';
import { freeId } from './free-id.ts';
import { isLine, rounded } from './position.ts';
import { isNode, legs, nodes, variant } from './read.ts';
import {
  MODES,
  type NodeKind,
  type TourDocument,
  type TourLeg,
  type TourVariant,
} from './types.ts';

type LegMembers = TourLeg['properties'];

interface NewNode {
  readonly lon: number;
  readonly lat: number;
  readonly kind?: NodeKind;
  readonly name?: string;
}

export function addNode(document: TourDocument, { lon, lat, kind = 'via', name }: NewNode): string {
  const id = freeId(document, 'n');
  document.features.push({
    type: 'Feature',
    id,
    geometry: { type: 'Point', coordinates: rounded([lon, lat]) },
    properties: { velmora: 'node', kind, ...(name && { name }) },
  });
  return id;
}

/**
 * Leaves out what addLeg sets itself or takes in another form, and `cut`, which comes from
 * splitLeg.
 */
type LegWishes = Partial<
  Omit<LegMembers, 'velmora' | 'anchors' | 'back' | 'break' | 'cut' | 'conn' | 'part' | 'evidence'>
>;

/** Without `from` or `to` the leg gets a node of its own there. */
export interface NewLeg extends LegWishes {
  readonly coords: readonly LonLat[];
  readonly anchors?: readonly LonLat[];
  readonly back?: boolean;
  /** Nothing joins it to the leg before. */
  readonly brk?: boolean;
}

/**
 * The three checks stand before nodeAt, which writes to the document, so that a throw leaves it as
 * it was. Ids given as `from` or `to` are not looked up: the caller must pass nodes that exist.
 */
export function addLeg(document: TourDocument, wish: NewLeg): string {
  const { coords, mode = 'unknown', variant: variantId = 'main' } = wish;
  if (!MODES.includes(mode)) throw new Error(`unknown leg mode "${mode}"`);
  if (!isLine(coords)) throw new Error('a leg needs at least two points');
  if (!variant(document, variantId)) throw new Error(`no variant "${variantId}"`);

  const line = coords.map(rounded);
  const nodeAt = ([lon, lat]: LonLat, kind: NodeKind) => addNode(document, { lon, lat, kind });
  const from = wish.from || nodeAt(line[0], legs(document).length ? 'via' : 'start');
  const to = wish.to || nodeAt(line[line.length - 1], 'via');
  const { back, brk, ref, anchors, router, note, times, t0, by, after, auto } = wish;
  const id = freeId(document, 'l');
  // Optional members are left out when falsy. `after` is compared with null because 0 is a value
  // of its own, and it is kept only along with `by`. Times without a start get a t0 of null, so
  // the two come together.
  document.features.push({
    type: 'Feature',
    id,
    geometry: { type: 'LineString', coordinates: line },
    properties: {
      velmora: 'leg',
      variant: variantId,
      from,
      to,
      mode,
      ...(back && { back }),
      ...(brk && { break: brk }),
      ...(ref && { ref }),
      ...(anchors && { anchors: anchors.map(rounded) }),
      ...(router && { router }),
      ...(note && { note }),
      ...(times && { times, t0: t0 ?? null }),
      ...(by && { by, ...(after != null && { after }), ...(auto && { auto }) }),
    },
  });
  return id;
}

export type NewVariant = Partial<Pick<TourVariant, 'name' | 'condition' | 'from' | 'to' | 'brush'>>;

/**
 * A name wins over the brush, whose letter serves as the name only while no variant has it. `from`
 * and `to` may be the same node, which makes a lap.
 */
export function addVariant(
  document: TourDocument,
  { name, condition, from, to, brush }: NewVariant = {},
): string {
  const nodeIds = new Set(nodes(document).map((node) => node.id));
  if (from && !nodeIds.has(from)) throw new Error('a variant leaves the main line at a node');
  if (to && !nodeIds.has(to)) throw new Error('unknown rejoin node');

  const { variants } = document.velmora;
  const names = new Set(variants.map((each) => each.name));
  const id = freeId(document, 'v');
  variants.push({
    id,
    name: name || (brush && !names.has(brush) ? brush : freeLetter(names, variants.length)),
    from: from || null,
    to: to || null,
    ...(condition && { condition }),
    ...(brush && { brush }),
  });
  return id;
}

/** B for the second variant and so on to Z, then A1, B1 … */
function freeLetter(taken: ReadonlySet<string>, index: number): string {
  // Index 1 gives B, 26 gives A1 and 52 gives A2. No two indices share a name, so counting on past
  // the taken ones comes to an end.
  const letter = String.fromCharCode(65 + (index % 26));
  const name = index < 26 ? letter : `${letter}${Math.floor(index / 26)}`;
  return taken.has(name) ? freeLetter(taken, index + 1) : name;
}

/** Degrees, under which two positions are one. */
const SAME = 0.000002;

const isSame = (a: LonLat, b: LonLat) =>
  Math.abs(a[0] - b[0]) < SAME && Math.abs(a[1] - b[1]) < SAME;

/** Cuts a leg at a point between its positions `seg` and `seg + 1`; none where there are no such. */
export function splitLeg(
  document: TourDocument,
  id: string,
  seg: number,
  at: LonLat,
): { node: string; leg: string } | undefined {
  const leg = legs(document).find((each) => each.id === id);
  const line = leg?.geometry.coordinates;
  if (!leg || !line?.[seg] || !line[seg + 1]) return undefined;

  const node = addNode(document, { lon: at[0], lat: at[1], kind: 'decision' });
  // A deep copy, taken while `to` is still the old end: the second half keeps that end, and the
  // halves share no nested members that a change to one would alter in both.
  const rest = structuredClone(leg);
  rest.id = freeId(document, 'l');
  // Directly behind the first half, so that legs are still listed in the order in which they are
  // travelled.
  document.features.splice(document.features.indexOf(leg) + 1, 0, rest);
  Object.assign(rest.properties, { from: node, cut: true });
  leg.properties.to = node;

  const cut = rounded(at);
  const { times } = leg.properties;
  const time = times && timeAt(cut, line, times, seg);
  // A cut on a position takes its place, so that the halves joined again are the old line.
  const headEnd = isSame(line[seg], cut) ? seg : seg + 1;
  // For positions A, B, C and a cut at B on segment 0, the head becomes A, cut and the tail cut,
  // C. Halfway between A and B nothing is replaced: A, cut and cut, B, C.
  const tailStart = isSame(line[seg + 1], cut) ? seg + 2 : seg + 1;
  setLine(leg, [...line.slice(0, headEnd), cut], times && [...times.slice(0, headEnd), time!]);
  setLine(rest, [cut, ...line.slice(tailStart)], times && [time!, ...times.slice(tailStart)]);
  return { node, leg: rest.id };
}

/**
 * Shares out the time by distance: halfway along a segment timed 0 to 100 gives 50. Plain degrees
 * will do, as only the ratio along one segment counts. Where both ends coincide with the point, 0
 * / 0 is NaN and `|| 0` picks the earlier time.
 */
function timeAt(at: LonLat, line: readonly LonLat[], times: readonly number[], seg: number) {
  const [before, after] = [line[seg], line[seg + 1]].map((end) =>
    Math.hypot(end[0] - at[0], end[1] - at[1]),
  );
  const part = before / (before + after) || 0;
  return times[seg] + part * (times[seg + 1] - times[seg]);
}

/**
 * Anchors shrink to the ends of the new line, and only on a leg that had some. `times` needs one
 * entry for each position.
 */
function setLine({ geometry, properties }: TourLeg, line: LonLat[], times?: number[]): void {
  geometry.coordinates = line;
  if (times) properties.times = times;
  if (properties.anchors) properties.anchors = [line[0], line[line.length - 1]];
}

/** Appends leg b to leg a, at whose end it starts, and takes away the node between them. */
export function joinLegs(document: TourDocument, aId: string, bId: string): void {
  const [a, b] = [aId, bId].map((id) => legs(document).find((leg) => leg.id === id));
  if (!a || !b || a === b) return;
  const [own, other] = [a.properties, b.properties];
  const joint = own.to;
  own.to = other.to;
  // The first position of b repeats the last of a and is dropped, here and in the times, which
  // keeps both lists in step.
  a.geometry.coordinates = a.geometry.coordinates.concat(b.geometry.coordinates.slice(1));
  if (isLine(own.anchors) && isLine(other.anchors)) {
    own.anchors = [own.anchors[0], ...other.anchors.slice(-1)];
  }
  // Offsets from different starts cannot stand in one list. Two starts of null count as the same.
  if (own.times && other.times && own.t0 === other.t0) {
    own.times = own.times.concat(other.times.slice(1));
  } else {
    delete own.times;
    delete own.t0;
  }
  remove(document, b.id);
  // Leg b has to be gone by now, or its own `from` would keep the joint in use. Another leg or a
  // variant that refers to the node still keeps it.
  if (!nodesInUse(document).has(joint)) remove(document, joint);
}

function remove({ features }: TourDocument, id: string): void {
  const at = features.findIndex((feature) => feature.id === id);
  if (at >= 0) features.splice(at, 1);
}

export function removeLeg(document: TourDocument, id: string): void {
  remove(document, id);
  pruneNodes(document);
}

/** Takes away the nodes that nothing refers to, but for those with a name. */
function pruneNodes(document: TourDocument): void {
  // Must be collected after the leg is removed. The filtered list then replaces `features`, so a
  // reference to the old array goes stale.
  const inUse = nodesInUse(document);
  document.features = document.features.filter(
    (feature) => !isNode(feature) || inUse.has(feature.id) || feature.properties.name,
  );
}

/** At which legs or variants start or end. */
export function nodesInUse(
  document: TourDocument,
  variants: readonly TourVariant[] = document.velmora.variants,
): ReadonlySet<string | null | undefined> {
  const ends = [...legs(document).map((leg) => leg.properties), ...variants];
  return new Set(ends.flatMap(({ from, to }) => [from, to]));
}
