// What the spot, the pointer and the ranking need of the page around them.

import type { PanelFocus } from '../core/panel-focus.ts';
import type { Runtime } from '../core/runtime.ts';
import type { DayRow } from '../forecast/records.ts';
import type { PanelRoom } from '../look/panel-room.ts';
import type { AppState } from '../map/app-state.ts';
import type { MapEnv } from '../map/env.ts';
import type { MapHandle } from '../map/map-handle.ts';
import type { AvalancheCover } from '../map/ports/avalanche.ts';
import type { OverlayManager } from '../map/ports/extras.ts';
import type { PlaceNav, PlaceSearch } from '../map/ports/place-navigation.ts';
import type { Places } from '../map/ports/places.ts';
import type { StationFile, Stations } from '../map/ports/stations.ts';
import type { MeasureTool } from '../neighbours/measure.ts';
import type { Reports } from '../neighbours/reports.ts';
import type { SkiAreas } from '../neighbours/ski-areas.ts';
import type { Spot } from '../neighbours/spot.ts';
import type { TourEditor } from '../neighbours/tour-editor.ts';
import type { TourView } from '../neighbours/tours.ts';
import type { WxPreview } from '../neighbours/weather-preview.ts';

/** Some are put in after the page has started: ask for them when they are needed. */
export interface SpotNeighbours {
  readonly avalanche: AvalancheCover;
  readonly mapOv: OverlayManager;
  readonly measure: MeasureTool;
  readonly places: Places;
  readonly placeNav: PlaceNav;
  readonly reportsCtl: Reports;
  readonly search: PlaceSearch;
  readonly skiAreas: SkiAreas;
  readonly spot: Spot;
  readonly stations: Stations;
  readonly tourEd: TourEditor;
  readonly tourView: TourView;
  readonly wxPreview: WxPreview;
}

type Card =
  'readout' | 'bubble' | 'legend' | 'bar' | 'layerOp' | 'layerSince' | 'top' | 'layerMenu';
type SpotPart =
  | `spot${'Grab' | 'Up' | 'Ttl' | 'Body' | 'Act' | 'Resort' | 'Wx' | 'Actions'}`
  | `spot${'Report' | 'Tour' | 'Measure'}`;
type DumpsPart = `dumps${'Info' | 'Metric' | 'List' | 'Foot'}` | 'mDumps' | 'scrim';
export type PanelId =
  | `sheet${'Spot' | 'Dumps' | 'Menu' | 'Trust' | 'Measure' | 'Tour' | 'Report'}`
  | `sheet${'SkiArea' | 'Place' | 'Station'}`;

/**
 * What may close an open panel: any press on the map, or only one that ends as a tap, which then does nothing else; and
 * a press beside both the map and the panel.
 */
export type PanelPress = 'mapPress' | 'mapTap' | 'beside';

export interface SpotHost {
  readonly S: AppState;
  readonly $: (id: Card | SpotPart | DumpsPart | PanelId) => HTMLElement;
  readonly runtime: Runtime;
  /** The phone layout. */
  readonly mqPhone: { readonly matches: boolean };
  readonly REDUCED: boolean;
  readonly map: MapHandle;
  readonly panelRoom: PanelRoom;
  readonly panelFocus: PanelFocus;
  readonly env: MapEnv;
  readonly neighbours: SpotNeighbours;
  /** What the back button closes. */
  readonly overlays: { opened(id: 'readout'): void; closed(id: 'readout'): void };

  setDate(index: number, options?: { preview?: boolean }): Promise<void>;
  loadStations(row: DayRow): Promise<StationFile | null>;
  openSheet(id: PanelId): void;
  closeSheet(id: PanelId): void;
  /** Closes what does not go on while one looks elsewhere on the map. */
  makeWay(): void;
  /** Whether an open panel closes at such a press. */
  closesAt(press: PanelPress): boolean;
  closeAt(press: PanelPress): void;
  syncScrim(): void;
}
