// Tells what a person has made of a tour from all that the page finds out by itself.
import { hash64 } from '../../core/fnv.ts';
import { unsnappedObjectives, waypoints } from '../../route/document/read.ts';
import { workKey } from '../../route/document/same-tour.ts';
import type { TourDocument } from '../../route/document/types.ts';

/** What was dragged or taken away counts at once. The legs tell of it only when the way has been found. */
const dragsIn = (doc: TourDocument): string =>
  JSON.stringify([waypoints(doc).map(({ id, to }) => [id, to]), unsnappedObjectives(doc)]);

/** Short, and another one once a hand has changed anything. */
export const handKey = (doc: TourDocument): string => workKey(doc) + hash64(dragsIn(doc));
