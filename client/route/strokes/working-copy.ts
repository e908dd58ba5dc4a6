// Copies of a tour to read strokes into: one that is given up leaves the tour's line as it was. The
// header is the tour's own: what a reading writes there stays.
import type { LonLat } from '../../geo/lon-lat.ts';
import { nodesInUse } from '../document/edit.ts';
import { isNode, legs, nodes } from '../document/read.ts';
import type { TourDocument, TourFeature, TourLeg, TourVariant } from '../document/types.ts';
import { distM } from '../line/distance.ts';

/** Without legs of the main line, which are read again. */
export const cloneFrozen = (document: TourDocument, replaced: readonly TourLeg[]): TourDocument =>
  copyWithout(document, replaced, document.velmora.variants);

/** Without the legs of a variant, which is read again as a whole. */
export const cloneWithout = (document: TourDocument, variantId: string): TourDocument =>
  copyWithout(
    document,
    legs(document, variantId),
    document.velmora.variants.filter(({ id }) => id !== variantId),
  );

/** Nodes go with the last leg or variant that ends at them: the reading makes those that it needs. */
function copyWithout(
  { type, velmora, features }: TourDocument,
  dropped: readonly TourLeg[],
  variants: readonly TourVariant[],
): TourDocument {
  const gone = new Set<TourFeature>(dropped);
  const kept = features.filter((feature) => !gone.has(feature));
  const inUse = nodesInUse({ type, velmora, features: kept }, variants);
  const copied = kept.filter((feature) => !isNode(feature) || inUse.has(feature.id));
  return { type, velmora, features: JSON.parse(JSON.stringify(copied)) };
}

/**
 * Moves the ends of variants that are no longer on the main line to its nearest node. `places` are those
 * of the nodes before the reading. Answers the ids of the variants that it moved.
 */
export function remapVariants(
  document: TourDocument,
  places: ReadonlyMap<string, LonLat>,
): string[] {
  const now = new Map(nodes(document).map(({ id, geometry }) => [id, geometry.coordinates]));
  const onMain = legs(document, 'main').flatMap(({ properties: { from, to } }) => [from, to]);
  const moved = new Set<string>();
  for (const variant of document.velmora.variants.slice(1)) {
    for (const end of ['from', 'to'] as const) {
      const id = variant[end];
      if (!id || onMain.includes(id)) continue;
      const place = places.get(id) ?? now.get(id);
      const nearest = place && nearestOf(onMain, now, place);
      if (!nearest) continue;
      variant[end] = nearest;
      moved.add(variant.id);
    }
  }
  return [...moved];
}

function nearestOf(
  ids: readonly string[],
  places: ReadonlyMap<string, LonLat>,
  from: LonLat,
): string | undefined {
  let best: string | undefined;
  let nearest = Infinity;
  for (const id of ids) {
    const place = places.get(id);
    const d = place ? distM(...place, ...from) : Infinity;
    if (d >= nearest) continue;
    best = id;
    nearest = d;
  }
  return best;
}
