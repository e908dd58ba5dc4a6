// The state of the application, `S`: one record for as long as the page lives, which map and shell
// share. Each group says who writes it; everybody may read all of it.
import type { Vector3Like } from 'three';
import type { SnowLayer, TerrainCover } from '../core/map-layers.ts';
import type { DayRow, ProductIndex } from '../forecast/records.ts';
import { type ForecastState, noForecast } from '../forecast/state.ts';
import type { Frame } from '../geo/frame.ts';
import type { BendParams } from '../geo/globe-bend.ts';
import type { Region } from '../geo/regions.ts';
import type { CellStore } from '../ground/cells/cell-store.ts';
import type { LandcoverIndex } from '../ground/cells/landcover-release.ts';
import type { TerrainIndex } from '../ground/cells/terrain-index.ts';
import type { ImageryRegistry } from '../ground/pictures/imagery-registry.ts';
import type { AvalancheLayer } from './ports/avalanche.ts';
import type { LabelItem } from './ports/labels.ts';
import type { Globe, Overview } from './ports/overview.ts';
import type { PlaceRow } from './ports/places.ts';
import type { PointLayer } from './ports/point-layer.ts';
import { EMPTY_RANKING, type Ranking } from './ports/snow-ranking.ts';
import type { StationFile } from './ports/stations.ts';
import type { MapTerrainScene } from './scene/terrain-scene.ts';

/** A snow layer's opacity. Only that of a cover can be chosen. */
export const SNOW_OPACITY = 0.78;

/** Written by the shell's layer choice. At most one of `layer` and `terrain` is on. */
export interface LayerState {
  layer: SnowLayer;
  terrain: TerrainCover;
  /** The group chosen from, also while both are off. */
  primary: 'snow' | 'terrain';
  /** Percent. */
  terrainOpacity: number;
  /** Days that a change looks back, 1 to 5: on the map, at the spot and along lines. */
  since: number;
  /** Centimetres; thinner snow is not drawn. 0 to 10. */
  snowFloor: number;
  /** False when none is published; null while nobody has asked. */
  lcIx: LandcoverIndex | false | null;
  /** The snow legend's ends in metres, and where on the bar a value lies unless evenly, 0 to 1. */
  legend: { vmin: number; vmax: number; tickX?(value: number): number } | null;
  /** Null until somebody wants it. */
  avy: AvalancheLayer | null;
}

/** A forecast cell, or a block of ground that stands in for many, which the field plan may load. */
export interface CellEntry {
  readonly cid: string;
  /** South-west corner. */
  readonly lon: number;
  readonly lat: number;
  /** The middle, in metres of the range's frame. */
  readonly cx: number;
  readonly cz: number;
  readonly fillBlock: boolean;
  /** Ground without a forecast. */
  readonly fill: boolean;
}

/** Written by the map when it builds a range. Null before the first one. */
export interface RangeState {
  region: Region | null;
  frame: Frame | null;
  ts: CellStore | null;
  merc: MapTerrainScene | null;
  cells: readonly CellEntry[];
  terrainIndex: TerrainIndex | null;
  /** Why there is none, which keeps the snow off the map; null while it is still awaited. */
  terrainFailure: unknown;
  /** Why there are holes in the ground in view; null while there are none, or they may still be filled. */
  groundFailure: unknown;
  /** What the reset control returns to: camera and look point in metres of the range's frame. */
  home: { readonly p: Vector3Like; readonly t: Vector3Like } | null;
  /** Null where the page was opened without an overview. */
  ov: Overview | null;
  globe: Globe | null;
  /** The page's one registry, whatever the range. */
  readonly imagery: ImageryRegistry;
}

/** Written by the map in its loop. */
export interface ReliefState {
  /** World y is metres times this: 0 on the flat map. */
  exag: number;
  /** What `exag` is up close. */
  exagUser: number;
  /** How far the map is bent onto the globe, 0 to 1, and how this frame is; null for flat. */
  gk: number;
  bend: BendParams | null;
  /** Moves when somebody takes the camera, so that a landing under way lets go of it. */
  ovLandGen: number;
  // By the shell: whether the page opens on the overview, and the load of the globe's picture.
  ovLanding: boolean;
  globeP: Promise<boolean> | null;
}

/** The shown day's indexes, and those of the day that a change is counted from. */
export interface DayIndexes {
  readonly fine: ProductIndex | null;
  readonly coarse: ProductIndex | null;
  readonly pfine: ProductIndex | null;
  readonly pcoarse: ProductIndex | null;
}

/** Written by the map's field plan. */
export interface PlanState {
  /** Only the plan behind the loading screen may run. Start-up ends that. */
  firstPass: boolean;
  /** The loading screen hides the map: its frames are readied, not drawn. Start-up ends that. */
  isCovered: boolean;
  /** Passes under way, and the newest one's number. */
  lodBusy: number;
  lodGen: number;
  ix: DayIndexes | null;
  /** Milliseconds that passes held the page up, and how many of them longer than a frame. */
  lodSync: { n: number; sum: number; max: number; last: number; over16: number };
}

/** Written by places and labels. */
export interface PlaceState {
  /** Of all ranges visited, and of this one; null until its files are read. */
  places: readonly PlaceRow[] | null;
  placesBase: readonly PlaceRow[] | null;
  /** The open place, and the label or hut that glows for it. */
  highlightPlace: PlaceRow | null;
  highlight: LabelItem | null;
  highlightHut: string | null;
}

/** Written by stations, their files by the shell. */
export interface StationState {
  /** How right the forecast was, as its file says; null for no file. */
  accuracy: unknown;
  showStations: boolean;
  /** Files by path. */
  stationsByDate: Map<string, Promise<StationFile>>;
  /** The graded day on the map, which may be another than the shown one. */
  stationsDay: DayRow | null;
  stationsFallback: boolean;
  stations: StationFile | null;
  stationsLoading: boolean;
  /** In the reader's language. */
  stationsError: string | null;
  pointsSt: PointLayer | null;
  selectedStation: string | null;
  /** Centimetres of error at full colour. */
  errScale: number;
}

/** Written by the ranking of fresh snow. */
export interface RankingState {
  dumps: Ranking;
  dumpsMetric: 'fresh' | 'depth';
}

export interface AppState
  extends Readonly<ForecastState>,
    LayerState,
    RangeState,
    ReliefState,
    PlanState,
    PlaceState,
    StationState,
    RankingState {}

/** Before the address and the stored choices have had their say. */
export const startState = (
  imagery: ImageryRegistry,
  fieldCache: number,
): AppState & ForecastState => ({
  ...noForecast(fieldCache),

  layer: 'snow',
  terrain: 'off',
  primary: 'snow',
  terrainOpacity: 78,
  since: 3,
  snowFloor: 5,
  lcIx: null,
  legend: null,
  avy: null,

  region: null,
  frame: null,
  ts: null,
  merc: null,
  cells: [],
  terrainIndex: null,
  terrainFailure: null,
  groundFailure: null,
  home: null,
  ov: null,
  globe: null,
  imagery,

  exag: 1,
  exagUser: 1,
  gk: 0,
  bend: null,
  ovLandGen: 0,
  ovLanding: false,
  globeP: null,

  firstPass: true,
  isCovered: false,
  lodBusy: 0,
  lodGen: 0,
  ix: null,
  lodSync: { n: 0, sum: 0, max: 0, last: 0, over16: 0 },

  places: null,
  placesBase: null,
  highlightPlace: null,
  highlight: null,
  highlightHut: null,

  accuracy: null,
  showStations: false,
  stationsByDate: new Map(),
  stationsDay: null,
  stationsFallback: false,
  stations: null,
  stationsLoading: false,
  stationsError: null,
  pointsSt: null,
  selectedStation: null,
  errScale: 30,

  dumps: EMPTY_RANKING,
  dumpsMetric: 'fresh',
});
