// The map's extras behind one manager: their switches, and what each switch drives.
import {
  type ExtraRow,
  type LabelGroup,
  NO_OVERLAYS,
  type OverlayManager,
} from '../map/ports/extras.ts';
import { createRows, type RowId } from './rows.ts';
import { createSwitches, type SwitchesOptions } from './switches.ts';

type Switched = (on: boolean) => void;

/** What the page brings. Extras and names that it draws itself have rows when it can switch them. */
export interface OverlaysApi extends SwitchesOptions {
  readonly rows: HTMLElement;
  readonly onWinter?: Switched;
  readonly onSuggest?: Switched;
  readonly onShadows?: Switched;
  readonly onStations?: Switched;
  readonly setLabelGroupOff?: (group: LabelGroup, off: boolean) => void;
  /** After every change of a switch, and for each once at the start. */
  onChange(id: ExtraRow, on: boolean, keep: boolean): void;
  /** A person is about to switch it on. */
  onUserOn(id: ExtraRow): void;
  poke(): void;
}

export function createOverlays(api: OverlaysApi): OverlayManager {
  const switches = createSwitches(api);
  const { setLabelGroupOff } = api;
  const ofNames = (group: LabelGroup): Switched | undefined =>
    setLabelGroupOff && ((on) => setLabelGroupOff(group, !on));
  const layers: Partial<Record<ExtraRow, Switched>> = {
    winter: api.onWinter,
    suggest: api.onSuggest,
    shadows: api.onShadows,
    stations: api.onStations,
    'lbl-peaks': ofNames('peaks'),
    'lbl-towns': ofNames('towns'),
    'lbl-ski': ofNames('ski'),
  };

  const paintRows = createRows(api.rows, {
    has: (id) => layers[id] !== undefined,
    isOn: switches.isOn,
    pressed(id: RowId) {
      const on = !switches.isOn(id);
      if (on && !id.startsWith('lbl-')) api.onUserOn(id);
      set(id, on);
    },
  });

  function apply(id: ExtraRow, keep: boolean): void {
    const on = switches.isOn(id);
    layers[id]?.(on);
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
