// What the terrain scene knows, for the functions of this folder, and the few steps that all of them take.
import {
  Box3,
  type BufferGeometry,
  Group,
  type IUniform,
  type Mesh,
  type Object3D,
  type Quaternion,
  type ShaderMaterial,
  type Vector3,
  type WebGLRenderer,
} from 'three';
import { putOff } from '../../core/after-quiet.ts';
import { failWords } from '../../core/net/netcache.ts';
import type { NqRequest } from '../../core/raster/nq-pool.ts';
import type { NqDecodeResult } from '../../core/raster/nq1.ts';
import type { Clock } from '../../core/runtime.ts';
import type { Frame } from '../../geo/frame.ts';
import { MAX_Z, nid, type Tile, tileBounds, v2lat } from '../../geo/mercator.ts';
import type { WorldCorners, WorldRect } from '../../geo/rectangles.ts';
import { srgbFormatOf } from '../../gpuenc/device-formats.ts';
import type { FormatName } from '../../gpuenc/formats.ts';
import type { CellSource } from '../../ground/cells/cell-source.ts';
import type { GpuEncodePool } from '../../ground/pictures/gpu-encode-pool.ts';
import type { ImageryRegistry } from '../../ground/pictures/imagery-registry.ts';
import { noFeatures } from '../../ground/shader/features.ts';
import type { MeshUniforms, SharedUniforms } from '../../ground/shader/terrain-uniforms.ts';
import { UniformFades } from '../../ground/shader/uniform-fades.ts';
import type { Upload } from '../../ground/upload-queue.ts';
import type { MercCaps, MercShotOptions } from '../budgets.ts';
import type { WantedCut } from '../cut/cut.ts';
import type { DrawnNode } from '../cut/drawn-set.ts';
import { HIGHEST_M } from '../cut/screen-size.ts';
import type { HeightsEntry } from '../heights/heights-entry.ts';
import { HEIGHTS_BUDGET_PX } from '../heights/heights-levels.ts';
import type { MetresRead } from '../heights/load-heights.ts';
import { fitZPoly } from '../heights/row-polynomial.ts';
import { MercLRU } from '../merc-lru.ts';
import type { MercNode, RowPolynomial } from '../node/node.ts';
import { NodeShapes } from '../node/node-shapes.ts';
import type { SeamAtlas } from '../node/seam-atlas.ts';
import type { CoverageQuestions } from '../release/coverage.ts';
import type { HeightCodec, MercReleaseManifest } from '../release/release-manifest.ts';
import type { HeightsRequest, PictureRequest } from '../requests.ts';
import { type AvalancheState, makeAvalancheState } from './avalanche/state.ts';
import { makeCounts } from './counts.ts';
import { type FieldState, makeFieldState } from './field-state.ts';
import { makePictureState, type PictureState } from './picture-state.ts';
import { makePoseKey, type PoseKey } from './pose-key.ts';
import type { NodeIndex } from './queries.ts';

const MEMO_MAX = 40_000;
/** Lowest and highest metres where nothing is known. */
const ANY_HEIGHT = [0, HIGHEST_M] as const;

export interface MercSceneOptions {
  /** `load` of the decode pool. */
  readonly readRaster: (url: string, request: NqRequest) => Promise<NqDecodeResult>;
  /** `loadHeights` of the decode pool, for ground that is not drawn; else `readRaster` brings it too. */
  readonly readHeights?: MetresRead;
  readonly clock: Clock;
  readonly root?: string;
  readonly phone?: boolean;
  readonly lowPerf?: boolean;
  /** Length of every fade and morph in milliseconds; 0 for none. */
  readonly fadeMs?: number;
  readonly upload?: Upload;
  /** Runs work in a frame's share of time, or answers false when `alive` says no at its turn. */
  readonly prepare?: <Value>(
    task: () => Value,
    alive: () => boolean,
    prio?: number,
  ) => Promise<Value | false>;
  readonly onChange?: () => void;
  readonly poke?: () => void;
  /** What was asked for has changed: the downloads are to be put in order again. */
  readonly onResort?: () => void;
  /** The drawn surface has moved. */
  readonly onSurface?: () => void;
  /** Why there are holes in the ground in view; null once there are none. */
  readonly onGround?: (failure: unknown) => void;
  readonly onMaterial?: (uniforms: MeshUniforms, rect: WorldRect) => void;
  readonly renderer?: WebGLRenderer;
  readonly cellSource?: CellSource;
  /** Without it, all pictures are the primary source's. */
  readonly imagery?: ImageryRegistry;
  /** Compresses pictures while it has room. */
  readonly encoder?: Pick<GpuEncodePool, 'encode' | 'hasCapacity'>;
  /** In place of the one that the device samples best. */
  readonly gpuFormat?: FormatName;
  readonly anisotropy?: number;
  /** Tints the ground by the source and level of its picture. */
  readonly debugImg?: boolean;
  readonly splitPx?: number;
  readonly mergeFrac?: number;
  readonly heightsBudgetPx?: number;
  readonly rootZ?: number;
  readonly maxZ?: number;
  readonly maxNodes?: number;
  /** Entries kept, in place of the device's. */
  readonly heightsCap?: number;
  readonly picturesCap?: number;
  readonly fieldsCap?: number;
  readonly deepFirst?: boolean;
  readonly speedCap?: boolean;
  /** The unit of all waits after a failure. */
  readonly retryMs?: number;
  /** Nothing can come that the device lacks: what has failed rests for longer. */
  readonly isOffline?: () => boolean;
  /** In place of a release's. */
  readonly cov?: CoverageQuestions;
}

/** Read ahead for a view that is not there yet. */
export interface PreloadWant<Request> {
  readonly untilMs: number;
  readonly request: Request;
}

/** Budgets by device; the last is Low performance mode. What the options name holds for all. */
function capsFor(tier: 'desktop' | 'phone' | 'lowPerf', options: MercSceneOptions): MercCaps {
  const maxNodes = options.maxNodes ?? { desktop: 420, phone: 240, lowPerf: 160 }[tier];
  return {
    maxNodes,
    h: options.heightsCap ?? { desktop: 600, phone: 320, lowPerf: 220 }[tier],
    p: options.picturesCap ?? Math.ceil(1.5 * maxNodes),
    f: options.fieldsCap ?? 2 * maxNodes + 128,
  };
}

/** How pictures are held: compressed, where the device samples that and somebody can do it. */
export const chooseFormat = ({ gpuFormat, encoder, renderer }: MercSceneOptions): FormatName =>
  gpuFormat ?? (encoder ? srgbFormatOf(renderer?.getContext() as WebGL2RenderingContext) : 'raw');

export class SceneState {
  readonly options: MercSceneOptions;
  readonly frame: Frame;
  readonly shared: SharedUniforms;
  readonly group = new Group();
  /** They draw the nodes in view, each with its own triangles. The second joins the group once its program is linked. */
  mesh: Mesh<BufferGeometry, ShaderMaterial> | undefined;
  restMesh: Mesh<BufferGeometry, ShaderMaterial> | undefined;
  readonly shapes: NodeShapes;
  readonly retryMs: number;

  // What is planned with; the first two change while the scene lives.
  maxNodes: number;
  hBudget: number;
  readonly splitPx: number;
  readonly mergeFrac: number;
  readonly rootZ: number;
  readonly maxZ: number;
  readonly capsFull: MercCaps;
  readonly capsLowPerf: MercCaps;
  baseCaps: Required<MercCaps>;
  shot: MercShotOptions | null = null;

  // The release.
  cov: CoverageQuestions | null;
  heightRoot: string;
  heightCodec: HeightCodec | undefined;
  manifest: MercReleaseManifest | null = null;
  /** Settles `releaseRead`. */
  tellRelease = () => {};
  readonly releaseRead = new Promise<void>((resolve) => {
    this.tellRelease = resolve;
  });

  // Nodes. `drawn` is a copy of `nodes`, replaced only when the surface changed.
  readonly nodes = new Map<string, MercNode>();
  drawn: ReadonlyMap<string, MercNode> = new Map();
  /** By place, made when first asked for. */
  drawnIndex: NodeIndex | null = null;
  /** Nodes that were asked for by their place, in as many slots as a power of two; empty when others are drawn. */
  readonly found: (MercNode | undefined)[] = Array(1024).fill(undefined);
  readonly features = noFeatures();
  readonly fades: UniformFades;
  /** Uniforms whose fades move the ground. */
  readonly morphs = new WeakSet<IUniform<number>>();

  // What the last passes came to.
  disposed = false;
  /** What people are told of ground that can't be had; null while the view has no holes. */
  lostFor: string | null = null;
  dirty = true;
  /** Its reads are still to be asked for. */
  isPlanning = false;
  /** A pass makes nodes of the heights that it has found at hand: none may go before they are listed. */
  isChoosing = false;
  flying = false;
  isOpening = false;
  imgOn = true;
  inViewCount = 0;
  /** Of this call of `update`, and of the last one that had work to do. */
  readonly pose = makePoseKey();
  readonly lastPose = makePoseKey();
  wanted: WantedCut | null = null;
  /** The view wants other nodes. */
  wantedRev = 0;
  selection: {
    pose: PoseKey;
    /** `boundsRev`; landed heights leave the nodes of a still picture alone. */
    bounds: number | 'shot';
    atMs: number;
    /** Of the movement since then. */
    frames: number;
    cam: Vector3;
    turn: Quaternion;
    nearestM: number;
  } | null = null;
  cancelReplan: (() => void) | undefined;
  drawnSet: {
    signature: string;
    drawn: ReadonlyMap<string, DrawnNode>;
    missing: readonly string[];
  } | null = null;

  // Heights: the plan of each leaf, and what it was made for.
  heightLevels = new Map<string, number>();
  heightPlan: {
    /** By leaf, before neighbours were made to fit. */
    asked: ReadonlyMap<string, number>;
    wanted: WantedCut | null;
    budget: number;
    goneRev: number;
  } = {
    asked: new Map(),
    wanted: null,
    budget: -1,
    goneRev: -1,
  };
  /** Nodes shall take other heights. */
  planRev = 0;
  readonly capMemo = new Map<number, number>();

  /** A node has changed its surface, or is gone. */
  surfRev = 0;
  // The `surfRev` of which the page was told, the drawn nodes were listed and their edges were joined.
  surfSeen = 0;
  drawnRev = -1;
  seamRev = -1;
  seamAtlas: SeamAtlas | null = null;
  /** What the nodes' boxes were measured for; null once their surfaces differ from then. */
  boxesOf: { readonly exag: number; readonly boundsRev: number } | null = null;
  surfaceRevision = 0;
  surfaceMovedMs = Number.NEGATIVE_INFINITY;
  cancelSurface: (() => void) | undefined;
  /** A tile of heights came, went or turned out to be absent. */
  resRev = 0;
  /** One turned out to be absent. */
  goneRev = 0;
  /** The lowest or highest metre below a node is known, or another. */
  boundsRev = 0;

  // What is read, what failed and until when, on the clock's ticks.
  wantedHeights = new Map<string, HeightsRequest>();
  /** Read and held besides those of the picture, by key. */
  keptHeights: ReadonlyMap<string, Tile> = new Map();
  wantedPics = new Map<string, PictureRequest>();
  readonly heightsPending = new Map<string, Promise<void>>();
  readonly unjoinedHeights = new Set<HeightsEntry>();
  readonly missing404 = new Map<string, number>();
  readonly failedHeights = new Map<string, number>();
  /** The last reason. */
  heightsFailure: unknown = null;
  readonly failedPics = new Map<string, number>();
  readonly preload = {
    heights: new Map<string, PreloadWant<HeightsRequest>>(),
    pictures: new Map<string, PreloadWant<PictureRequest>>(),
  };
  uploadPending = 0;
  readonly counts = makeCounts();
  cancelMeta: (() => void) | undefined;
  /** Ends the wait for the next try; there while one waits. */
  hurryMeta: (() => void) | undefined;
  cancelRetry: (() => void) | undefined;

  // Requests are held back while the camera moves too fast for them.
  speedMps = 0;
  capActive = false;
  readonly latencyMs = { h: 0, p: 0 };
  readonly capSkipped = { heights: 0, pictures: 0 };
  /** Asks for what was held back once the camera rests, even when nothing else happens. */
  readonly settleAfter: (waitMs: number) => () => void;
  cancelSettle: (() => void) | undefined;
  wasFlying = false;
  flightEndedMs = Number.NEGATIVE_INFINITY;
  lastPass: { atMs: number; moved: boolean; cam: Vector3 } | null = null;

  readonly heightsCache: MercLRU<HeightsEntry>;
  readonly fields: FieldState;
  readonly avalanche: AvalancheState;
  readonly pictures: PictureState;

  // Merges, by the ancestor that takes over.
  readonly merges = new Map<string, { startMs: number; inView: boolean; cancel?: () => void }>();

  // Remembered geometry, by node id. Heights known of a node outlive their tile.
  readonly zRanges = new Map<number, readonly [number, number]>();
  readonly #rects = new Map<number, WorldCorners>();
  /** What `zRangeOf` answered since the heights known last changed. */
  readonly #nearestRanges = new Map<number, readonly [number, number] | null>();
  #nearestRev = -1;
  readonly dataRes = new Map<number, number>();

  constructor(
    parent: Object3D | null,
    frame: Frame,
    shared: SharedUniforms,
    options: MercSceneOptions,
  ) {
    this.options = options;
    this.frame = frame;
    this.shared = shared;
    this.shapes = new NodeShapes(shared);
    this.settleAfter = putOff(options.clock, () => this.changed());
    this.fades = new UniformFades(options.fadeMs ?? 220);
    this.retryMs = options.retryMs ?? 10_000;
    this.splitPx = options.splitPx ?? 2;
    this.mergeFrac = options.mergeFrac ?? 0.75;
    this.rootZ = options.rootZ ?? 5;
    this.maxZ = options.maxZ ?? MAX_Z;
    this.capsFull = capsFor(options.phone ? 'phone' : 'desktop', options);
    this.capsLowPerf = capsFor('lowPerf', options);
    const caps = options.lowPerf ? this.capsLowPerf : this.capsFull;
    this.maxNodes = caps.maxNodes;
    this.hBudget = options.heightsBudgetPx ?? HEIGHTS_BUDGET_PX;
    this.baseCaps = { ...caps, hBudget: this.hBudget };
    this.heightsCache = new MercLRU(this.baseCaps.h, { deepFirst: options.deepFirst ?? true });
    this.fields = makeFieldState(this.baseCaps.f);
    const device = options.lowPerf ? 'lowPerf' : options.phone ? 'phone' : 'desktop';
    this.avalanche = makeAvalancheState(this.baseCaps.f, device);
    this.pictures = makePictureState(
      new MercLRU(this.baseCaps.p),
      chooseFormat(options),
      options.imagery?.provRev ?? 0,
    );
    this.cov = options.cov ?? null;
    if (this.cov) this.tellRelease();
    this.heightRoot = (options.root ?? './terrain/merc').replace(/\/+$/, '');
    // Nodes never move, and there are hundreds to go through in every frame.
    this.group.updateMatrixWorld = () => {};
    parent?.add(this.group);
  }

  now = () => this.options.clock.ticksMs();

  /** Reads on their way, textures that wait for their upload, and one for all the snow to be laid. */
  pendingCount(): number {
    const { heightsPending, pictures, uploadPending, fields } = this;
    return heightsPending.size + pictures.reads.size + uploadPending + (fields.pending ? 1 : 0);
  }

  /** Null for a view without holes. */
  tellGround(failure: unknown): void {
    const reason = failure ? failWords(failure) : null;
    if (reason === this.lostFor) return;
    this.lostFor = reason;
    this.options.onGround?.(failure);
  }

  /** Something came, fell due or was set: the next pass is to be a full one, unless a moving view keeps its nodes. */
  changed(): void {
    this.dirty = true;
    this.options.onChange?.();
  }

  /** The same, as soon as possible. */
  wake(): void {
    this.dirty = true;
    (this.options.poke ?? this.options.onChange)?.();
  }

  /** Merges complete only inside a pass: here it is only asked for. */
  wakeMerge(target: string): void {
    if (!this.disposed && this.merges.has(target)) this.wake();
  }

  /** What a tile of heights is wanted for now, or by a view to come. */
  heightsWant(key: string): HeightsRequest | undefined {
    return this.wantedHeights.get(key) ?? this.#ahead(this.preload.heights.get(key));
  }

  pictureWant(key: string): PictureRequest | undefined {
    return this.wantedPics.get(key) ?? this.#ahead(this.preload.pictures.get(key));
  }

  #ahead<Request>(want: PreloadWant<Request> | undefined): Request | undefined {
    return want && want.untilMs > this.now() ? want.request : undefined;
  }

  /** An ancestor tile of a level, if the heights of it are at hand. */
  liveHeights(key: string): HeightsEntry | undefined {
    const entry = this.heightsCache.peek(key);
    return entry?.dead ? undefined : entry;
  }

  metricsOf(z: number, x: number, y: number): { rect: WorldRect; poly: RowPolynomial } {
    const { lat0, ky } = this.frame;
    const [west, north, east, south] = this.rectOf(z, x, y);
    return {
      rect: [west, north, east - west, south - north],
      poly: fitZPoly((v) => (lat0 - v2lat((y + v) / 2 ** z)) * ky),
    };
  }

  rectOf = (z: number, x: number, y: number): WorldCorners => {
    const id = nid(z, x, y);
    let rect = this.#rects.get(id);
    if (!rect) {
      const { w, s, e, n } = tileBounds(z, x, y);
      const [west, north] = this.frame.toWorld(w, n);
      const [east, south] = this.frame.toWorld(e, s);
      rect = [west, north, east, south];
      if (this.#rects.size > MEMO_MAX) this.#rects.clear();
      this.#rects.set(id, rect);
    }
    return rect;
  };

  /** Lowest and highest metres of the nearest tile known at or above a node. */
  zRangeOf = (z: number, x: number, y: number): readonly [number, number] | null => {
    if (this.#nearestRev !== this.boundsRev) {
      this.#nearestRev = this.boundsRev;
      this.#nearestRanges.clear();
    }
    const id = nid(z, x, y);
    let range = this.#nearestRanges.get(id);
    if (range === undefined) {
      range = null;
      for (let level = z; level >= this.rootZ && !range; level--) {
        const up = z - level;
        range = this.zRanges.get(nid(level, x >> up, y >> up)) ?? null;
      }
      if (this.#nearestRanges.size > MEMO_MAX) this.#nearestRanges.clear();
      this.#nearestRanges.set(id, range);
    }
    return range;
  };

  boxFor(z: number, x: number, y: number, exag: number, out = new Box3()): Box3 {
    const rect = this.rectOf(z, x, y);
    const heights = this.zRangeOf(z, x, y) ?? ANY_HEIGHT;
    out.min.set(rect[0], heights[0] * exag - 1, rect[1]);
    out.max.set(rect[2], heights[1] * exag + 1, rect[3]);
    return out;
  }
}
