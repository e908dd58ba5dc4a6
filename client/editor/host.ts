// What the page does for the tour editor.
import type { PerspectiveCamera, Scene } from 'three';
import type { Runtime } from '../core/runtime.ts';
import type { TourGraph } from '../extras/graph/ribbon-layer.ts';
import type { LineFeature } from '../extras/lines/line-feature.ts';
import type { PisteLayer } from '../extras/lines/piste-layer.ts';
import type { SkiStatus } from '../extras/status/live-status.ts';
import type { Frame } from '../geo/frame.ts';
import type { LonLat } from '../geo/lon-lat.ts';
import type { CellStore } from '../ground/cells/cell-store.ts';
import type { GroundHit } from '../ground/ground-questions.ts';
import type { FlyToOptions } from '../map/map-handle.ts';
import type { PassVerdict } from '../map/ports/labels.ts';
import type { PlaceRow } from '../map/ports/places.ts';
import type { SharedInstant } from '../neighbours/shared-instant.ts';
import type { SavedMapView, TourDocument } from '../route/document/types.ts';
import type { SnowSample } from '../route/line/sample-line.ts';
import type { PisteGeometry } from '../snowtemp/line/plan.ts';
import type { PisteTempSnapshot } from '../snowtemp/view/tracked-line.ts';
import type { NamedPlace } from '../tour/name/labels.ts';
import type { ProfileStrip } from '../tour/strip/profile-strip.ts';
import type { TourDrafts } from './document/drafts.ts';
import type { HazardSource } from './hazards/hazard-source.ts';

/** Sun and snow along the tour. */
export interface RouteSun {
  /** Tells of it at each step until another one is asked for; rejects where its code does not come. */
  track(
    route: Extract<PisteGeometry, { kind: 'route' }>,
    tell: (snapshot: PisteTempSnapshot) => void,
  ): Promise<void>;
  stop(): void;
}

export interface TourEditorHost {
  readonly runtime: Runtime;
  readonly drafts: TourDrafts;
  /** The browser deletes them after seven days without a visit. */
  isForgetful(): boolean;
  readonly scene: Scene;
  readonly camera: PerspectiveCamera;
  /** The map's. */
  readonly canvas: HTMLCanvasElement;
  /** Null until a range is built. */
  ts(): CellStore | null;
  frame(): Frame | null;
  /** How much higher than in nature the ground is drawn, and how much it is near the ground. */
  exag(): number;
  exagUser(): number;
  poke(): void;
  toast(text: string, ms?: number): void;
  /** The ground under a point of the window, in CSS pixels. */
  pick(x: number, y: number): GroundHit | null;
  /** Where the summit, pass, hut, stop or car park is whose name or sign is there. */
  signAt(x: number, y: number, touch: boolean): LonLat | null;

  /** Of the shown day; null and -1 until they have come. */
  snowAt(lon: number, lat: number): SnowSample | null;
  landcoverAt(lon: number, lat: number): number;
  /** Whenever any of it has come. */
  onLanded(landed: () => void): void;
  linePending(what: 'snow' | 'land'): boolean;
  readonly danger: HazardSource;
  /** Days over which snow is compared. */
  since(): number;
  fmtSnow(metres: number): string;

  /** The part of the map that no panel covers, in CSS pixels of the canvas. */
  room(): { readonly l: number; readonly t: number; readonly r: number; readonly b: number };
  flyTo(lon: number, lat: number, options: FlyToOptions): void;
  /**
   * Flies to a place, as far away as `distM`, or goes along with it at the present distance. It comes to stand
   * beside the panels.
   */
  show(at: LonLat, distM: number): void;
  follow(at: LonLat): void;
  /** A tour of another range brings that range onto the map. False for one outside all of them. */
  showRange(starts: readonly LonLat[]): boolean;

  /** Shows a place of the profile on the map; null takes it off. */
  cursor(at: LonLat | null): void;
  /** Loaded so far. */
  places(): readonly PlaceRow[];
  /** Within some two kilometres of any of the points. Neither rejects. */
  huts(points: readonly LonLat[]): Promise<readonly NamedPlace[]>;
  /** Of kind "bus" or "train". */
  stops(points: readonly LonLat[]): Promise<readonly NamedPlace[]>;
  /** Which build of the page this is, for the tour's own records. */
  build(): string;
  /** Of the roads and paths in a cell of the range on the map. */
  roadsUrl(cell: string): string;
  /** Which lifts run, and what the chosen ski pass says of a ski area; null without one. */
  skiStatus(): SkiStatus;
  passOn(areaId: string, name: string): PassVerdict | null;
  /** As they are on the map. */
  pistes(): Pick<PisteLayer, 'visible' | 'feats' | 'linesAt' | 'pick'>;
  showPistes(): void;
  /** Whether or not the map shows them; more may come along. Doesn't reject. */
  liftsAt(points: readonly LonLat[]): Promise<readonly LineFeature[]>;
  /** What has been read of the tours' network; null for nothing. */
  tourGraph(): TourGraph | null;
  /** Reads it along a tour. */
  readTourGraph(points: readonly LonLat[]): Promise<void>;

  /** The sheet that the editor fills, and what its close button does. */
  readonly panel: HTMLElement;
  onClose(): void;
  /** A dialog lies over the sheet: the back button closes it alone. Answers what to call once it has closed. */
  dialogOpened(close: () => void): () => void;
  /** The numbers of the tour on show are others. */
  onSummary(): void;
  readonly strip: ProfileStrip;
  /** The strip's clock. */
  readonly time: SharedInstant;
  readonly sun?: RouteSun;
  /** The map's look, to go with a saved tour. */
  viewState(points: readonly LonLat[]): SavedMapView;
  /** Within the press that asked for it. */
  handOver(name: string, text: string, type: string): void;
  /** Tells the person how it went. */
  publishTour(slug: string, doc: TourDocument): Promise<void>;
}
