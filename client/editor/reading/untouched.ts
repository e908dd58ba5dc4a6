// Which legs a reading leaves as they are. What nobody has touched would be read again as something else whenever the
// map knows less of it than it did then, or more: tiles that don't come, another day's snow, a lift with a new number.
import { bendPaint, wpBands } from '../../route/bends/waypoints-in-corridor.ts';
import { isRide, SKI_DOWN } from '../../route/document/modes.ts';
import { nodeById, waypoints } from '../../route/document/read.ts';
import type { NodeKind, TourDocument, TourLeg, TourStroke } from '../../route/document/types.ts';
import { lonsAndLats, metresApart } from '../../route/line/polyline.ts';
import { liveLegs } from '../../route/strokes/anchors.ts';
import type { PaintedCorridor, SampleRange } from '../../route/strokes/corridor.ts';
import { sliceLink } from '../../route/strokes/corridor-part.ts';
import { legSpans } from '../../route/strokes/stroke-legs.ts';

/** What is read anew: samples of the paint, and the legs that were read from them. */
export interface UnreadStretch extends SampleRange {
  readonly replaced: readonly TourLeg[];
  /** Legs that stay, before and after it, each with its samples. */
  readonly before: readonly KeptLeg[];
  readonly behind: readonly KeptLeg[];
}

export interface KeptLeg extends SampleRange {
  readonly leg: TourLeg;
}

/** The route comes to a place for its own sake, wherever it goes from there. */
const PLACES: ReadonlySet<NodeKind | undefined> = new Set<NodeKind>(['summit', 'hut']);

/**
 * Null for nothing to read. `live`: the strokes of the paint; `count`: how many legs before them are the person's own.
 * Further paint reads the last leg anew, unless its end `isFixed`.
 */
export function unreadStretch(
  doc: TourDocument,
  live: readonly TourStroke[],
  corridor: PaintedCorridor,
  { count, isFixed }: { readonly count: number; readonly isFixed: boolean },
): UnreadStretch | null {
  const legs = liveLegs(doc, count);
  const all = { i0: 0, i1: corridor.n - 1, replaced: legs, before: [], behind: [] };
  const { unread } = doc.velmora;
  const firstNew = live.findIndex(({ pieces }) => !pieces);
  const isLonger = firstNew >= 0;
  const read = corridor.ranges.slice(0, isLonger ? firstNew : live.length).findLast(Boolean);
  if (!unread || !read || !legs.length) return all;

  const old = sliceLink(corridor, 0, read.i1);
  // As it was when they were read.
  const settled = waypoints(doc).filter(({ id }) => !unread.includes(id));
  const { points } = bendPaint(old, settled.flatMap(wpBands));
  const spans = legSpans(
    legs.map(({ geometry }) => geometry.coordinates),
    lonsAndLats(points),
  );
  const isTouched = (k: number) => unread.includes(legs[k].id);
  const first = legs.findIndex((_, k) => isTouched(k));
  if (first < 0 && !isLonger) return null;

  const isAt = (id: string) => PLACES.has(nodeById(doc, id)?.properties.kind);
  const last = legs.length - 1;
  const { ranges } = bendPaint(old, waypoints(doc).flatMap(wpBands));
  /** A bend that reaches over a turn has moved the route on both sides of it. */
  const isBentOver = (i: number) => ranges.some((range) => range && range[0] < i && i < range[1]);
  /** Between the legs `k - 1` and `k` the route runs through the same point, however it is read before and after it. */
  function isSeam(k: number): boolean {
    if (k > last) {
      const { properties } = legs[last];
      return isFixed || isRide(properties) || isAt(properties.to);
    }
    const { cut, from: node } = legs[k].properties;
    const [mode, next] = [legs[k - 1].properties.mode, legs[k].properties.mode];
    const isTurn = SKI_DOWN.has(mode) !== SKI_DOWN.has(next) && !isBentOver(spans[k].a);
    const isOnLine = (leg: number) => legs[leg].properties.ref !== undefined && !isTouched(leg);
    return !cut && (isTurn || isAt(node) || isOnLine(k - 1) || isOnLine(k));
  }

  /** Who paints on at the tour's end does not go back to where the hand had come to rest; a gap is bridged. */
  function newFrom(): number {
    const { i0 } = corridor.ranges[firstNew]!;
    const end = legs[last].geometry.coordinates.at(-1)!;
    const gapM = metresApart(end, [corridor.lon[i0], corridor.lat[i0]]);
    return gapM <= corridor.rad[i0] ? i0 : spans[last].b;
  }

  let begin = first < 0 ? legs.length : first;
  while (begin > 0 && !isSeam(begin)) begin--;
  let end = isLonger ? legs.length : legs.findLastIndex((_, k) => isTouched(k)) + 1;
  while (end < legs.length && !isSeam(end)) end++;
  const kept = (leg: TourLeg, k: number): KeptLeg => ({ leg, i0: spans[k].a, i1: spans[k].b });
  const i0 = begin === legs.length ? newFrom() : begin ? spans[begin - 1].b : 0;
  const i1 = end < legs.length ? spans[end].a : corridor.n - 1;
  return {
    i0,
    i1,
    replaced: legs.slice(begin, end),
    before: legs.map(kept).slice(0, begin),
    behind: legs.map(kept).slice(end),
  };
}
