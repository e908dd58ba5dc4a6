// What a tour document holds. The answers are the document's own records: a change to them changes it.
import { isOneOf } from '../../core/foreign-json.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import {
  BRUSHES,
  type Brush,
  type TourDocument,
  type TourFeature,
  type TourLeg,
  type TourNode,
  type TourStroke,
  type TourVariant,
  type TourWaypoint,
  type UnsnappedObjective,
  type UnsnappedRoad,
} from './types.ts';

export const isNode = (feature: TourFeature): feature is TourNode =>
  feature.properties?.velmora === 'node';

const isLeg = (feature: TourFeature): feature is TourLeg => feature.properties?.velmora === 'leg';

export const nodes = ({ features }: TourDocument): TourNode[] => features.filter(isNode);

/** In the order of travel. */
export function legs({ features }: TourDocument, variantId?: string): TourLeg[] {
  const all = features.filter(isLeg);
  return variantId === undefined
    ? all
    : all.filter(({ properties }) => properties.variant === variantId);
}

/** All that their lines go through, one leg after another. */
export const pointsAlong = (way: readonly TourLeg[]): LonLat[] =>
  way.flatMap(({ geometry }) => geometry.coordinates);

export const byId = ({ features }: TourDocument, id: string): TourFeature | undefined =>
  features.find((feature) => feature.id === id);

export function nodeById(tour: TourDocument, id?: string | null): TourNode | undefined {
  const feature = id ? byId(tour, id) : undefined;
  return feature && isNode(feature) ? feature : undefined;
}

/** Where a way starts, if only lifts lead up there. */
export function liftTopAt(tour: TourDocument, way: readonly TourLeg[]): TourNode | undefined {
  const start = nodeById(tour, way[0]?.properties.from);
  return start?.properties.kind === 'lift_top' ? start : undefined;
}

export const variant = ({ velmora }: TourDocument, id: string): TourVariant | undefined =>
  velmora.variants.find((each) => each.id === id);

const listed = <Item>(list: Item[] | undefined): Item[] => (Array.isArray(list) ? list : []);

/** In the order in which they were drawn. */
export const strokes = ({ velmora }: TourDocument): TourStroke[] => listed(velmora.strokes);

/** Nothing is drawn on the map. */
export const isBlank = (document: TourDocument): boolean =>
  !document.features.length && !strokes(document).length;

/** Undefined for a tour that nobody has drawn yet. */
export const beginningOf = (document: TourDocument): LonLat | undefined =>
  legs(document)[0]?.geometry.coordinates[0] ?? strokes(document)[0]?.path[0];

export const waypoints = ({ velmora }: TourDocument): TourWaypoint[] => listed(velmora.waypoints);

export const unsnappedObjectives = ({ velmora }: TourDocument): UnsnappedObjective[] =>
  listed(velmora.unsnapped);

export const unsnappedRoads = ({ velmora }: TourDocument): UnsnappedRoad[] =>
  listed(velmora.unsnappedRoads);

export const brushOf = (stroke?: Pick<TourStroke, 'brush'> | null): Brush =>
  isOneOf(BRUSHES, stroke?.brush) ? stroke.brush : 'A';

export const brushVariant = ({ velmora }: TourDocument, brush: Brush): TourVariant | undefined =>
  brush === 'A' ? velmora.variants[0] : velmora.variants.find((each) => each.brush === brush);

export const variantBrush = (document: TourDocument, variantId: string): Brush | undefined =>
  variantId === 'main' ? 'A' : variant(document, variantId)?.brush;
