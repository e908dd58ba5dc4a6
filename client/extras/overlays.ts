// The map's extras behind one manager: their switches, and what each switch drives. What is drawn on the ground
// comes after the map's first picture.
import { loadModule } from '../core/load-module.ts';
import { whenOnline } from '../core/net/netcache.ts';
import {
  type ExtraRow,
  type LabelGroup,
  NO_OVERLAYS,
  type OverlayManager,
} from '../map/ports/extras.ts';
import { type DrawnBy, ROWS, type RowId } from './all.ts';
import type { OwnSigns } from './extra.ts';
import type { MapLines, MapLinesApi } from './map-lines.ts';
import type { MapSigns, MapSignsApi } from './map-signs.ts';
import type { SkiPass, SkiPassHost } from './passes/ski-pass.ts';
import { createRows } from './rows.ts';
import { createSwitches, type SwitchesOptions } from './switches.ts';

type Switched = (on: boolean) => void;

/** What the page brings, with the switches of what it draws itself. */
export interface OverlaysApi extends SwitchesOptions {
  readonly rows: HTMLElement;
  readonly lines: MapLinesApi;
  /**
   * Left out is what exists only after loading: roadFiles and liftNews, which createMapLines gives
   * back, and ownSigns, which loadOwnSigns collects.
   */
  readonly signs: Omit<MapSignsApi, 'roadFiles' | 'liftNews' | 'ownSigns'>;
  readonly skiPass: SkiPassHost;
  /** Another ski pass holds for the names of ski areas. */
  onPass(): void;
  readonly onWinter: Switched;
  readonly onSuggest: Switched;
  readonly onShadows: Switched;
  readonly onStations: Switched;
  readonly setLabelGroupOff: (group: LabelGroup, off: boolean) => void;
  /** After every change of a switch, and for each once at the start. */
  onChange(id: ExtraRow, on: boolean, keep: boolean): void;
  /** A person is about to switch it on. */
  onUserOn(id: ExtraRow): void;
  poke(): void;
}

/**
 * The wait after a failed load before it is tried again, unless the network reports back sooner.
 */
const AGAIN_MS = 30_000;

/**
 * Answers until loadDrawn has put the real lines in place, so callers need no null check. A switch
 * set here is forgotten, which is why loadDrawn hands over all states again.
 */
const NO_LINES: MapLines = {
  ...NO_OVERLAYS,
  setOn: () => {},
  setPass: () => {},
  runs: () => [],
  liftsAt: async () => [],
  pistes: () => ({ visible: false, feats: [], linesAt: async () => [], pick: () => null }),
  tourGraph: () => null,
  hazards: { showHazardsFor: () => {}, hideHazards: () => {} },
  readTourGraph: async () => {},
};
const NO_SIGNS: MapSigns = { ...NO_OVERLAYS, setOn: () => {} };

async function loadOwnSigns(): Promise<ReadonlyMap<ExtraRow, OwnSigns>> {
  // Each row gives a list of no or one entry, and flat() joins them. One module that fails rejects
  // the whole, and load then tries everything again.
  const found = ROWS.map(async ([id, { drawn }]) =>
    typeof drawn === 'string' ? [] : [[id, await loadModule(drawn)] as const],
  );
  return new Map((await Promise.all(found)).flat());
}

export interface Overlays
  extends OverlayManager,
    Pick<MapLines, 'runs' | 'liftsAt' | 'pistes' | 'tourGraph' | 'hazards' | 'readTourGraph'> {}

export function createOverlays(api: OverlaysApi): Overlays {
  const switches = createSwitches(api);
  const ofNames =
    (group: LabelGroup): Switched =>
    (on) =>
      api.setLabelGroupOff(group, !on);
  const ofPage: Readonly<Record<DrawnBy<'page'> | 'lbl-ski', Switched>> = {
    winter: api.onWinter,
    suggest: api.onSuggest,
    shadows: api.onShadows,
    stations: api.onStations,
    'lbl-peaks': ofNames('peaks'),
    'lbl-towns': ofNames('towns'),
    'lbl-ski': ofNames('ski'),
  };
  const ids = Object.keys(switches.shareState()) as ExtraRow[];
  // Both are replaced after loading. The methods returned below must therefore look them up at
  // each call; a method taken from them once would stay with the empty ones.
  let lines = NO_LINES;
  let signs = NO_SIGNS;
  let skiPass: SkiPass | null = null;
  let isLoading = false;
  /** Nobody who asks for huts or webcams waits for a lost network. */
  const tried = Promise.withResolvers<void>();

  const rows = createRows(api.rows, {
    isOn: switches.isOn,
    pressed(id: RowId) {
      // Returns at once while a load is under way or after one has succeeded, since isLoading then
      // stays true.
      void load(); // again, where it has failed
      const on = !switches.isOn(id);
      if (on && !id.startsWith('lbl-')) api.onUserOn(id);
      set(id, on);
    },
  });

  // Tells everyone concerned the state that the switch has now. Ids that the page does not draw
  // have no entry in ofPage and are skipped there; the empty lines and signs ignore the call
  // before loading.
  function apply(id: ExtraRow, keep: boolean): void {
    const on = switches.isOn(id);
    ofPage[id as keyof typeof ofPage]?.(on);
    lines.setOn(id, on);
    signs.setOn(id, on);
    api.onChange(id, on, keep);
  }

  function set(id: ExtraRow, on: boolean, { keep = true } = {}): void {
    switches.set(id, on, keep);
    rows.paint();
    // The names of ski areas have a handler of their own but are told along with the pistes, so
    // their state is read afresh whenever pistes are switched.
    if (id === 'pistes') apply('lbl-ski', keep);
    apply(id, keep);
    if (id === 'pistes') skiPass?.pistesSwitched();
    api.poke();
  }

  // Rejects if any module fails, before lines, signs or skiPass are touched, so the empty ones go
  // on answering.
  async function loadDrawn(): Promise<void> {
    const [{ createDrawn }, ownSigns] = await Promise.all([
      loadModule(() => import('./drawn.ts')),
      loadOwnSigns(),
    ]);
    const drawn = createDrawn(api, { rows, ownSigns, arePistesOn: () => switches.isOn('pistes') });
    ({ lines, signs, skiPass } = drawn);
    // Switches may have been pressed during the wait, so their state is read now. Only lines and
    // signs are told: apply would call the page's handlers and onChange a second time.
    for (const id of ids) {
      lines.setOn(id, switches.isOn(id));
      signs.setOn(id, switches.isOn(id));
    }
    api.poke();
  }

  /** Once; what a lost network kept off is tried again when it is back. */
  async function load(): Promise<void> {
    if (isLoading) return;
    isLoading = true;
    try {
      await loadDrawn();
    } catch (error) {
      console.warn('the extras of the map could not be loaded', error);
      // Must be false before the next attempt, or load would return without doing anything.
      isLoading = false;
      // Timer and network listener call each other off, so whichever comes first makes the one new
      // attempt for this failure.
      const again = () => {
        stopTimer();
        stopListening();
        void load();
      };
      // A dead link may come back without a word.
      const stopTimer = api.signs.clock.after(AGAIN_MS, again);
      const stopListening = whenOnline(again);
    }
    // Reached after a failure too: those who wait then get the empty answers, such as no lifts,
    // instead of hanging. Resolving again after a later attempt changes nothing.
    tried.resolve();
  }

  return {
    isOn: switches.isOn,
    set,
    shareState: switches.shareState,
    syncUrl: switches.syncUrl,
    load,
    menuOpened: () => skiPass?.menuOpened(),
    skiStatus: (sid, name) => skiPass?.pass?.status(sid, name) ?? null,

    init() {
      // The names of ski areas are added by hand, as ids comes from the shared state of the
      // switches. With keep false, onChange can tell this first round from a person's choice.
      for (const id of [...ids, 'lbl-ski' as const]) apply(id, false);
      switches.syncUrl();
    },

    dismiss: api.lines.card.close,
    closeCard: () => api.lines.card.close(),
    panelClosed: api.lines.card.panelClosed,

    signAt: (x, y, touch) => signs.signAt(x, y, touch),
    pick: (x, y, touch, options) => lines.pick(x, y, touch, options),
    // signs is looked up after the wait, so a question asked before loading is answered by the
    // real signs if they came.
    hutsAround: (points) => tried.promise.then(() => signs.hutsAround(points)),
    stopsAround: (points) => tried.promise.then(() => signs.stopsAround(points)),
    namedHut: (place) => tried.promise.then(() => signs.namedHut(place)),
    networkHut: (id, at) => tried.promise.then(() => signs.networkHut(id, at)),
    selectHut: (key) => signs.selectHut(key),
    lightConnection: (id) => lines.lightConnection(id),
    hoverHut: (x, y) => signs.hoverHut(x, y),
    hoverHit: (x, y) => signs.hoverHit(x, y),
    runs: () => lines.runs(),
    liftsAt: (points) => tried.promise.then(() => lines.liftsAt(points)),
    pistes: () => lines.pistes(),
    tourGraph: () => lines.tourGraph(),
    hazards: {
      // Forwarded call by call, because lines.hazards is another object once the lines are loaded.
      showHazardsFor: (box, ids) => lines.hazards.showHazardsFor(box, ids),
      hideHazards: () => lines.hazards.hideHazards(),
    },
    // Does not wait for loading, unlike liftsAt: asked too early, it resolves without having read
    // anything.
    readTourGraph: (points) => lines.readTourGraph(points),
    hoverLine: (x, y) => lines.hoverLine(x, y),
    clearLine: () => lines.clearLine(),
    clearHover() {
      signs.clearHover();
      lines.clearLine();
    },

    webcams: () => tried.promise.then(() => signs.webcams()),
    openWebcam: (slug) => signs.openWebcam(slug),

    flyingTo: (lon, lat, dist) => lines.flyingTo(lon, lat, dist),
    frame: (w, h, pixelRatio, exag) => lines.frame(w, h, pixelRatio, exag),
    update: (w, h) => signs.update(w, h),
    relocate() {
      lines.relocate();
      signs.relocate();
    },
    redrape: () => lines.redrape(),
    cutNow: () => lines.cutNow(),
    cutting: () => lines.cutting(),
  };
}
