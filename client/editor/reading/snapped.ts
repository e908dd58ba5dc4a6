// Which roads and stops a route keeps to, so that new ones can be shown.
import { legs, nodes } from '../../route/document/read.ts';
import type { NodeKind, TourDocument, TourNode } from '../../route/document/types.ts';

const KINDS: ReadonlySet<NodeKind> = new Set<NodeKind>(['summit', 'hut', 'bus', 'train']);

const keyOf = ({ geometry, properties }: TourNode) =>
  `${properties.kind}:${geometry.coordinates.map((deg) => deg.toFixed(4)).join()}`;

const snappedNodes = (doc: TourDocument) =>
  nodes(doc).filter(({ properties }) => KINDS.has(properties.kind));

const onRoads = (doc: TourDocument) =>
  legs(doc).flatMap(({ id, properties: { ref } }) =>
    ref?.kind === 'road' ? [{ id, road: ref.id }] : [],
  );

export interface Snapped {
  readonly roads: ReadonlySet<unknown>;
  readonly nodes: ReadonlySet<string>;
}

export const snappedIn = (doc: TourDocument): Snapped => ({
  roads: new Set(onRoads(doc).map(({ road }) => road)),
  nodes: new Set(snappedNodes(doc).map(keyOf)),
});

/** Ids of the legs and nodes that are on something since. */
export function newlySnapped(before: Snapped, doc: TourDocument) {
  return {
    legs: new Set(
      onRoads(doc)
        .filter(({ road }) => !before.roads.has(road))
        .map(({ id }) => id),
    ),
    nodes: new Set(
      snappedNodes(doc)
        .filter((node) => !before.nodes.has(keyOf(node)))
        .map(({ id }) => id),
    ),
  };
}
