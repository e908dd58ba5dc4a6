// Anybody may have written a tour's file. What the checks of a document leave open is put right before the editor
// works with it.
import { asText, isRecord } from '../../core/foreign-json.ts';
import { legs, strokes } from '../../route/document/read.ts';
import type { TourDocument, TourLeg, TourStroke } from '../../route/document/types.ts';
import { metresApart } from '../../route/line/polyline.ts';

/** No brush is wider, and no hand paints so far between two looks at it. */
const MOST_M = { radius: 2000, step: 50_000 };

function soundRef({ properties }: TourLeg): void {
  const { ref }: { ref?: unknown } = properties;
  if (ref === undefined) return;
  if (!isRecord(ref) || typeof ref.kind !== 'string') {
    delete properties.ref;
    return;
  }
  const { area, name } = ref;
  if (typeof name !== 'string') Object.assign(ref, { name: asText(name) });
  const isArea = Array.isArray(area) && area.length === 2 && area.every((word) => asText(word));
  if (area !== undefined && !isArea) Object.assign(ref, { area: undefined });
}

const isPaint = ({ path, radius }: TourStroke): boolean =>
  radius > 0 &&
  radius <= MOST_M.radius &&
  (path ?? []).every((at, i) => i === 0 || metresApart(path[i - 1], at) <= MOST_M.step);

/** Each brush paints one variant: others of the same would all be read from its strokes. */
function soundBrushes({ velmora }: TourDocument): void {
  const taken = new Set<string>();
  for (const variant of velmora.variants) {
    if (variant.brush && taken.has(variant.brush)) delete variant.brush;
    if (variant.brush) taken.add(variant.brush);
  }
}

/** The same document. */
export function soundTour(doc: TourDocument): TourDocument {
  soundBrushes(doc);
  for (const leg of legs(doc)) soundRef(leg);
  for (const { properties } of doc.features) {
    if (properties?.velmora !== 'note' || typeof properties.text === 'string') continue;
    properties.text = asText(properties.text);
  }
  if (!strokes(doc).every(isPaint)) doc.velmora.strokes = strokes(doc).filter(isPaint);
  return doc;
}
