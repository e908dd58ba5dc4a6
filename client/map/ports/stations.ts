// Snow stations: how far the model was off where somebody measured.
import type { DayRow } from '../../forecast/records.ts';

/** A mast on one day. Depths and errors are centimetres; null or nothing is no value. */
export interface StationRecord {
  /** The network's name, a colon, and the network's own id. */
  readonly id: string;
  readonly name?: string;
  readonly network: string;
  /** Metres above the sea. */
  readonly z?: number;
  readonly lat: number;
  readonly lon: number;
  /** The forecast product that it was compared with. */
  readonly product: string;
  /** How its own share of the error was learned from other winters, and that share. */
  readonly conversion?: string;
  readonly point_conversion_cm?: number | null;
  readonly obs_cm?: number | null;
  /** The model's depth. */
  readonly student_cm?: number | null;
  /** Model less observation, without that share and with it: above 0 the model's snow is too deep. */
  readonly err_converted_cm?: number | null;
  readonly err_raw_cm?: number | null;
}

/** A graded day, published the morning after. Both ranges share it. */
export interface StationFile {
  readonly stations: readonly StationRecord[];
  /** Of the forecast that was graded: YYYYMMDDHH, and its hours ahead. */
  readonly run?: string;
  readonly lead_h?: number;
}

/** What a marker on the map stands for. */
export interface StationMark {
  readonly kind: 'station';
  /** Among the markers. */
  readonly i: number;
  readonly s: StationRecord;
}

export interface Stations {
  /** The row whose file stands for a day: its own, or a near one. */
  gradedStationRow(rows: readonly DayRow[], index: number, maxBack?: number): DayRow | null;
  /** The day's file has come, or failed to. */
  buildStations(): void;
  /** Sets the markers on the drawn ground. */
  refreshStationHeights(): void;
  renderStationList(): void;
  /** How right the forecast was; null for no file, with the `reason` where it could not be read. */
  renderAccuracy(
    host: HTMLElement,
    file: unknown,
    options: { variant: 'chip' | 'card'; reason?: string },
  ): void;
  openStationsSheet(): void;
  /** The marker under a point of the window. */
  pickStation(x: number, y: number, touch: boolean): StationMark | null;
  /** Its card; `i` is -1 where it was not chosen by its marker. `dist`: metres to look at it from. */
  openStation(mark: Pick<StationMark, 'i' | 's'>, dist?: number): void;
  clearStationHighlight(): void;
  /** The switch of the markers. */
  setShowStations(on: boolean): void;
}

export const NO_STATIONS: Stations = {
  gradedStationRow: () => null,
  buildStations: () => {},
  refreshStationHeights: () => {},
  renderStationList: () => {},
  renderAccuracy: () => {},
  openStationsSheet: () => {},
  pickStation: () => null,
  openStation: () => {},
  clearStationHighlight: () => {},
  setShowStations: () => {},
};
