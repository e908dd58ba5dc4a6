// Reads the main line again from its strokes, as far as it was touched.
import { t } from '../../core/language/i18n.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { timeStamp } from '../../route/document/new-route.ts';
import { carryNotes } from '../../route/document/notes.ts';
import { brushOf, legs, nodes, pointsAlong, strokes } from '../../route/document/read.ts';
import type { TourDocument, TourLeg, TourVariant } from '../../route/document/types.ts';
import { metresApart } from '../../route/line/polyline.ts';
import { anchorCount, brushStrokes, liveLegs, liveStrokes } from '../../route/strokes/anchors.ts';
import { linkStrokes, type PaintedCorridor } from '../../route/strokes/corridor.ts';
import { sliceLink } from '../../route/strokes/corridor-part.ts';
import { cloneFrozen, remapVariants } from '../../route/strokes/working-copy.ts';
import { VAR } from '../../route/variants/variant-rules.ts';
import { STALE } from '../legs/leg-desk.ts';
import type { PaintReading } from './read-paint.ts';
import { readStretch } from './read-stretch.ts';
import type { ReadingTools } from './reading-tools.ts';
import { recordStrokes } from './stroke-records.ts';
import { legsMade, tidyLegs } from './tidy-legs.ts';
import { climbsBack, goesOn } from './tour-ends.ts';
import { type UnreadStretch, unreadStretch } from './untouched.ts';

/** Answers whether a variant is still what it was. */
export async function readMain(
  generation: number,
  tools: ReadingTools,
): Promise<(variant: TourVariant) => boolean> {
  const { ctx, openDesk, readPaint, followsOn, failed, landed, stamp } = tools;
  const { host, rooms, state } = ctx;
  const { doc } = state;
  const startedMs = host.runtime.ticksMs();
  const after = anchorCount(doc);
  const live = liveStrokes(doc, after);
  const places = new Map(nodes(doc).map(({ id, geometry }) => [id, geometry.coordinates]));
  for (const stroke of live) delete stroke.error;

  const corridor = live.length ? linkStrokes(live) : null;
  const old = liveLegs(doc, after);
  const stretch = corridor && (await toRead(corridor));
  const work = cloneFrozen(doc, corridor ? (stretch?.replaced ?? []) : old);
  const desk = openDesk(generation, { doc: work, vid: 'main', after });
  desk.alive();
  desk.start = state.start;
  const kept = new Set(legs(work, 'main').map(({ id }) => id));
  const isNew = ({ id }: TourLeg) => !kept.has(id);

  /** The last leg stays, unless further paint takes back its end or goes on along the line that it follows. */
  async function toRead(paint: PaintedCorridor): Promise<UnreadStretch | null> {
    const together = unreadStretch(doc, live, paint, { count: after, isFixed: false });
    const next = live.findIndex(({ pieces }) => !pieces);
    if (next < 1 || !together?.replaced.length) return together;
    const { path, radius } = live[next];
    if (!goesOn(old[old.length - 1].geometry.coordinates, path[0], radius)) return together;
    const desk = openDesk(generation, { doc, vid: 'main', after });
    const own = sliceLink(paint, together.i0, together.i1);
    if (await followsOn(desk, own, next, doc)) return together;
    return unreadStretch(doc, live, paint, { count: after, isFixed: true });
  }

  let read: PaintReading | null = null;
  try {
    if (corridor && stretch) {
      const parts = { readPaint, legRoom: rooms.legs };
      read = await readStretch(desk, corridor, stretch, doc, parts);
      const way = legs(work, 'main');
      await ctx.terrain.ensure(pointsAlong(way));
      desk.alive();
      await tidyLegs(desk, way, isNew, rooms.legs.sample);
      desk.alive();
    }
  } catch (error) {
    if (error === STALE) throw error;
    failed(live.at(-1), error);
    return () => true;
  }

  // From here to the end nothing waits: the tour on the map is always a whole one.
  const moved = remapVariants(work, places);
  const made = legsMade(desk, after);
  for (const { properties } of made) properties.auto = properties.mode;
  if (read && corridor && stretch) {
    recordStrokes(live, corridor, { pieces: read.pieces, legs: made }, stamp(desk), stretch);
  }
  landed('main', () => {
    doc.features = carryNotes(doc, work.features);
    if (legs(doc, 'main').length) state.start = null;
    const { velmora } = doc;
    delete velmora.unread;
    velmora.rebuilt = {
      t: timeStamp(host.runtime.nowMs()),
      strokes: strokes(doc).filter((stroke) => brushOf(stroke) === 'A').length,
      live: live.length,
      ...(read?.honoured && { waypoints: read.honoured }),
      ...(read?.peaks.length && { peaks: [...read.peaks] }),
      after,
      ms: Math.round(host.runtime.ticksMs() - startedMs),
      pieces: [...(read?.pieces ?? [])],
    };
  });
  // Who sets out from the hut of a mapped tour may mean to go on from there.
  const isUpAgain =
    read &&
    !old.length &&
    climbsBack(
      legs(doc, 'main').filter((leg) => !isNew(leg)),
      live[0],
      ctx.terrain.heightAt,
    );
  if (isUpAgain && !brushStrokes(doc, 'B').length) {
    rooms.panel.announce(
      'up again',
      t(
        'A went on from the tour’s end. To go on from where you began, undo this and paint it with B.',
      ),
    );
  }
  return (variant) => !moved.includes(variant.id) && isAsBefore(variant, doc, isNew);
}

/** It leaves and joins the main line where that has stayed, and comes near no new part of it. */
function isAsBefore(
  { id, from, to }: TourVariant,
  doc: TourDocument,
  isNew: (leg: TourLeg) => boolean,
): boolean {
  const own = legs(doc, id).map(({ geometry }) => geometry.coordinates);
  if (!own.length) return false;
  const main = legs(doc, 'main');
  const isOnKept = (node: string) =>
    main.some((leg) => !isNew(leg) && [leg.properties.from, leg.properties.to].includes(node));
  const fresh = pointsAlong(main.filter(isNew));
  const isFar = (tip: LonLat) => fresh.every((at) => metresApart(at, tip) > VAR.JOIN_MAX_M);
  return (
    (from ? isOnKept(from) : isFar(own[0][0])) && (to ? isOnKept(to) : isFar(own.at(-1)!.at(-1)!))
  );
}
