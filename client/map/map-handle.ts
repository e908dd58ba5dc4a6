// What the page can do with the map. Whoever needs a part of it asks for that group alone. Positions are
// metres of the range's frame (x east, y up and exaggerated, z south), or CSS pixels of the window.
import type {
  Mesh,
  Object3D,
  PerspectiveCamera,
  Raycaster,
  Scene,
  Texture,
  Vector3,
  Vector3Like,
  WebGLRenderer,
} from 'three';
import type { MapControls } from 'three/addons/controls/MapControls.js';
import type { Region, RegionId } from '../geo/regions.ts';
import type { TerrainIndex } from '../ground/cells/terrain-index.ts';
import type { Draped, DrapedOptions } from '../ground/draped/draped.ts';
import type { GroundHit, GroundRay } from '../ground/ground-questions.ts';
import type { Flight, FlightOptions, PlannedView } from './camera/flight.ts';
import type { CameraPose, GroundFootprint } from './camera/pose.ts';
import type { Lie } from './far/tilt.ts';
import type { CastShadows } from './ports/cast-shadows.ts';
import type { LayerSnapshot } from './ports/crossfader.ts';
import type { MakeGlass, MapGlass } from './ports/glass.ts';
import type { LabelEngine } from './ports/labels.ts';
import type { PointLayer } from './ports/point-layer.ts';
import type { SkyBg, SkyLevel } from './ports/sky.ts';
import type { Snowfall } from './ports/snowfall.ts';
import type { StationMark } from './ports/stations.ts';
import type { ShotIndicator } from './shot/shot-indicator.ts';
import type { MapView, PickRay } from './view/mapview.ts';

/** What drawing units are handed. */
export interface DrawingHandles {
  readonly scene: Scene;
  readonly camera: PerspectiveCamera;
  /** Its `target` is the look point. */
  readonly controls: MapControls;
  readonly canvas: HTMLCanvasElement;
}

export interface MapObjects extends DrawingHandles {
  readonly renderer: WebGLRenderer;
  readonly raycaster: Raycaster;
  readonly view: MapView;
  /** The dome, and what colours it. */
  readonly sky: Mesh;
  readonly skyBg: SkyBg;
  readonly castShadows: CastShadows;
  readonly snow: Snowfall;
  /** Null where the browser frosts the panels. */
  mapGlass: MapGlass | null;
  startGlass(make: MakeGlass): void;
  readonly gestures: CameraGestures;
  readonly shotMode: ShotMode;
}

export type CameraAction =
  | `pan-${'forward' | 'back' | 'left' | 'right'}`
  | `yaw-${'left' | 'right'}`
  | `tilt-${'up' | 'down'}`
  | `zoom-${'in' | 'out'}`
  | 'reset';

export interface CameraGestures {
  /** One press of a key; true when anything moves. */
  camKey(action: CameraAction): boolean;
  /** The present view is the one to reset to. */
  captureHome(): void;
  /** Halfway to the ground there; false when there is none. */
  doubleTapZoom(x: number, y: number): boolean;
  /** A second tap that drags: zooms (log of the distance, positive closer) or turns (radians). */
  dragZoomStart(x: number, y: number): boolean;
  dragZoom(logDist: number): void;
  dragYawStart(): boolean;
  dragYaw(rad: number): void;
  /** Ends what a tap or a zoom has left in motion. */
  cancelGlide(): void;
}

/** Sharpens the view when the camera holds still. */
export interface ShotMode {
  readonly enabled: boolean;
  setEnabled(on: boolean): void;
  indicator(): ShotIndicator | null;
}

/** How flat the map lay, and the camera over it. */
export interface CapturedRelief {
  readonly exag: number;
  readonly lookExag: number;
  readonly flat: number;
  readonly lie: Readonly<Lie>;
}

/** A view to come back to, also in another range. */
export interface CapturedView {
  /** The look point; null when the place is not to be kept. */
  readonly at: readonly [lon: number, lat: number] | null;
  readonly y: number;
  /** From there to the camera. */
  readonly offset: Vector3Like;
  readonly relief: CapturedRelief;
}

export interface MapCamera {
  /** The look point, as a copy. */
  target(): { x: number; y: number; z: number };
  cameraPose(): CameraPose;
  /** Metres to the look point. */
  viewDistance(): number;
  /** Radians from straight down; `d` is `viewDistance`. */
  polarAngle(d: number): number;
  /** Degrees, from top to bottom. */
  cameraFov(): number;
  distanceTo(x: number, y: number, z: number): number;
  /** From -1 to 1 across the screen; z above 1 is out of sight. */
  projectPoint(x: number, y: number, z: number): { x: number; y: number; z: number };
  /** Null while the horizon is in view. */
  groundFootprint(): GroundFootprint | null;
  /** Degrees that the compass needle is turned. */
  compassAngle(): number;
  /** True while the needle still swings. */
  updateCompass(
    compass: { update(camera: PerspectiveCamera, target: Vector3, now: number): boolean },
    now: number,
  ): boolean;
  /** For as long as the page lives. */
  onCameraChange(moved: () => void): void;
  /** Shifts the picture of a W x H window by so many pixels. */
  setViewOffset(W: number, H: number, dx: number, dy: number): void;
  clearViewOffset(): void;
  captureView(keepPlace: boolean): CapturedView;
  restoreView(view: CapturedView): void;
}

/** Ground under the pointer: null over the sky. */
export interface MapPointer {
  hitAt(x: number, y: number): GroundHit | null;
  /** The same in two steps, for several that test one ray. */
  aimRay(x: number, y: number): void;
  pickAimed(): GroundHit | null;
  pickGround(ray: GroundRay): GroundHit | null;
  screenRay(x: number, y: number): PickRay;
  pickPoints(layer: PointLayer, x: number, y: number, radius: number): StationMark | null;

  isPanning(): boolean;
  /** Panning or turning. */
  isDragging(): boolean;
  touchCount(): number;
  isMapTarget(element: EventTarget | null): boolean;
  capturePointer(id: number): void;
  setMapCursor(cursor: string): void;
  /** Heard after the map's own listeners. */
  onMapEvent<Type extends keyof HTMLElementEventMap>(
    type: Type,
    heard: (event: HTMLElementEventMap[Type]) => void,
    options?: AddEventListenerOptions,
  ): void;
}

export interface FlyToOptions {
  /** Metres from the place to the camera. */
  readonly dist?: number;
  /** Metres of the ground there. */
  readonly y?: number;
  /** Radians from straight down; else the present tilt, within limits. */
  readonly phi?: number;
  /** Degrees clockwise from north that the camera looks toward. */
  readonly az?: number;
}

export interface MapMotion {
  flyTo(lon: number, lat: number, options?: FlyToOptions): void;
  /** To a camera position and a look point. */
  startFly(camera: Vector3, target: Vector3, options?: FlightOptions): void;
  startFlyTo(
    x: number,
    y: number,
    z: number,
    targetX: number,
    targetY: number,
    targetZ: number,
    options?: FlightOptions,
  ): void;
  /** `step` sets the pose, from 0 to 1. */
  flyArc(step: (eased: number) => void, ms?: number): void;
  flyToOverview(): void;
  placeOverviewCamera(): void;
  faceNorth(): void;
  /** At once, camera and all; a `y` of NaN keeps the height. */
  moveTargetTo(x: number, y: number, z: number): void;
  /**
   * At once. What is not given is the range's own home view. Close to the ground and without `h`, the
   * camera follows the ground as finer heights come.
   */
  homeCamera(
    region: Region,
    lon?: number,
    lat?: number,
    dist?: number,
    az?: number,
    tilt?: number,
    h?: number,
  ): void;
  /** Where `flyTo` would end: metres and radians. */
  landingPose(
    lon: number,
    lat: number,
    dist?: number,
    phi?: number,
  ): { readonly t1: Vector3; readonly p1: Vector3 };
  /** The exaggeration that a view from `d` metres comes to rest with: heights of a flight's end take it. */
  exagAt(d: number): number;
  flyViews(now?: number): PlannedView[];
  /** Told where each `flyTo` is going. */
  setFlyHook(hook: (lon: number, lat: number, dist: number) => void): void;
  fly: Flight | null;
  /** How often the camera was sent to a place, by a flight or at once. */
  departures(): number;
  /** Metres that the ground has pushed the camera up. */
  lift: number;
}

export interface MapFrames {
  /** One step of the loop; a drawn frame; labels alone; a frame soon, for data that has come. */
  wake(): void;
  poke(): void;
  pokeLabels(): void;
  invalidate(): void;
  /** The driver has linked what the object is drawn with: whoever draws it sooner waits for that, and the page with him. */
  whenLinked(object: Object3D): Promise<void>;
  /** For so long the map only plans and uploads, and then draws. */
  holdDrawing(ms: number): void;
  camMoving(): boolean;
  /** Work that can wait should. */
  isIdleBlocked(): boolean;
  pixelRatio(): number;
  /** Called around each drawn frame. */
  fpsMeter: { begin(): void; end(now: number, readyMs: number): void } | null;
}

export interface PlanParameters {
  /** Metres around the look point: of the cells loaded, and of the 30 m fields. */
  readonly meshR: number;
  readonly fineFieldR: number;
  readonly maxTiles: number;
  /** Whether a cell's size on the screen counts, and from how many pixels a texel. */
  readonly screen: boolean;
  readonly ssePx?: number;
  readonly far?: true;
  /** Only cells under the screen are loaded, and those next to it. */
  readonly flat?: true;
}

export interface MapPlan {
  buildRegion(id: RegionId): void;
  setTerrainIndex(index: TerrainIndex): void;
  /** Settles when all that the pass asked for has come or failed. */
  updateLOD(first?: boolean, ahead?: readonly PlannedView[]): Promise<void>;
  lodFor(d: number, first: boolean): PlanParameters;
  scheduleCameraLOD(): void;
  /** One more pass when the camera has come to rest. */
  armRestPass(): void;
  /** Cancels the pass that follows the last camera move; null for none. */
  lodTimer: (() => void) | null;
  /** Loads first what lies near a place, belongs to an extra, or is a picture. */
  setLoadFocus(place: { kind: string; lon: number; lat: number } | null): void;
  focusLayer(id: string): void;
  focusImagery(): void;
}

export interface MapPicture {
  /** `force`: a field report is about to take the map. */
  applyLayerUniforms(force?: boolean): void;
  /** Null before a range is built. */
  layerSnapshot(): LayerSnapshot | null;
  layerCross(leaving: LayerSnapshot): void;
  /** A layer or a background other than plain pictures is drawn. */
  layerHeld(): boolean;
  setColorScale(ramp: Texture, low: number, high: number): void;
  /** Metres. */
  setDepthRange(high: number): void;
  setShadeMix(strength: number): void;
  setSnowFloor(cm: number): void;
  /** Edges of a square, west, north, east and south; and a position with its accuracy in metres. */
  setHighlightUniforms(
    square: readonly [x0: number, z0: number, x1: number, z1: number] | null,
    position: { readonly x: number; readonly z: number; readonly r: number } | null,
    dim: boolean,
  ): void;
  /** Where the user stands, and how sure that is, in metres; a radius of 0 for no disc. */
  setPositionDisc(x: number, z: number, r: number): void;
  /** Answers whether it is wanted now. */
  toggleSnowAnimation(): boolean;
  applyLowPerf(on: boolean): void;
  /** Gives the ground the nodes that the device may draw now; fewer while the map loads. */
  fitNodes(): void;
  /** 0, or 1 and 2 on a hot phone. */
  thermalTier: 0 | 1 | 2;
  applyThermalTier(tier: 0 | 1 | 2): void;
  skyLevel(): SkyLevel;
  /** Reads the day's weather for the sky. */
  loadSky(): void;
  /** The whole range is drawn in place of its ground. */
  ovShowing(d?: number): boolean;
  ovL1Pass(): void;
  /** How flat the map lies, 0 to 1. */
  flatCur: number;
}

export interface MapBuilders {
  /** `groundRevision` answers another value whenever the drawn ground has changed. */
  makeLabels(
    container: HTMLElement,
    heightAt: (x: number, z: number) => number,
    groundRevision?: () => unknown,
  ): LabelEngine;
  makePointLayer(): PointLayer;
  /** Stays where it lies on new ground, in another range and in a turned window. */
  makeDraped(options?: DrapedOptions): Draped;
  /** The map's handles with the caller's own members over them. */
  drawing<Options extends object>(options: Options): Omit<DrawingHandles, keyof Options> & Options;
  /** Takes the plain data that the map view's `setOverlay` is given under this id. */
  registerOverlay(id: string, take: (data: unknown) => void): void;
}

export interface MapHandle
  extends MapObjects,
    MapCamera,
    MapPointer,
    MapMotion,
    MapFrames,
    MapPlan,
    MapPicture,
    MapBuilders {}
