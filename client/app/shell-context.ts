// What the shell's files share. Each is handed this record, so that none imports another that needs it in
// turn. app.ts fills it part by part: while one is made, it finds there only those above it.

import type { SnowLayer, TerrainCover } from '../core/map-layers.ts';
import type { PanelFocus } from '../core/panel-focus.ts';
import type { Runtime } from '../core/runtime.ts';
import type { ForecastRoots } from '../forecast/manifest.ts';
import type { DayRow } from '../forecast/records.ts';
import type { RegionId } from '../geo/regions.ts';
import type { PanelRoom } from '../look/panel-room.ts';
import type { AppState } from '../map/app-state.ts';
import type { WantedPose } from '../map/camera/pose.ts';
import type { MapEnv } from '../map/env.ts';
import type { MapHandle } from '../map/map-handle.ts';
import type { StationFile } from '../map/ports/stations.ts';
import type { Quality } from '../map/quality.ts';
import type { PanelPress } from '../spot/host.ts';
import type { GroundLinks } from './boot/link-ground.ts';
import type { WhenSharp } from './boot/when-sharp.ts';
import type { Neighbours } from './neighbours.ts';
import type { OpenOverlays } from './open-overlays.ts';
import type { FindElement, SheetId } from './page-elements.ts';
import type { ShellNews } from './shell-news.ts';

/** Where published data lie, fixed when the page loads; no address ends in a slash. */
export interface DataRoots extends ForecastRoots {
  readonly SITE: string;
  readonly TERRAIN: string;
  readonly MERC_ROOT: string;
  readonly AVALANCHE: string;
  /** Forecasts of mobile coverage, with a slash at the end; null for none. */
  readonly COVERAGE: string | null;
}

export interface DayCommands {
  /** By its place among the rows. Settles when the day's snow has come. */
  setDate(
    index: number,
    options?: { fromUser?: boolean; keepStation?: boolean; preview?: boolean },
  ): Promise<void>;
  renderDatePill(): void;
  /** Reads the days beside the shown one when nothing else is wanted. */
  schedulePrefetch(): void;
  /** The graded stations that stand for a day. */
  reloadStations(index: number): void;
  /** Each file is read once for all who ask. Null for a day without one; rejects when the read fails. */
  loadStations(row: DayRow): Promise<StationFile | null>;
}

export interface LayerCommands {
  /** `persist` false leaves the stored choice alone, here and below. */
  setDataLayer(
    primary: 'snow' | 'terrain',
    layer: SnowLayer,
    terrain: TerrainCover,
    persist?: boolean,
  ): void;
  setSince(days: number): void;
  setLayerOpacity(percent: number, persist?: boolean): void;
  /** Writes the choice into an address in its long form, with the half of the day that dangers are shown for. */
  setLayerParams(address: URL): void;
  paintLayerSummaries(): void;
  setDepthScaleNow(): void;
}

export interface RangeCommands {
  /**
   * Settles when the range's first plan has; the range itself stands as soon as the call returns. It opens
   * at its home view, with `keepView` at the same place on Earth, or at the view `from`.
   */
  switchRegion(id: RegionId, options?: { keepView?: boolean; from?: WantedPose }): Promise<void>;
  /** The overview in the shown day's snow: whether it is drawn. */
  ovDay(): Promise<boolean>;
  ovBase(): void;
  /** Takes off what the overview cannot show. */
  syncOverviewTerrain(): void;
}

export interface SheetCommands {
  /** Makes way for it. */
  openSheet(id: SheetId): void;
  closeSheet(id: SheetId): void;
  closeSheets(except?: readonly SheetId[]): void;
  /** Closes what does not go on beside that panel or, without one, beside the search or another part of the map. */
  makeWay(next?: SheetId): void;
  /** Somebody searches, or looks at another part of the map; for as long as the page lives. */
  onLookElsewhere(run: () => void): void;
  /** Whether an open sheet closes at such a press. */
  closesAt(press: PanelPress): boolean;
  closeAt(press: PanelPress): void;
  syncScrim(): void;
  syncMenuBtn(): void;
  /** Right before it is shown, and when it has closed; for as long as the page lives. */
  onSheetOpening(id: SheetId, run: () => void): void;
  onSheetClosed(id: SheetId, run: () => void): void;
}

export interface ChromeCommands {
  syncChromeState(): void;
  /** Keeps the labels clear of bars and panels, from the next frame on. */
  syncLabelRoom(): void;
  /** So far, the name of something has told where the map is. From now on the address does so itself. */
  nameCamera(): void;
}

/** What stands before the map does. */
export interface ShellBase {
  readonly S: AppState;
  readonly QUALITY: Quality;
  /** The address's keys as the page was opened. */
  readonly q: URLSearchParams;
  readonly $: FindElement;
  readonly runtime: Runtime;
  readonly roots: DataRoots;
  /** The phone layout. */
  readonly mqPhone: Pick<MediaQueryList, 'matches' | 'addEventListener'>;
  /** The reader prefers less motion. */
  readonly REDUCED: boolean;

  readonly panelFocus: PanelFocus;
  /** What the map may call, the shell's files may too. */
  readonly env: MapEnv;
  readonly neighbours: Neighbours;
  readonly news: ShellNews;
  readonly overlays: OpenOverlays;
}

export interface ShellCommands
  extends DayCommands,
    LayerCommands,
    RangeCommands,
    SheetCommands,
    ChromeCommands {}

export interface ShellContext extends ShellBase, ShellCommands {
  readonly map: MapHandle;
  readonly groundLinks: GroundLinks;
  /** What is read before anybody asks for it waits for this. */
  readonly whenSharp: WhenSharp;
  readonly panelRoom: PanelRoom;
}
