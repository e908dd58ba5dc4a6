// Puts new legs at the end of the route that is being written.
import type { LonLat } from '../../geo/lon-lat.ts';
import { addLeg, type NewLeg } from '../../route/document/edit.ts';
import { endOf } from '../../route/document/path.ts';
import { byId, isNode, legs, nodeById, nodes, variant } from '../../route/document/read.ts';
import type { Mode, TourDocument, TourLeg, TourNode } from '../../route/document/types.ts';
import { metresApart } from '../../route/line/polyline.ts';
import type { LegDesk } from './leg-desk.ts';

/** Who stands so near to a line, or to the main line's end, is on it. */
export const SNAP_M = 120;
/** Ends so close are one. */
export const JOIN_SNAP_M = 12;

export interface RouteEnd {
  /** Null where only a place was chosen. */
  readonly node: string | null;
  readonly at: LonLat;
}

const atNode = ({ id, geometry }: TourNode): RouteEnd => ({ node: id, at: geometry.coordinates });

/** Where the next leg starts; null for nowhere yet. */
export function endPoint({ doc, vid, reading, start }: LegDesk): RouteEnd | null {
  const last = legs(doc, vid).at(-1);
  if (last) return { node: last.properties.to, at: endOf(last) };
  const begin = start && { node: null, at: start };
  if (vid === 'main') return begin;
  if (reading) {
    const split = nodeById(doc, reading.from);
    return split ? atNode(split) : begin;
  }
  const from = variant(doc, vid)?.from;
  if (!from) return begin;
  const fork = nodeById(doc, from);
  return fork ? atNode(fork) : null;
}

export type LegExtras = Partial<Omit<NewLeg, 'coords' | 'mode' | 'variant' | 'from' | 'to'>>;

/** Answers the new leg's id. `coords` begin at the route's end. */
export function append(
  desk: LegDesk,
  coords: readonly LonLat[],
  mode: Mode,
  extras: LegExtras = {},
): string {
  const { doc, vid, reading } = desk;
  const id = addLeg(doc, {
    coords,
    mode,
    variant: vid,
    from: (!extras.brk && endPoint(desk)?.node) || undefined,
    ...(reading && { by: 'paint', after: reading.after }),
    ...extras,
  });
  if (!reading && vid !== 'main') rejoin(doc, vid, byId(doc, id) as TourLeg);
  desk.start = null;
  return id;
}

/** A variant that a person draws point by point comes back to the main line when it ends beside it. */
function rejoin(doc: TourDocument, vid: string, leg: TourLeg): void {
  const own = variant(doc, vid)!;
  const isFirst = legs(doc, vid).length === 1;
  const ends = new Set(legs(doc, 'main').flatMap(({ properties: { from, to } }) => [from, to]));
  const end = leg.geometry.coordinates.at(-1) as LonLat;
  let [nearest, nearestM] = ['', SNAP_M];
  for (const { id, geometry } of nodes(doc)) {
    if (!ends.has(id) || (isFirst && id === own.from)) continue;
    const metres = metresApart(geometry.coordinates, end);
    if (metres < nearestM) [nearest, nearestM] = [id, metres];
  }
  if (!nearest) {
    if (own.to) own.to = null;
    return;
  }
  const { to } = leg.properties;
  if (ends.has(to)) return;
  leg.properties.to = nearest;
  own.to = nearest;
  doc.features = doc.features.filter((feature) => feature.id !== to || !isNode(feature));
}
