// Which part of a tour is read again from its strokes, and which is the person's own. A stroke and the
// legs read from it carry the number of own legs before them: once that grows, they are settled.
import { brushOf, legs, strokes } from '../document/read.ts';
import type { Brush, TourDocument, TourLeg, TourStroke } from '../document/types.ts';

const isPaint = ({ properties }: TourLeg): boolean => properties.by === 'paint';

const isChangedPaint = (leg: TourLeg): boolean => {
  const { back, auto, mode } = leg.properties;
  return isPaint(leg) && Boolean(back || (auto && auto !== mode));
};

/** The number of the person's own legs, with the painted ones that were changed by hand. */
export const ownCount = (document: TourDocument, variantId = 'main'): number =>
  legs(document, variantId).filter(
    (leg) => isChangedPaint(leg) || !(isPaint(leg) || leg.properties.cut),
  ).length;

/** The same, and painted legs that were changed by hand are own ones from then on. */
export function anchorCount(document: TourDocument, variantId = 'main'): number {
  for (const leg of legs(document, variantId).filter(isChangedPaint)) {
    for (const name of ['by', 'after', 'auto', 'cut'] as const) delete leg.properties[name];
  }
  return ownCount(document, variantId);
}

const paintedWith = (document: TourDocument, brush: Brush): TourStroke[] =>
  strokes(document).filter((stroke) => brushOf(stroke) === brush);

/** The strokes to read a variant from. */
export const brushStrokes = (document: TourDocument, brush: Brush): TourStroke[] =>
  paintedWith(document, brush).filter(({ path }) => path?.length > 1);

/** The strokes to read the main line from, for a count of own legs. */
export const liveStrokes = (document: TourDocument, count: number): TourStroke[] =>
  brushStrokes(document, 'A').filter(({ after }) => after === count);

const isLive = (leg: TourLeg, count: number): boolean =>
  isPaint(leg) && leg.properties.after === count;

/** The legs that a reading may replace. */
export const liveLegs = (document: TourDocument, count: number): TourLeg[] =>
  legs(document, 'main').filter((leg) => isLive(leg, count));

/** Files from before strokes were read again have neither a record nor counts, and stay as they are. */
export function needsRebuild(document: TourDocument): boolean {
  const painted = paintedWith(document, 'A');
  const { rebuilt } = document.velmora;
  return rebuilt ? rebuilt.strokes !== painted.length : painted.some(({ after }) => after != null);
}

/** Ids of the variants whose brush has gained or lost strokes since they were read. */
export const staleVariants = (document: TourDocument): string[] =>
  document.velmora.variants
    .slice(1)
    .filter(({ brush, rebuilt }) => {
      return brush && (rebuilt?.strokes ?? 0) !== brushStrokes(document, brush).length;
    })
    .map(({ id }) => id);
