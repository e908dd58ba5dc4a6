// The map's extras behind one manager: their switches, and what each switch drives. What is drawn on the ground
// comes after the map's first picture.
import { loadModule } from '../core/load-module.ts';
import { whenOnline } from '../core/net/netcache.ts';
import {
  type ExtraId,
  type ExtraRow,
  type LabelGroup,
  NO_OVERLAYS,
  type OverlayManager,
} from '../map/ports/extras.ts';
import type { MapLines, MapLinesApi } from './map-lines.ts';
import { createRows, type RowId } from './rows.ts';
import { createSwitches, type SwitchesOptions } from './switches.ts';

type Switched = (on: boolean) => void;

/** What the page brings. Extras and names that it draws itself have rows when it can switch them. */
export interface OverlaysApi extends SwitchesOptions {
  readonly rows: HTMLElement;
  readonly lines: MapLinesApi;
  readonly onWinter?: Switched;
  readonly onSuggest?: Switched;
  readonly onShadows?: Switched;
  readonly onStations?: Switched;
  readonly setLabelGroupOff?: (group: LabelGroup, off: boolean) => void;
  /** Opens the card of the name there, and answers whether there was one. */
  pickLabel(x: number, y: number, touch: boolean): boolean;
  /** After every change of a switch, and for each once at the start. */
  onChange(id: ExtraRow, on: boolean, keep: boolean): void;
  /** A person is about to switch it on. */
  onUserOn(id: ExtraRow): void;
  poke(): void;
}

const LINES: readonly ExtraRow[] = ['pistes', 'tours', 'traverses', 'roads', 'paths'];

const NO_LINES: MapLines = { ...NO_OVERLAYS, setOn: () => {} };

export function createOverlays(api: OverlaysApi): OverlayManager {
  const switches = createSwitches(api);
  const { setLabelGroupOff } = api;
  const ofNames = (group: LabelGroup): Switched | undefined =>
    setLabelGroupOff && ((on) => setLabelGroupOff(group, !on));
  const ofPage: Partial<Record<ExtraRow, Switched>> = {
    winter: api.onWinter,
    suggest: api.onSuggest,
    shadows: api.onShadows,
    stations: api.onStations,
    'lbl-peaks': ofNames('peaks'),
    'lbl-towns': ofNames('towns'),
    'lbl-ski': ofNames('ski'),
  };
  const ids = Object.keys(switches.shareState()) as ExtraRow[];
  let lines = NO_LINES;
  let isLoading = false;

  const rows = createRows(api.rows, {
    has: (id) => LINES.includes(id) || ofPage[id] !== undefined,
    isOn: switches.isOn,
    pressed(id: RowId) {
      void load(); // again, where it has failed
      const on = !switches.isOn(id);
      if (on && !id.startsWith('lbl-')) api.onUserOn(id);
      set(id, on);
    },
  });

  function apply(id: ExtraRow, keep: boolean): void {
    const on = switches.isOn(id);
    ofPage[id]?.(on);
    lines.setOn(id as ExtraId, on);
    api.onChange(id, on, keep);
  }

  function set(id: ExtraRow, on: boolean, { keep = true } = {}): void {
    switches.set(id, on, keep);
    rows.paint();
    if (id === 'pistes') apply('lbl-ski', keep);
    apply(id, keep);
    api.poke();
  }

  async function loadLines(): Promise<void> {
    const [{ createMapLines }, { noteOf }] = await Promise.all([
      loadModule(() => import('./map-lines.ts')),
      loadModule(() => import('./row-notes.ts')),
    ]);
    rows.explain(noteOf);
    lines = createMapLines(api.lines);
    for (const id of LINES) lines.setOn(id as ExtraId, switches.isOn(id));
    api.poke();
  }

  /** Once; what a lost network kept off is tried again when it is back. */
  async function load(): Promise<void> {
    if (isLoading) return;
    isLoading = true;
    try {
      await loadLines();
    } catch (error) {
      console.warn('the lines of the map could not be loaded', error);
      isLoading = false;
      const stop = whenOnline(() => {
        stop();
        void load();
      });
    }
  }

  return {
    ...NO_OVERLAYS,
    isOn: switches.isOn,
    set,
    shareState: switches.shareState,
    syncUrl: switches.syncUrl,
    load,

    init() {
      for (const id of [...ids, 'lbl-ski' as const]) apply(id, false);
      switches.syncUrl();
    },

    dismiss: api.lines.card.close,
    closeCard: () => api.lines.card.close(),
    panelClosed: api.lines.card.panelClosed,

    pick: (x, y, touch, options) => api.pickLabel(x, y, touch) || lines.pick(x, y, touch, options),
    hoverLine: (x, y) => lines.hoverLine(x, y),
    clearLine: () => lines.clearLine(),
    clearHover: () => lines.clearLine(),

    flyingTo: (lon, lat, dist) => lines.flyingTo(lon, lat, dist),
    frame: (w, h, pixelRatio, exag) => lines.frame(w, h, pixelRatio, exag),
    relocate: () => lines.relocate(),
    redrape: () => lines.redrape(),
    cutNow: () => lines.cutNow(),
    cutting: () => lines.cutting(),
  };
}
