// Tours that were read before `fits` was noted: up and down on one line, their variants may hang on the other pass.
import { type RouteProfile, routeProfile } from '../bends/route-profile.ts';
import { nodeById } from '../document/read.ts';
import type { TourDocument, TourVariant } from '../document/types.ts';
import { distM } from '../line/distance.ts';
import { brushStrokes, ownCount } from '../strokes/anchors.ts';
import { isWhereItBelongs } from './attachment.ts';
import { highestPlace } from './main-line.ts';
import { VAR } from './variant-rules.ts';

/**
 * Ids of the variants that leave out the summit or the way home for it. Those that a person has changed by
 * hand since are left to them. Without all heights nobody can tell.
 */
export function misreadVariants(
  document: TourDocument,
  heightAt: (lon: number, lat: number) => number,
): string[] {
  const old = document.velmora.variants.slice(1).filter(({ id, brush, rebuilt, fits }) => {
    const isRead = brush && rebuilt && !fits && brushStrokes(document, brush).length > 0;
    return isRead && ownCount(document, id) === 0;
  });
  if (!old.length) return [];
  const main = routeProfile(document, heightAt);
  if (main.n < 2 || !main.h.every(Number.isFinite)) return [];
  return old.filter((variant) => isMisread(document, main, variant)).map(({ id }) => id);
}

function isMisread(document: TourDocument, main: RouteProfile, variant: TourVariant): boolean {
  const { from, to, kind } = variant;
  const attaching = {
    main,
    rules: VAR,
    isDescent: kind === 'descent',
    topS: highestPlace(main),
    slackM: VAR.PASS_M,
  };
  const isAt = (s: number, id: string) => {
    const node = nodeById(document, id);
    return !node || isWhereItBelongs(attaching, { s, ll: node.geometry.coordinates });
  };
  const splitS = from ? (main.legs.find((leg) => leg.to === from)?.b ?? 0) : 0;
  if (from && !isAt(splitS, from)) return true;
  if (!to) return false;
  const join = main.legs.find((leg) => leg.to === to && leg.b >= splitS);
  if (join) return !isAt(join.b, to);
  // It comes back to a place before it has left, unless that is the car park where the tour ends too.
  const node = nodeById(document, to);
  const last = main.n - 1;
  const endM = node ? distM(...node.geometry.coordinates, main.lon[last]!, main.lat[last]!) : 0;
  return from != null && endM > VAR.CUT_MIN_M;
}
