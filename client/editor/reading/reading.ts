// The room of the tour editor that reads strokes into a route. One reading runs at a time; whatever changes the tour
// ends it, and the next one reads all that is new or was touched since the last one that came to its end.
import { errorText, t } from '../../core/language/i18n.ts';
import { whenOnline } from '../../core/net/netcache.ts';
import { yieldTick } from '../../core/yield-tick.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { regionOfLon } from '../../geo/regions.ts';
import { endPaintThere } from '../../route/bends/dragged-end.ts';
import { addVariant } from '../../route/document/edit.ts';
import { newRoute } from '../../route/document/new-route.ts';
import { addStroke } from '../../route/document/paint.ts';
import { beginningOf, brushVariant, byId, legs, variant } from '../../route/document/read.ts';
import { type Brush, type TourStroke, VARIANT_BRUSHES } from '../../route/document/types.ts';
import {
  anchorCount,
  brushStrokes,
  needsRebuild,
  staleVariants,
} from '../../route/strokes/anchors.ts';
import { misreadVariants } from '../../route/variants/misread.ts';
import { STALE } from '../legs/leg-desk.ts';
import { geomSig } from '../legs/leg-samples.ts';
import type { EditorContext, RouteReading } from '../rooms.ts';
import { replaceTour } from '../state.ts';
import { readMain } from './read-main.ts';
import { createPaintReader } from './read-paint.ts';
import { readVariant } from './read-variant.ts';
import { createReadingDesk, Generations } from './reading-desk.ts';
import type { ReadingTools } from './reading-tools.ts';
import { newlySnapped, snappedIn } from './snapped.ts';

/** After the network is back; it often goes again at once. */
const ONLINE_MS = 1500;
const STAND_IN_MS = 5000;
/** Dead links mostly come back without a word of the browser, and the terrain asks for its files all the time. */
const LOOK_MS = 15_000;

export function createReading(ctx: EditorContext): RouteReading {
  const { host, rooms, router, state, terrain } = ctx;
  const generations = new Generations();
  /** What the next pass reads: "main" and ids of variants. What a tour lacks beyond that, its own records tell. */
  const wanted = new Set<string>();
  let isAsked = false;
  /** Variants that nobody looks at wait, but not when the tour is written. */
  let readsAll = false;
  let running: Promise<void> | null = null;
  /** Keeps the present line on the map with the new stroke: too long a work for the event that ended it. */
  let hold: (() => void) | null = null;
  /** `geomSig` of the legs that were found on the coarser ground that the map holds. */
  let rough: ReadonlySet<string> = new Set();

  const tools: ReadingTools = {
    ctx,
    ...createPaintReader({
      host,
      terrain,
      legs: rooms.legs,
      announce: (key, text) => rooms.panel.announce(key, text),
    }),
    openDesk: (generation, work) => createReadingDesk(generations, generation, host.runtime, work),
    stamp: ({ reading }) => ({
      pistes: host.pistes().visible,
      build: host.build(),
      terrain: reading.terrain,
    }),
    failed(stroke, error) {
      const text = (error instanceof Error && error.message) || String(error);
      if (stroke) stroke.error = text;
      console.warn('reading the paint failed', error);
      host.toast(errorText(error, 'that did not work'));
    },
    landed(vid, commit) {
      const before = snappedIn(state.doc);
      commit();
      if (state.sel && !byId(state.doc, state.sel)) state.sel = null;
      state.samples.clear();
      if (!state.handBusy) rooms.route.settle(vid);
      const snapped = newlySnapped(before, state.doc);
      if (snapped.legs.size || snapped.nodes.size) {
        rooms.route.pulse(snapped.legs, snapped.nodes);
      }
      ctx.changed();
    },
  };

  async function readOnce(generation: number): Promise<void> {
    const { doc } = state;
    const todo = new Set(wanted);
    wanted.clear();
    try {
      if (todo.has('main')) {
        const isAsBefore = await readMain(generation, tools);
        todo.delete('main');
        for (const each of doc.velmora.variants.slice(1)) {
          if (!each.brush || (each.rebuilt && isAsBefore(each))) continue;
          delete each.rebuilt;
          if (each.id === state.vid || readsAll) todo.add(each.id);
        }
      }
      for (const each of doc.velmora.variants.slice(1)) {
        if (!each.brush || !todo.has(each.id)) continue;
        await readVariant(generation, tools, each);
        todo.delete(each.id);
      }
    } catch (error) {
      if (state.doc === doc) for (const id of todo) wanted.add(id);
      throw error;
    }
  }

  async function run(): Promise<void> {
    await yieldTick(); // the event that ended the stroke is still to return
    while (isAsked) {
      isAsked = false;
      hold?.();
      hold = null;
      rooms.history.saveDraft(); // whoever leaves before the way is found keeps the paint
      try {
        await readOnce(generations.current);
      } catch (error) {
        if (error !== STALE) console.warn('rebuild failed', error);
      }
    }
    running = null;
    rooms.panel.busy('');
    if (!state.handBusy) rooms.route.settle();
    ctx.changed();
    noteStandIns();
  }

  const onStandIns = () =>
    legs(state.doc).filter(({ geometry }) => terrain.standIns(geometry.coordinates) > 0);

  function awaitGround(): void {
    host.runtime.after(LOOK_MS, () => {
      if (!rough.size) return;
      if (running || !state.active || onStandIns().length) awaitGround();
      else readRough();
    });
  }

  function readRough(): void {
    const own = legs(state.doc).filter((leg) => rough.has(geomSig(leg)));
    for (const vid of new Set(own.map(({ properties }) => properties.variant))) {
      const ids = own.flatMap(({ id, properties }) => (properties.variant === vid ? [id] : []));
      void rebuild(vid, ids);
    }
    rough = new Set();
  }

  function noteStandIns(): void {
    const now = onStandIns();
    if (now.length && !rough.size) {
      awaitGround();
      host.toast(
        t(
          'No connection: the route was found on the terrain the map has loaded (coarser where the map is). It is read again when the signal is back.',
        ),
        STAND_IN_MS,
      );
    }
    rough = new Set(now.map(geomSig));
  }

  whenOnline(() => {
    host.runtime.after(ONLINE_MS, () => {
      if (!rough.size || !state.active || running) return;
      router.forget();
      terrain.forget();
      readRough();
    });
  });

  function rebuild(what = 'main', touched: readonly string[] = []): Promise<void> {
    wanted.add(what);
    // Without the record of its last reading, a part is read again after an undo or a reload in the meantime.
    const { velmora } = state.doc;
    if (what === 'main') {
      if (velmora.rebuilt) velmora.unread = [];
      velmora.unread?.push(...touched);
    }
    delete (what === 'main' ? velmora : variant(state.doc, what))?.rebuilt;
    generations.next();
    isAsked = true;
    rooms.panel.busy(t('finding the way…'));
    running ??= run();
    return running;
  }

  function cancel(): void {
    generations.next();
    isAsked = false;
    hold = null;
  }

  /** From where the person looked as they painted. */
  function viewNow(): TourStroke['view'] {
    const frame = host.frame();
    if (!frame) return undefined;
    const { x, y, z } = host.camera.position;
    const [lon, lat] = frame.toGeo(x, z);
    const { clientWidth, clientHeight } = host.canvas;
    const hit = host.pick(clientWidth / 2, clientHeight / 2);
    const round = (deg: number) => Math.round(deg * 1e6) / 1e6;
    const target = hit && frame.toGeo(hit.x, hit.z).map(round);
    return {
      lon: round(lon),
      lat: round(lat),
      ele: Math.round(y / (host.exag() || 1)),
      ...(target && { target: [target[0], target[1]] as LonLat }),
    };
  }

  function paintDone(
    line: readonly LonLat[],
    radius: number,
    guarded = 0,
    brush: Brush = 'A',
  ): Promise<void> {
    if (line.length < 2) return Promise.resolve();
    rooms.history.record();
    const begun = beginningOf(state.doc) ?? state.start;
    if (begun && regionOfLon(begun[0]) !== regionOfLon(line[0][0])) {
      // Nobody skis from the Alps to the Pyrenees: paint in the other range is a new tour, and its plan.
      replaceTour(state, { doc: newRoute() });
      brush = 'A';
    }
    const { doc } = state;
    if (brush === 'A') endPaintThere(doc);
    const stroke = addStroke(doc, { path: line, radius, view: viewNow(), guarded, brush });
    rooms.route.drawPaint();
    if (brush === 'A') {
      stroke.after = anchorCount(doc);
      hold = () => rooms.route.hold('main', line);
      return rebuild('main');
    }
    const vid = brushVariant(doc, brush)?.id ?? addVariant(doc, { brush });
    if (brush === state.brush && state.vid !== vid) {
      state.vid = vid;
      state.sel = null;
    }
    hold = () => rooms.route.hold(vid, line);
    return rebuild(vid);
  }

  const variantsBehind = () => [
    ...staleVariants(state.doc),
    ...misreadVariants(state.doc, terrain.heightAt),
  ];

  /** What the strokes say and the legs don't. */
  function staleParts(): string[] {
    const { doc } = state;
    for (const brush of VARIANT_BRUSHES) {
      if (brushStrokes(doc, brush).length && !brushVariant(doc, brush)) addVariant(doc, { brush });
    }
    return [...(needsRebuild(doc) ? ['main'] : []), ...variantsBehind()];
  }

  async function rebuildStale(): Promise<void> {
    for (const part of staleParts()) void rebuild(part);
    await running;
  }

  const isStale = () => needsRebuild(state.doc) || variantsBehind().length > 0;

  return {
    cancel,
    paintDone,
    rebuild,

    get isRunning() {
      return running !== null;
    },

    get isBehind() {
      return running !== null || isStale();
    },

    rebuildStale,

    async finish() {
      if (running) await running;
      if (!isStale()) return;
      readsAll = true;
      try {
        await rebuildStale();
      } finally {
        readsAll = false;
      }
    },
  };
}
