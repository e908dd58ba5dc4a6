// What the map's own files share: the handle that they make together, and what only they ask of each
// other. Each file takes this record and answers its share of it; index.ts puts the shares together.
// `now` is a frame's time. What a loop step runs answers whether the scene must be drawn.
import type { Vector3 } from 'three';
import type { JobTag } from '../core/net/job-tag.ts';
import type { WorldCorners } from '../geo/rectangles.ts';
import type { Region } from '../geo/regions.ts';
import type { GroundHit, GroundRay } from '../ground/ground-questions.ts';
import type { MercCaps } from '../merc/budgets.ts';
import type { CellEntry } from './app-state.ts';
import type { FlightOptions, PlannedView } from './camera/flight.ts';
import type { WantedPose } from './camera/pose.ts';
import type { MapEnv } from './env.ts';
import type { MapHandle, PlanParameters } from './map-handle.ts';
import type { SkyMarks } from './ports/sky.ts';
import type { FrameNews, MapCommands } from './view/mapview.ts';

/** In the order in which a step runs them. */
export interface LoopSteps {
  stepHand(now: number): boolean;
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
  /** Lines on the ground take on the window's size and the relief. */
  fitLines(): void;
}

/** Handed out by the map view. */
export type ViewCommands = Pick<MapCommands, 'labelScreen'> & {
  setCameraPose(pose: WantedPose): void;
  flyToPose(pose: WantedPose, options?: FlightOptions): Promise<void>;
};

export interface SharedMotion {
  /** When the last pass for a moving camera began. */
  lodLast: number;
  /** A pass is still choosing what to ask for. */
  readonly isPlanning: boolean;
  /** The user goes elsewhere: downloads that wait for the old view are dropped. */
  userJump(): void;
  /** Metres above the sea, or NaN. */
  cameraGroundAt(x: number, z: number): number;
  isGliding(): boolean;
  isOrbiting(): boolean;
  /** The camera departs for a place: what hands have begun ends, since it leaves the ground that they hold. */
  letGo(): void;
  /** Moves the ground that a pan holds, when the look point is taken once around the Earth. */
  moveHeld(dx: number, dz: number): void;
  /** The exaggeration that the look point's height stands for; `exag`, unless it missed the ground's rise. */
  lookExag: number;
  /**
   * The hand has let go: the look point slides along the view's middle ray onto the ground there. The
   * picture stays as it is. `fromM`: how far away the hand had left it.
   */
  settleLook(fromM?: number): void;
  /**
   * Every move of the camera ends here: it looks at the look point, which stays over the range. What is not finite
   * is given up for the last pose that was. True while the camera moves.
   */
  takePose(): boolean;
  /**
   * Where the look point may be. Without a globe there is nothing beyond the range's ground, and no way back;
   * null while that is not known, and with a globe.
   */
  lookBox(): WorldCorners | null;
  /** Exaggeration and flatness take their values for a view from `d` metres at once, without an ease. */
  settleRelief(d: number): void;
  /** The tilt just set is one to keep, though the relief has yet to ease. */
  keepTilt(): void;
  /**
   * Look point and camera of a pose. Heights are exaggerated by `exag`, the present factor when it is not
   * given.
   */
  poseEnds(pose: WantedPose, exag?: number): { target: Vector3; camera: Vector3 };
}

export interface SharedPlan {
  lodParams(d: number, first: boolean): PlanParameters;
  groundHit(ray: GroundRay): GroundHit | null;
  /** The drawn ground has changed. */
  scheduleSurfaceRedrape(): void;
  /** Lays the lines on the ground anew. */
  redrapeLines(): void;
  /** Cells and fill blocks of a range, as the terrain index lists them. */
  cellsOf(region: Region): CellEntry[];
  mercPreload(view: PlannedView): void;
  resortQueue(): void;
  farDetailFor(d: number, first?: boolean): boolean;
}

/** What the device may spend, by its tier, its heat and Low performance mode. */
export interface PictureBudget {
  effectivePixelRatio(): number;
  nodesCaps(): MercCaps;
}

/** How the screenshot mode hears of the loop. `now` defaults to its own clock's time. */
export interface ShotLoop {
  readonly shotLoop: {
    onCameraMove(now?: number): void;
    onContentChange(now?: number): void;
    /** On every step in which the camera rests. */
    tick(now: number): void;
    onFrameDrawn(now: number): void;
    /** Ends a shot, and waits for the next rest of the camera. */
    cancel(): void;
    /** Order of the scene's downloads while a shot loads; null at other times. */
    jobPriority(tag: JobTag, inView: boolean, distM: number): number | null;
  };
}

/** What only the loop uses. */
export interface LoopParts {
  readonly skyMarks: SkyMarks;
  /** To the subscribers of the map view. */
  deliverFrame(news: FrameNews): void;
}

export interface MapContext
  extends MapHandle,
    LoopSteps,
    FramePreparation,
    ViewCommands,
    SharedMotion,
    SharedPlan,
    PictureBudget,
    LoopParts,
    ShotLoop {
  readonly env: MapEnv;
}
