// What the stations need of the page.

import type { Runtime } from '../core/runtime.ts';
import type { DayRow } from '../forecast/records.ts';
import type { PanelRoom } from '../look/panel-room.ts';
import type { AppState } from '../map/app-state.ts';
import type { MapEnv } from '../map/env.ts';
import type { MapHandle } from '../map/map-handle.ts';
import type { OverlayManager } from '../map/ports/extras.ts';
import type { PhoneBridge } from '../map/ports/phone.ts';
import type { PlaceNav } from '../map/ports/place-navigation.ts';
import type { StationFile } from '../map/ports/stations.ts';

type StationSheet = 'sheetStation' | 'sheetStations';

export interface StationsHost {
  readonly S: AppState;
  readonly runtime: Runtime;
  /** The phone layout. */
  readonly mqPhone: { readonly matches: boolean };
  $(id: 'stSearch' | 'stSort' | 'stShow'): HTMLInputElement;
  $(id: StationSheet | 'stCard' | 'stPills' | 'stList' | 'stListNote' | 'stListFoot'): HTMLElement;
  readonly panelRoom: PanelRoom;
  readonly map: Pick<
    MapHandle,
    | 'view'
    | 'makePointLayer'
    | 'pickPoints'
    | 'viewDistance'
    | 'target'
    | 'flyTo'
    | 'invalidate'
    | 'poke'
  >;
  readonly env: Pick<MapEnv, 'updateLegend' | 'loadIndex'>;
  readonly neighbours: {
    readonly mapOv: Pick<OverlayManager, 'closeCard' | 'set'>;
    readonly phone: Pick<PhoneBridge, 'site'>;
    readonly placeNav: Pick<PlaceNav, 'opened'>;
  };
  loadStations(row: DayRow): Promise<StationFile | null>;
  setDate(index: number, options: { keepStation: boolean }): Promise<void>;
  openSheet(id: StationSheet): void;
  closeSheet(id: StationSheet): void;
  onSheetClosed(id: StationSheet, run: () => void): void;
}
