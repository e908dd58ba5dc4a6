// Which tours are one and the same, for all who keep them.
import { hash64 } from '../../core/fnv.ts';
import { drawUuid } from './new-route.ts';
import { strokes } from './read.ts';
import type { TourLines } from './route-lines.ts';
import { titleIsAuto } from './title.ts';
import type { TourDocument } from './types.ts';

const UNITS_PER_DEG = 1e5;

/** Tells where a tour runs, to whoever meets it again. */
export const linesKeyOf = (lines: TourLines): string =>
  hash64(
    JSON.stringify(
      lines.map((line) => line.map((point) => point.map((deg) => Math.round(deg * UNITS_PER_DEG)))),
    ),
  );

/** What is noted of a tour that is kept. */
export interface KnownTour {
  readonly id: string;
  readonly linesKey?: string | null;
}

/** Tours of the map and recordings get a new id each time that they are opened: they are known by their lines. */
export function findTour<Known extends KnownTour>(
  known: readonly Known[],
  { id, linesKey }: Required<KnownTour>,
): Known | undefined {
  return (
    known.find((tour) => tour.id === id) ??
    (linesKey ? known.find((tour) => tour.linesKey === linesKey) : undefined)
  );
}

/** What the page finds out about a tour by itself, at any time anew. */
const FOUND_OUT: ReadonlySet<string> = new Set([
  'conn',
  'evidence',
  'fits',
  'part',
  'place',
  'rebuilt',
  'ref',
]);

/** All that a person has drawn, written or chosen. */
const workIn = (tour: TourDocument): string =>
  JSON.stringify(
    [
      !titleIsAuto(tour) && tour.velmora.title,
      tour.velmora.description,
      tour.velmora.variants,
      tour.features,
      strokes(tour).map(({ brush, path }) => [brush, path]),
    ],
    (name, value) => (FOUND_OUT.has(name) ? undefined : value),
  );

/** One of them can go without a loss. */
export const isSameWork = (a: TourDocument, b: TourDocument): boolean => workIn(a) === workIn(b);

/** Short, and the same for the same work. */
export const workKey = (tour: TourDocument): string => hash64(workIn(tour));

/**
 * Another version of a tour that is kept beside it is a tour of its own, with the same id each time. `version` tells
 * it from all others; without one it is the next in a row.
 */
export function versionId(id: string, version?: TourDocument): string {
  const seed = version ? id + workKey(version) : id;
  let digit = 0;
  return drawUuid(() => Number.parseInt(hash64(`${digit++}${seed}`).slice(0, 8), 16) / 2 ** 32);
}
