// Routes that come from the map or from a file: there is no paint that could be read again.
import { legs } from '../../route/document/read.ts';
import type { TourDocument } from '../../route/document/types.ts';
import { liveLegs, ownCount } from '../../route/strokes/anchors.ts';

export const FIXED = 'This route can’t be bent. Paint another way with B; A goes on from its end.';

export const isFixedRoute = (doc: TourDocument): boolean =>
  legs(doc).length > 0 && !liveLegs(doc, ownCount(doc)).length;
