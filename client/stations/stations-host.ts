// What the stations need of the page.
import type { DayRow } from '../core/forecast-data.ts';
import type { Runtime } from '../core/runtime.ts';
import type { AppState } from '../map/app-state.ts';
import type { MapEnv } from '../map/env.ts';
import type { MapHandle } from '../map/map-handle.ts';
import type { OverlayManager } from '../map/ports/extras.ts';
import type { StationFile } from '../map/ports/stations.ts';

type StationSheet = 'sheetStation' | 'sheetStations';

export interface StationsHost {
  readonly S: AppState;
  readonly runtime: Runtime;
  $(id: 'stSearch' | 'stSort' | 'stShow'): HTMLInputElement;
  $(
    id:
      | StationSheet
      | 'sheetReport'
      | 'top'
      | 'rpReticle'
      | 'stCard'
      | 'stPills'
      | 'stList'
      | 'stListNote'
      | 'stListFoot',
  ): HTMLElement;
  /** The phone layout. */
  readonly mqPhone: Pick<MediaQueryList, 'matches'>;
  readonly map: Pick<
    MapHandle,
    | 'view'
    | 'makePointLayer'
    | 'pickPoints'
    | 'viewDistance'
    | 'target'
    | 'flyTo'
    | 'setViewOffset'
    | 'clearViewOffset'
    | 'invalidate'
    | 'poke'
  >;
  readonly env: Pick<MapEnv, 'updateLegend' | 'loadIndex'>;
  readonly neighbours: { readonly mapOv: Pick<OverlayManager, 'set'> };
  loadStations(row: DayRow): Promise<StationFile | null>;
  setDate(index: number, options: { keepStation: boolean }): Promise<void>;
  openSheet(id: StationSheet): void;
  closeSheet(id: StationSheet): void;
  closeSheets(): void;
  onSheetClosed(id: StationSheet, run: () => void): void;
}

export const isOpen = (sheet: HTMLElement): boolean => sheet.classList.contains('open');
