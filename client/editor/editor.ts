// The tour editor: puts its rooms together, and is what the page opens, closes and asks.
import { errorText, t } from '../core/language/i18n.ts';
import { yieldTick } from '../core/yield-tick.ts';
import type { DbTour } from '../extras/db-tour.ts';
import type { LonLat } from '../geo/lon-lat.ts';
import type { TourEditor } from '../neighbours/tour-editor.ts';
import { isRide } from '../route/document/modes.ts';
import { newRoute } from '../route/document/new-route.ts';
import { legs, pointsAlong } from '../route/document/read.ts';
import type { Brush, TourDocument } from '../route/document/types.ts';
import { ROUTE_FINDER } from '../route/search/finder.ts';
import { createRouteTerrain } from '../route/terrain/route-terrain.ts';
import { createRouteClient } from '../route/worker/route-client.ts';
import { asRecorded } from '../tour/gpx/gpx-legs.ts';
import type { TourViewRecord } from '../tour/view/tour-record.ts';
import { createGroundBrush } from './brush/ground-brush.ts';
import { createDangerChecks } from './checks/danger-checks.ts';
import { createResortWords } from './checks/resort-words.ts';
import { handKey } from './document/by-hand.ts';
import type { TourDraft } from './document/drafts.ts';
import { createHistory } from './document/history.ts';
import { createToursOnShow } from './document/on-show.ts';
import { tourOfLines } from './files/read-tour-file.ts';
import { createTourFiles } from './files/tour-files.ts';
import { isPartCovered, isTourInView, showOnGround } from './files/whole-tour.ts';
import { createHand } from './hand/hand.ts';
import type { TourEditorHost } from './host.ts';
import { STALE } from './legs/leg-desk.ts';
import { geomSig } from './legs/leg-samples.ts';
import { createLegs } from './legs/legs.ts';
import { awaitGround, cutFile } from './legs/missing-ground.ts';
import { createRouteOnMap } from './map/route-on-map.ts';
import { createNotes } from './notes/notes.ts';
import { createPanel } from './panel/panel.ts';
import { createSunAlongTour } from './panel/sun-along-tour.ts';
import { OWNER } from './panel/tour-strip.ts';
import { createReading } from './reading/reading.ts';
import type { EditorContext, EditorRooms, TourFiles, TourNotes, ToursOnShow } from './rooms.ts';
import { type EditorTool, isLookedAt, newEditorState, variantOfBrush } from './state.ts';
import { createTourTitle } from './title/tour-title.ts';

export interface OpenTourEditor extends Omit<TourEditor, 'startTourAt' | 'sharedPath'> {
  readonly doc: TourDocument;
  /** With that tour, or with its own. Settles when the ground under it is there. */
  open(tour?: TourDraft): Promise<void>;
  /** With its own, where that lies: whoever drew it elsewhere would paint on without seeing from where. */
  resume(): Promise<void>;
  /** A new tour from there, and on to a first target. */
  startAt(lon: number, lat: number, to?: LonLat): Promise<void>;
  readonly openFile: TourFiles['open'];
  /** Of a line that is drawn on the map, once the map shows its range. */
  tourOfLine(title: string, line: DbTour['line']): Promise<TourDocument>;
  readonly files: Pick<TourFiles, 'save' | 'exportGpx' | 'fit'>;
  /** The tour that it holds is somebody else's still. */
  readonly isUntouched: boolean;
  /** Puts a tour on the map in place of any other, to be looked at. */
  readonly show: ToursOnShow['put'];
  /** Shows the tour without the editor's panels, and ends that. */
  viewMode(on: boolean): void;
  /** Takes a tour that was only looked at off the map. */
  clearView(): void;
  summary(): TourViewRecord;
  /** Also those that have no button: a developer's. */
  setTool(tool: EditorTool): void;
  readonly showNote: TourNotes['show'];
  /** By its letter. */
  chooseVariant(letter: string): void;
}

export function createTourEditor(host: TourEditorHost): OpenTourEditor {
  const state = newEditorState();
  const rooms: { -readonly [Room in keyof EditorRooms]?: EditorRooms[Room] } = {};
  const ctx: EditorContext = {
    host,
    state,
    rooms: rooms as EditorRooms,
    terrain: createRouteTerrain({ ts: host.ts, frame: host.frame, after: host.runtime.after }),
    router: createRouteClient(ROUTE_FINDER),
    changed,
  };
  const { router, terrain } = ctx;
  const made = ctx.rooms;
  rooms.brush = createGroundBrush(host, readAhead);
  rooms.history = createHistory(ctx);
  rooms.onShow = createToursOnShow(ctx);
  rooms.legs = createLegs(ctx);
  rooms.reading = createReading(ctx);
  rooms.checks = createDangerChecks(ctx);
  rooms.resorts = createResortWords(ctx);
  rooms.sun = createSunAlongTour(ctx);
  rooms.title = createTourTitle(ctx);
  rooms.notes = createNotes(ctx);
  rooms.hand = createHand(ctx);
  rooms.route = createRouteOnMap(ctx);
  rooms.panel = createPanel(ctx);
  rooms.files = createTourFiles(ctx);

  /** The `handKey` of the tour as the editor was opened on it; empty for one that was chosen for that. */
  let found = '';

  /** The ground that the route will be searched on comes while the hand still paints. */
  function readAhead([x, z]: readonly [x: number, z: number]): void {
    const at = host.frame()?.toGeo(x, z);
    // What cannot be read is told of when the search asks for it.
    if (at) terrain.plan([at]).catch(() => {});
  }

  /** What is read along the tour's lines, whether or not a panel shows it. */
  function followLines(): void {
    made.checks.follow();
    made.sun.follow();
    const projection = host.frame();
    if (!projection) return;
    const drawn = state.active || state.viewing ? legs(state.doc) : [];
    const lines = drawn.map(({ geometry }) =>
      geometry.coordinates.map(([lon, lat]) => projection.toWorld(lon, lat)),
    );
    made.brush.setRoute(lines, drawn.map(geomSig).join('|'));
  }

  /** With the hazards on it, for as long as it lies on the map. */
  function drawRoute(): void {
    made.route.draw();
    // Nobody who rides a lift over crevasses is in danger of them.
    const own = legs(state.doc).filter(({ properties }) => !isRide(properties));
    host.danger.known.follow(own.map(({ geometry }) => geometry.coordinates));
  }

  function drawAll(): void {
    drawRoute();
    made.route.drawPaint();
    made.notes.draw();
    followLines();
    made.panel.render();
  }

  /** Also when the editor was closed while the last stroke was being read. */
  function changed(): void {
    state.vid = variantOfBrush(state);
    drawRoute();
    made.history.saveDraft();
    // On a slow phone, to draw a tour that is only looked at and to tell of it are long enough for a task each.
    if (isLookedAt(state)) void yieldTick().then(tell);
    else tell();
  }

  function tell(): void {
    if (!state.active && !state.viewing) return;
    made.notes.draw();
    followLines();
    made.panel.render();
    void made.title.renew();
    readNetwork();
  }

  /** A tour that is saved names the connections that it runs over, and the file has to be written within a click. */
  function readNetwork(): void {
    if (!state.active || made.reading.isRunning) return;
    const points = pointsAlong(legs(state.doc));
    if (!points.length) return;
    host.readTourGraph(points).catch((error) => console.warn("the tours' network", error));
  }

  async function readGround(): Promise<void> {
    const points = pointsAlong(legs(state.doc));
    if (!points.length || !made.legs.isTourHere()) return;
    await terrain.ensure(points);
    cutFile(ctx);
    state.samples.clear();
    changed();
    void awaitGround(ctx);
  }

  async function open(tour?: TourDraft): Promise<void> {
    const wasOnShow = !tour && made.onShow.isUntouched();
    if (!made.onShow.takeOver(tour)) return;
    found = tour ? '' : handKey(state.doc);
    state.active = true;
    made.history.opened();
    router.warm();
    host.showPistes();
    state.touchSeen ||= matchMedia('(pointer: coarse)').matches;
    made.panel.opened();
    drawAll();
    const ground = readGround();
    // The editor's panel may lie over the start of what was looked at without it.
    if (wasOnShow && isPartCovered(ctx)) void showOnGround(ctx, ground);
    await ground;
    if (state.active && made.legs.isTourHere()) void made.reading.rebuildStale();
  }

  return {
    open,

    async resume() {
      const opened = open();
      if (isTourInView(ctx)) return opened;
      const isHere = made.legs.isTourHere();
      host.showRange([legs(state.doc)[0].geometry.coordinates[0]]);
      await showOnGround(ctx, isHere ? opened : readGround()); // opening reads none of another range
    },

    openFile: made.files.open,
    show: made.onShow.put,
    tourOfLine: (title, line) => tourOfLines(title, [asRecorded(line)], ctx),
    undo: made.history.undo,
    files: made.files,
    summary: made.files.summary,

    get active() {
      return state.active;
    },
    get lineKey() {
      return legs(state.doc).length > 0 ? state.key : null;
    },
    get hasTour() {
      return (state.active || state.viewing) && legs(state.doc).length > 0;
    },
    get tool() {
      return state.tool;
    },
    get undoSteps() {
      return made.history.tourSteps;
    },
    get touchUsed() {
      return state.touchSeen;
    },
    get isUntouched() {
      return made.onShow.isUntouched();
    },
    get doc() {
      return state.doc;
    },

    close() {
      if (!state.active) return;
      made.notes.leave(); // what is written there belongs to the tour yet
      // A new line stays on the map. Whoever has only looked in still wants the profile from before.
      const isNew = legs(state.doc).length > 0 && handKey(state.doc) !== found;
      if (isNew) host.strip.forgetOthers(OWNER);
      state.active = false;
      made.hand.closed();
      made.panel.closed();
      drawAll();
    },

    async startAt(lon, lat, to) {
      void open(); // the ground that it waits for is another tour's
      made.history.replace({ doc: newRoute(), start: [lon, lat] });
      made.route.drawPaint();
      changed();
      if (!to) return;
      made.panel.busy(t('finding the way…'));
      try {
        await made.legs.addTerrain(made.legs.desk, to);
      } catch (error) {
        if (error !== STALE) host.toast(errorText(error, 'that did not work'));
      }
      if (!made.reading.isRunning) made.panel.busy('');
      changed();
    },

    viewMode(on) {
      if (on === state.viewing) return;
      made.notes.leave();
      state.viewing = on;
      drawAll();
      if (on) void made.title.renew();
    },

    clearView() {
      if (state.active || state.viewing) return;
      made.onShow.takeOff();
      drawAll();
    },

    showNote: made.notes.show,
    chooseVariant: (letter) => made.panel.selectBrush(letter as Brush),
    setTool: made.panel.setTool,
    consume: made.hand.consume,
    viewTap({ clientX, clientY }) {
      if (isLookedAt(state)) return made.notes.tap(clientX, clientY);
      made.notes.select(null);
      return false;
    },
    chooseVariantAt: made.hand.chooseVariantAt,
    hoverInfo: made.hand.hoverInfo,
    hoverClear: made.hand.hoverClear,
    refreshSnow: made.legs.readAgain,

    relocate() {
      made.reading.cancel();
      made.legs.relocate();
      made.route.relocate();
      made.notes.relocate();
      if (!made.legs.isTourHere()) return;
      if (made.reading.isBehind) void made.reading.rebuild();
      else void readGround();
    },

    redrape(groundChanged = true) {
      if (!groundChanged) return;
      made.route.redrape();
      made.notes.redrape();
      made.hand.redrape();
      made.brush.redrape();
    },

    frame(...view) {
      made.route.frame(...view);
      made.notes.frame(...view);
      made.hand.frame(...view);
      made.brush.frame(...view);
    },
  };
}
