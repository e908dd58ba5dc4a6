// The lines of a tour document, for whoever looks around them.
import { isRecord, listOf } from '../../core/foreign-json.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { isPosition } from './position.ts';

/** Polylines of longitude and latitude; a single point is a line of one. */
export type TourLines = readonly (readonly LonLat[])[];

/** Also the strokes that were drawn by hand. Points outside the Earth are left out. */
export function routeLines(document: unknown): TourLines {
  const { features, velmora } = isRecord(document) ? document : {};
  const strokes = isRecord(velmora) ? listOf(velmora.strokes) : [];
  return [
    ...listOf(features).flatMap((feature) => linesOf(isRecord(feature) && feature.geometry)),
    ...strokes.map((stroke) => isRecord(stroke) && stroke.path),
  ]
    .map((line) => listOf(line).flatMap(positionOf))
    .filter((line) => line.length);
}

function linesOf(geometry: unknown): readonly unknown[] {
  const { type, coordinates } = isRecord(geometry) ? geometry : {};
  if (type === 'Point') return [[coordinates]];
  if (type === 'LineString' || type === 'MultiPoint') return [coordinates];
  return type === 'MultiLineString' || type === 'Polygon' ? listOf(coordinates) : [];
}

function positionOf(position: unknown): LonLat[] {
  return isPosition(position) ? [[position[0], position[1]]] : [];
}
