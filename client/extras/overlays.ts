// The map's extras behind one manager: their switches, and what each switch drives.
import type { ExtraId, ExtraRow, OverlayManager } from '../map/ports/extras.ts';
import { NO_OVERLAYS } from '../map/ports/extras.ts';
import { createRows, type RowId } from './rows.ts';
import { createSwitches, type SwitchesOptions } from './switches.ts';

type Switched = (on: boolean) => void;

/** What the page brings. An extra that it draws itself has a row when there is a handler for it. */
export interface OverlaysApi extends SwitchesOptions {
  readonly rows: HTMLElement;
  /** Places have names on the map. */
  readonly hasNames: boolean;
  readonly onWinter?: Switched;
  readonly onSuggest?: Switched;
  readonly onShadows?: Switched;
  readonly onStations?: Switched;
  /** After every change of a switch, and for each once at the start. */
  onChange(id: ExtraRow, on: boolean, keep: boolean): void;
  /** A person is about to switch it on. */
  onUserOn(id: ExtraRow): void;
  poke(): void;
}

export function createOverlays(api: OverlaysApi): OverlayManager {
  const switches = createSwitches(api);
  const layers: Partial<Record<ExtraId, Switched>> = {
    winter: api.onWinter,
    suggest: api.onSuggest,
    shadows: api.onShadows,
    stations: api.onStations,
  };

  const isName = (id: ExtraRow) => id.startsWith('lbl-');
  const paintRows = createRows(api.rows, {
    has: (id) => (isName(id) ? api.hasNames : layers[id as ExtraId] !== undefined),
    isOn: switches.isOn,
    pressed(id: RowId) {
      const on = !switches.isOn(id);
      if (on && !isName(id)) api.onUserOn(id);
      set(id, on);
    },
  });

  function apply(id: ExtraRow, keep: boolean): void {
    const on = switches.isOn(id);
    if (!isName(id)) layers[id as ExtraId]?.(on);
    api.onChange(id, on, keep);
  }

  function set(id: ExtraRow, on: boolean, { keep = true } = {}): void {
    switches.set(id, on, keep);
    paintRows();
    if (id === 'pistes') apply('lbl-ski', keep);
    apply(id, keep);
    api.poke();
  }

  return {
    ...NO_OVERLAYS,
    isOn: switches.isOn,
    set,
    shareState: switches.shareState,
    syncUrl: switches.syncUrl,

    init() {
      const ids = Object.keys(switches.shareState()) as ExtraRow[];
      for (const id of [...ids, 'lbl-ski' as const]) apply(id, false);
      switches.syncUrl();
    },
  };
}
