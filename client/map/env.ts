// What the map is handed by the page, `env`. The map reads each member when it needs it and keeps none,
// but for those of `MapSettings`: much of it is made after the map, and before the first frame.

import type { LayerId } from '../core/map-layers.ts';
import type { Runtime } from '../core/runtime.ts';
import type { Forecast } from '../forecast/forecast.ts';
import type { DayRow, ProductIndex } from '../forecast/records.ts';
import type { CellTile } from '../ground/cells/cell-tile.ts';
import type { CheckedUploadQueue } from '../ground/uploads.ts';
import type { AppState } from './app-state.ts';
import type { Follow } from './follow/follow.ts';
import type { BackgroundControl } from './ports/background.ts';
import type { LayerFx } from './ports/crossfader.ts';
import type { OverlayManager } from './ports/extras.ts';
import type { LabelEngine } from './ports/labels.ts';
import type { RegionPlaces } from './ports/name-layers.ts';
import type { Quality } from './quality.ts';
import type { SceneMakers } from './scene/scene-makers.ts';
import type { ShotIndicator } from './shot/shot-indicator.ts';
import type { MapCommands } from './view/mapview.ts';

/** The loading screen. */
export interface Splash {
  readonly active: boolean;
  expectBytes(bytes: number): void;
  hide(): void;
  fail(message: string): void;
}

/** There before the map is made. */
export interface MapSettings extends Forecast {
  readonly S: AppState;
  readonly QUALITY: Quality;
  /** The address's keys as the page was opened. */
  readonly q: URLSearchParams;
  $(id: 'view' | 'ctlOverview'): HTMLElement;
  readonly runtime: Runtime;
  /** Motion is unwanted: the camera is there at once. */
  readonly REDUCED: boolean;
  /** The page's one way to the GPU, which imagery shares. */
  readonly uploads: CheckedUploadQueue;
  readonly splash: Splash;
  /** Roots of the terrain release and of its tiles, without a final slash. */
  readonly TERRAIN: string;
  readonly MERC_ROOT: string;
  readonly make: SceneMakers;
}

export interface MapLook {
  readonly layerFx: LayerFx;
  readonly season: BackgroundControl;
  lowPerf(): boolean;
}

/** Layer, background and day are the shell's to change. */
export interface PageCommands extends Pick<MapCommands, 'setBackground' | 'setDate'> {
  setLayer(id: LayerId): void;
}

/** How the day's snow is drawn. */
export interface MapDays {
  /** Binds a cell's snow, now or when it has been read, unless `dateGen` has moved by then. */
  applyField(
    tile: CellTile,
    indexA: ProductIndex | null,
    indexB: ProductIndex | null,
    dateGen: number,
  ): Promise<void>;
  ovEnabled(): boolean;
  /** Whether the range's overview can be shown. */
  ovLoad(): Promise<boolean>;
}

/** What the page repaints when the field plan has got further. */
export interface AfterPlan {
  updateLegend(): void;
  /** Whether any of the day's indexes came, and why the others did not. */
  updateDayNotice(row: DayRow | null, drew?: boolean, errors?: readonly unknown[]): void;
  renderAbout(): void;
  /** A cell that holds new snow is named. */
  scheduleDumps(tile?: CellTile): void;
  scheduleDepthScale(): void;
  redrapeOverlays(): void;
  refreshStationHeights(): void;
}

export interface AfterRangeBuild {
  regionBuilt(): void;
  winterImageryOn(): boolean;
  applyWinter(first?: boolean): void;
}

/** Within the frame loop, or right at a press. */
export interface EachFrame {
  /** Before the scene is drawn. */
  linesFrame(): void;
  /** After it; `labelsOnly`: nothing but the labels was asked for. */
  afterRender(now: number, labelsOnly?: boolean): void;
  /** Keeps the look point clear of an open card when the window changes. */
  frameAboveCard(): void;
  /** A touch with no other finger down; true makes it the second tap of a pair. */
  dtapDown(event: PointerEvent): boolean;
  dtapAbort(): void;
}

export interface MapHooks {
  /** A field report owns the map. */
  reportingMap(): boolean;
  /** The address of the view on the screen. */
  viewUrl(): URL;
  toast(text: string, ms?: number): void;
  onShotState?(indicator: ShotIndicator | null): void;
  /** As the phone app knows it; undefined where only the browser can tell. */
  deviceMemoryGB(): number | undefined;
  /** The device has grown hotter or cooler. */
  onThermalTier?(): void;
  // The avalanche layer works ahead while nothing else happens.
  onAvyInput?(): void;
  onAvyCameraMove?(): void;
  onAvyIdleKick?(): void;
}

/** Made with the map's help. */
export interface LaterMembers {
  labels: LabelEngine;
  regionPlaces: RegionPlaces;
  mapOv: Pick<OverlayManager, 'cutNow' | 'cutting'>;
  follow: Pick<Follow, 'state' | 'step' | 'isTracking'>;
  frameWatch: { frame(now: number, sinceLastMs: number): void };
}

export interface MapEnv
  extends MapSettings,
    MapLook,
    PageCommands,
    MapDays,
    AfterPlan,
    AfterRangeBuild,
    EachFrame,
    MapHooks,
    LaterMembers {}
