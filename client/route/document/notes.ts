// Notes: drawings on the map whose text floats over them. They are never part of the route.
import { isRecord } from '../../core/foreign-json.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { isInRing } from '../../geo/ring.ts';
import { cutText } from './cut-text.ts';
import { freeId } from './free-id.ts';
import { timeStamp } from './new-route.ts';
import { isLine, isPosition, rounded } from './position.ts';
import { NOTE_MAX, type TourDocument, type TourFeature, type TourNote } from './types.ts';

/** Positions of the smallest area's ring, which ends on its first. */
const AREA_RING = 4;

export interface NoteShape {
  pts: LonLat[];
  area: boolean;
}

const isNote = (feature: TourFeature): feature is TourNote =>
  feature.properties?.velmora === 'note';

/** Those that can be drawn. */
export const notes = ({ features }: TourDocument): TourNote[] =>
  features.filter(isNote).filter(noteShape);

/** An area too small to be one is a line: what is in the file can be seen, and so deleted. */
export function noteShape(feature: TourFeature): NoteShape | undefined {
  if (!isNote(feature) || !isRecord(feature.geometry)) return undefined;
  const { type, coordinates } = feature.geometry;
  const pts = type === 'Polygon' && Array.isArray(coordinates) ? coordinates[0] : coordinates;
  if ((type !== 'Polygon' && type !== 'LineString') || !isLine(pts)) return undefined;
  return { pts, area: type === 'Polygon' && pts.length >= AREA_RING };
}

interface NewNote {
  readonly coords: readonly LonLat[];
  readonly area?: boolean;
  readonly text?: string;
}

export function addNote(document: TourDocument, { coords, area, text = '' }: NewNote): string {
  const line = coords.filter(isPosition).map(rounded);
  if (line.length < 2) throw new Error('a note needs a drawing');
  const [first, last] = [line[0], line[line.length - 1]];
  const isClosed = first[0] === last[0] && first[1] === last[1];
  const ring = isClosed ? line : [...line, first];
  const id = freeId(document, 'note');
  document.features.push({
    type: 'Feature',
    id,
    geometry:
      area && ring.length >= AREA_RING
        ? { type: 'Polygon', coordinates: [ring] }
        : { type: 'LineString', coordinates: line },
    properties: { velmora: 'note', text: cutText(text, NOTE_MAX), t: timeStamp() },
  });
  return id;
}

const findNote = ({ features }: TourDocument, id: string) =>
  features.filter(isNote).find((note) => note.id === id);

export function setNoteText(document: TourDocument, id: string, text: string): boolean {
  const note = findNote(document, id);
  if (note) note.properties.text = cutText(text, NOTE_MAX);
  return note !== undefined;
}

export function removeNote(document: TourDocument, id: string): boolean {
  const note = findNote(document, id);
  if (note) document.features.splice(document.features.indexOf(note), 1);
  return note !== undefined;
}

/** The features of a working copy with the notes as they are by now. */
export const carryNotes = (
  document: TourDocument,
  features: readonly TourFeature[],
): TourFeature[] => [
  ...features.filter((feature) => !isNote(feature)),
  ...document.features.filter(isNote),
];

/** Where the text floats: amid an area, or halfway along a line. */
export function noteAnchor(feature: TourFeature): LonLat | undefined {
  const shape = noteShape(feature);
  if (!shape) return undefined;
  const { pts, area } = shape;
  const [lon0, lat0] = pts[0];
  const shrink = Math.cos((lat0 * Math.PI) / 180);
  // Degrees of latitude from the first position: far from it the sums of an area lose their digits.
  const plane = pts.map(([lon, lat]): Point => [(lon - lon0) * shrink, lat - lat0]);
  const back = ([x, y]: Point) => rounded([lon0 + x / shrink, lat0 + y]);

  const centre = area && centroid(plane);
  if (!centre) {
    const middle = halfway(plane);
    return middle ? back(middle) : pts[0];
  }
  if (isInRing(plane, ...centre)) return back(centre);
  const away = plane.map((point) => distance(point, centre));
  return pts[away.reduce((nearest, each, i) => (each < away[nearest] ? i : nearest), 0)];
}

type Point = readonly [x: number, y: number];

const distance = (a: Point, b: Point) => Math.hypot(a[0] - b[0], a[1] - b[1]);

/** None for a ring without an inside. */
function centroid(ring: readonly Point[]): Point | undefined {
  let [doubleArea, x, y] = [0, 0, 0];
  for (let i = 1; i < ring.length; i++) {
    const [a, b] = [ring[i - 1], ring[i]];
    const cross = a[0] * b[1] - b[0] * a[1];
    doubleArea += cross;
    x += (a[0] + b[0]) * cross;
    y += (a[1] + b[1]) * cross;
  }
  if (Math.abs(doubleArea) <= 1e-14) return undefined;
  return [x / (3 * doubleArea), y / (3 * doubleArea)];
}

/** None for a line without length. */
function halfway(line: readonly Point[]): Point | undefined {
  const lengths = line.slice(1).map((point, i) => distance(line[i], point));
  let left = lengths.reduce((sum, length) => sum + length, 0) / 2;
  for (const [i, length] of lengths.entries()) {
    if (length > 0 && length >= left) {
      const [from, to] = [line[i], line[i + 1]];
      const part = left / length;
      return [from[0] + part * (to[0] - from[0]), from[1] + part * (to[1] - from[1])];
    }
    left -= length;
  }
  return undefined;
}
