// What the map's own files share: the handle that they make together, and what only they ask of each
// other. Each file takes this record and answers its share of it; index.ts puts the shares together.
// `now` is a frame's time. What a loop step runs answers whether the scene must be drawn.
import type { GroundHit, GroundRay } from '../ground/ground-questions.ts';
import type { MercCaps } from '../merc/budgets.ts';
import type { MapEnv } from './env.ts';
import type { FlightOptions, PlannedView } from './flight.ts';
import type { MapHandle, PlanParameters } from './map-handle.ts';
import type { MapCommands } from './mapview.ts';
import type { WantedPose } from './pose.ts';

/** In the order in which a step runs them. */
export interface LoopSteps {
  stepGlide(now: number): boolean;
  stepFlight(now: number): boolean;
  /** Sets a camera that a link put close to the ground onto the finer ground that has come. */
  rebaseDeepLink(): boolean;
  /** Lays the relief and the camera down, from afar. */
  collapse(now: number): boolean;
  globeFrame(now: number): boolean;
  keepAboveGround(): boolean;
  atmosphere(): boolean;
}

/** Before the scene is drawn; `d` is metres to the look point. */
export interface FramePreparation {
  ovFrame(d: number): void;
  reliefFade(d: number): void;
  skyCull(): void;
  /** CSS pixels between the vertices of the ground. */
  mapCullPx(d: number): number;
}

/** Handed out by the map view. */
export type ViewCommands = Pick<MapCommands, 'labelScreen'> & {
  setCameraPose(pose: WantedPose): void;
  flyToPose(pose: WantedPose, options?: FlightOptions): Promise<void>;
};

export interface SharedMotion {
  /** When the last pass for a moving camera began. */
  lodLast: number;
  /** The user goes elsewhere: downloads that wait for the old view are dropped. */
  userJump(): void;
  /** Metres above the sea, or NaN. */
  cameraGroundAt(x: number, z: number): number;
  isGliding(): boolean;
}

export interface SharedPlan {
  lodParams(d: number, first: boolean): PlanParameters;
  groundHit(ray: GroundRay): GroundHit | null;
  /** The drawn ground has changed. */
  scheduleSurfaceRedrape(): void;
  mercPreload(view: PlannedView): void;
  resortQueue(): void;
  farDetailFor(d: number, first?: boolean): boolean;
}

/** What the device may spend, by its tier, its heat and Low performance mode. */
export interface PictureBudget {
  readonly thermalTier: 0 | 1 | 2;
  effectivePixelRatio(): number;
  nodesCaps(): MercCaps;
}

export interface MapContext
  extends MapHandle,
    LoopSteps,
    FramePreparation,
    ViewCommands,
    SharedMotion,
    SharedPlan,
    PictureBudget {
  readonly env: MapEnv;
}
