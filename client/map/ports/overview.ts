// The whole range from far out: a coarse relief in the day's snow, and the globe beneath it.
//
// There is no stand-in: a map without them is a map that somebody opened without an overview.
import type { Frustum, Mesh, Scene, Vector3 } from 'three';
import type { FieldStats } from '../../core/raster/nq1.ts';
import type { Frame } from '../../geo/frame.ts';
import type { BendParams } from '../../geo/globe-bend.ts';
import type { GeoBox, WorldRect } from '../../geo/rectangles.ts';
import type { RegionId } from '../../geo/regions.ts';
import type { CellStore } from '../../ground/cells/cell-store.ts';
import type { GroundHit, GroundRay, HeightFunction } from '../../ground/ground-questions.ts';
import type { MeshUniforms, SharedUniforms } from '../../ground/shader/terrain-uniforms.ts';
import type { Upload } from '../../ground/upload-queue.ts';
import type { GroundTiles } from '../../merc/release/coverage.ts';

export interface OverviewNode {
  /** A square of 0.8 degrees by its south-west cell. */
  readonly key: string;
  readonly rect: WorldRect;
  readonly mat: { readonly uniforms: MeshUniforms };
  readonly mesh: Mesh;
}

/** A range on the screen, with those beside it in the snow that they wear. */
export interface ReliefRange {
  readonly region: RegionId;
  readonly also?: readonly Pick<OverviewImage, 'region' | 'U'>[];
}

export interface OverviewTerrain {
  /** All that was asked for has been built. */
  readonly ready: boolean;
  readonly nodes: ReadonlyMap<string, OverviewNode>;
  /** Of each range drawn; empty until they are known. */
  readonly bboxes: readonly GeoBox[];
  /**
   * Tells the expected bytes once; rejects when a part cannot be read. `view` leaves out what it does not show:
   * that comes with the next load.
   */
  load(onBytes: (bytes: number) => void, view?: Frustum): Promise<void>;
  /** To the frame and the ground of another range. */
  moveTo(store: CellStore, frame: Frame, range: ReliefRange): void;
  setVisible(on: boolean): void;
  /** Draws the nodes that the view shows. */
  cull(view: Frustum, bend: BendParams | null): void;
  /** Metres above the sea, or NaN. */
  heightAt: HeightFunction;
  intersect(ray: GroundRay, exag: number): GroundHit | null;
  dispose(): void;
}

/** What the ground wears a range's snow by. */
export type ImageUniforms = Pick<
  SharedUniforms,
  | 'ovTex'
  | 'ovRect'
  | 'ovOn'
  | 'ovNone'
  | 'ovDmax'
  | 'ovTexB'
  | 'ovOnB'
  | 'ovDmaxB'
  | 'ovTexPA'
  | 'ovPrec'
>;

/** A day's snow over a range. Paths are those of the day's row; null draws nothing. */
export interface OverviewImage {
  readonly region: RegionId;
  /**
   * The day's picture, and that of the day that a change is counted from: drawn, or on its way. One that failed counts
   * again once it is drawn.
   */
  readonly hasDay: boolean;
  readonly hasBase: boolean;
  readonly U: ImageUniforms;
  /** Metres a texel. */
  readonly texelM: number;
  readonly stats: FieldStats | null;
  /** The sharper pictures that the day has, by their nodes; null for none. */
  readonly l1: { readonly nodes: Readonly<Record<string, object>> } | null;
  /** How many of them are kept at most. */
  readonly l1Cap: number;
  /** Some of it is an earlier run's, since the network did not bring this one's. */
  readonly standsIn?: boolean;
  /** Told when a day with sharper pictures is there, and of each of them that has come. */
  onL1: (() => void) | null;
  /** The same root again has what stands in asked for anew. */
  setDataRoot(root: string): void;
  /** Both answer whether something is drawn. Another day takes the change with it. */
  setDay(path: string | null | undefined, date: string): Promise<boolean>;
  /** The day that a change is counted from. */
  setBase(path: string | null | undefined): Promise<boolean>;
  /** Asks for a node's sharper picture on one mesh; the smallest `order` is read first. */
  l1Use(uniforms: MeshUniforms, key: string, order?: number): void;
  l1Pump(): void;
  /** To the frame and the ground of another range; `own` as when it was made. */
  moveTo(store: CellStore, frame: Frame, own: boolean): void;
  dispose(): void;
}

/** The Earth around the range. */
export interface Globe {
  readonly u: { readonly hasEarth: { readonly value: boolean | number } };
  /** Whose picture it wears. */
  readonly attribution: string;
  /** False when the Earth stays plain. */
  load(): Promise<boolean>;
  /** Ids of the cells that have a forecast. */
  setFootprint(cells: readonly string[]): void;
  setFrame(frame: Frame): void;
  /** `drop` is metres below the bent ground. True when the picture changed. */
  update(bend: BendParams | null, on: boolean, drop: number, sunDir: Vector3): boolean;
}

/** A range's overview as the state holds it. */
export interface Overview {
  readonly terrain: OverviewTerrain;
  image: OverviewImage;
  /** One for each other range, drawn beside this one. */
  images2: readonly OverviewImage[];
  /** Greatest exaggeration, far out. */
  readonly exagMax: number;
  /** Somebody has asked for it. */
  wanted?: boolean;
  /** The last load found no relief. */
  failed?: boolean;
  loadP: Promise<boolean> | null;
  /** Why the shown day's picture could not be read; null once it is drawn, undefined while nobody knows. */
  dayError?: unknown;
  /** How many pictures of days are on their way. */
  coming?: number;
}

export interface OverviewMakers {
  terrain(
    store: CellStore,
    scene: Scene,
    frame: Frame,
    options: ReliefRange & {
      readonly root: string;
      /** Of the ground near by; null when nobody could learn them. */
      readonly ground: () => Promise<GroundTiles | null>;
    },
  ): OverviewTerrain;
  /** `own`: beside the range on the screen, with uniforms of its own. */
  image(
    store: CellStore,
    frame: Frame,
    options: {
      readonly dataRoot: string | null;
      readonly region: RegionId;
      readonly l1Cap?: number;
      readonly own?: boolean;
    },
  ): OverviewImage;
  globe(
    scene: Scene,
    options: {
      readonly root: string;
      readonly coarse: boolean;
      readonly upload: Upload;
      poke(): void;
    },
  ): Globe;
}
