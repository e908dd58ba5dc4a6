// Reads the main line again from all its strokes.
import { t } from '../../core/language/i18n.ts';
import { timeStamp } from '../../route/document/new-route.ts';
import { carryNotes } from '../../route/document/notes.ts';
import { brushOf, legs, nodes, strokes, waypoints } from '../../route/document/read.ts';
import { anchorCount, liveStrokes } from '../../route/strokes/anchors.ts';
import { linkStrokes } from '../../route/strokes/corridor.ts';
import { cloneFrozen, remapVariants } from '../../route/strokes/working-copy.ts';
import { STALE } from '../legs/leg-desk.ts';
import type { PaintReading } from './read-paint.ts';
import type { ReadingTools } from './reading-tools.ts';
import { recordStrokes } from './stroke-records.ts';
import { legsMade, tidyLegs } from './tidy-legs.ts';

const LOST_MS = 3500;

export async function readMain(generation: number, tools: ReadingTools): Promise<void> {
  const { ctx, openDesk, readPaint, failed, landed, stamp } = tools;
  const { host, rooms, state } = ctx;
  const { doc } = state;
  const startedMs = host.runtime.ticksMs();
  const after = anchorCount(doc);
  const live = liveStrokes(doc, after);
  const places = new Map(nodes(doc).map(({ id, geometry }) => [id, geometry.coordinates]));
  const desk = openDesk(generation, { doc: cloneFrozen(doc, after), vid: 'main', after });
  desk.start = state.start;
  for (const stroke of live) delete stroke.error;

  const corridor = live.length ? linkStrokes(live) : null;
  let read: PaintReading | null = null;
  try {
    if (corridor) {
      read = await readPaint(desk, corridor, { waypoints: waypoints(doc), standing: doc });
      const made = new Set(legsMade(desk, after));
      const way = legs(desk.doc, 'main');
      await ctx.terrain.ensure(way.flatMap(({ geometry }) => geometry.coordinates));
      desk.alive();
      await tidyLegs(desk, way, (leg) => made.has(leg), rooms.legs.sample);
      desk.alive();
    }
  } catch (error) {
    if (error === STALE) throw error;
    failed(live.at(-1), error);
    return;
  }

  // From here to the end nothing waits: the tour on the map is always a whole one.
  remapVariants(desk.doc, places);
  const made = legsMade(desk, after);
  for (const { properties } of made) properties.auto = properties.mode;
  if (read && corridor) {
    recordStrokes(live, corridor, { pieces: read.pieces, legs: made }, stamp(desk));
  }
  const lost = after === 0 ? (read?.lost ?? []) : [];
  landed('main', () => {
    doc.features = carryNotes(doc, desk.doc.features);
    if (legs(doc, 'main').length) state.start = null;
    const { velmora } = doc;
    if (lost.length) {
      const kept = waypoints(doc).filter((waypoint) => !lost.includes(waypoint));
      if (kept.length) velmora.waypoints = kept;
      else delete velmora.waypoints;
    }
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
  if (lost.length) {
    const text =
      lost.length === 1
        ? t('a waypoint lost the paint under it and was removed')
        : t('{n} waypoints lost the paint under them and were removed', { n: lost.length });
    host.toast(text, LOST_MS);
    rooms.route.drawPaint();
  }
}
