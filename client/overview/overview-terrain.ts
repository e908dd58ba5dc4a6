// A coarse relief of the whole range with the sea around it, which takes the place of the terrain scene
// far out, and lies beneath it nearer by. The other ranges lie beside it, each in snow of its own.
import { type Frustum, Group, Mesh, type Scene, Sphere, type Texture, Vector4 } from 'three';
import type { Frame } from '../geo/frame.ts';
import { type BendParams, curve } from '../geo/globe-bend.ts';
import { nodeBeside, nodeBounds, nodeKeyOf, OV_REGIONS, worldRect } from '../geo/overview-geo.ts';
import type { GeoBox, WorldRect } from '../geo/rectangles.ts';
import type { RegionId } from '../geo/regions.ts';
import type { CellStore } from '../ground/cells/cell-store.ts';
import { heightTexture } from '../ground/data-textures.ts';
import { gridGeometry } from '../ground/grid-geometry.ts';
import type { GroundHit, GroundRay } from '../ground/ground-questions.ts';
import type { OverviewMaterial } from '../ground/shader/overview-material.ts';
import type { OverviewNode, OverviewTerrain, ReliefRange } from '../map/ports/overview.ts';
import { boxOf, HIGHEST_M } from '../merc/cut/screen-size.ts';
import { layBeside } from '../merc/heights/beyond-edges.ts';
import { DIRS, heightsBeside } from '../merc/heights/height-margins.ts';

/** Quads along a mesh's side: half as many as there are heights, which all shade the ground. */
const NODE_SEG = 45;

/** `overview/index.json` of the terrain release. */
interface OverviewReliefIndex {
  readonly regions: Partial<
    Record<RegionId, { readonly bbox: GeoBox; readonly nodes: Readonly<Record<string, NodeFile>> }>
  >;
}

interface NodeFile {
  readonly b?: number;
  /** Changes with the file, which is cached for good. */
  readonly v?: string;
}

/** Frames of 91 x 91: heights in decimetres (0: no data), and perhaps water. */
export interface ReliefRaster {
  readonly w: number;
  readonly frames: readonly ArrayLike<number>[];
}

export interface ReliefReads {
  json(url: string): Promise<unknown>;
  raster(url: string, bytes: number): Promise<ReliefRaster>;
}

export interface OverviewTerrainOptions extends ReliefRange {
  /** Of the terrain release. */
  readonly root: string;
  readonly reads: ReliefReads;
}

interface ReliefNode extends OverviewNode {
  readonly region: RegionId;
  rect: WorldRect;
  readonly heights: ArrayLike<number>;
  /** Between the heights along a side. */
  readonly intervals: number;
  readonly mat: OverviewMaterial;
}

/** A range on the map. */
interface Part {
  readonly region: RegionId;
  readonly bbox: GeoBox;
  readonly nodes: Readonly<Record<string, NodeFile>>;
}

interface Job {
  readonly key: string;
  readonly region: RegionId;
  readonly file: NodeFile;
}

// The march along a view ray, in metres.
const FIRST_STEP = 4000;
const FARTHEST = 4_000_000;
const HALVINGS = 14;

/** So far the globe's bend may move ground into an opening view. */
const BENT_M = 25_000;
/** A frame is true at its own latitude alone: so much wider the bend may draw a node elsewhere. */
const WIDENED = 1.15;

export class OverviewRelief implements OverviewTerrain {
  ready = false;
  bboxes: readonly GeoBox[] = [];
  readonly nodes = new Map<string, ReliefNode>();
  readonly #group = new Group();
  readonly #options: OverviewTerrainOptions;
  #store: CellStore;
  #frame: Frame;
  #range: ReliefRange;
  #parts: readonly Part[] = [];
  /** What a range's nodes wear instead of the shared uniforms. */
  #dress = new Map<RegionId, Partial<OverviewMaterial['uniforms']>>();
  #disposed = false;

  constructor(store: CellStore, scene: Scene, frame: Frame, options: OverviewTerrainOptions) {
    this.#store = store;
    this.#frame = frame;
    this.#range = options;
    this.#options = options;
    this.#group.visible = false;
    scene.add(this.#group);
  }

  /** Reads only the nodes that are missing. */
  async load(onBytes: (bytes: number) => void, view?: Frustum): Promise<void> {
    const { reads, root } = this.#options;
    const parts = this.#partsOf(
      (await reads.json(`${root}/overview/index.json`)) as OverviewReliefIndex,
    );
    this.#parts = parts;
    this.bboxes = parts.map(({ bbox }) => bbox);
    this.#makeDress();
    const jobs = parts.flatMap((part) =>
      Object.entries(part.nodes)
        .filter(([key]) => !this.nodes.has(key) && isOwn(key, part, parts))
        .filter(([key]) => !view || this.#isIn(view, key))
        .map(([key, file]): Job => ({ key, region: part.region, file })),
    );
    onBytes(jobs.reduce((sum, { file }) => sum + (file.b ?? 0), 0));
    await Promise.all(jobs.map((job) => this.#read(job)));
    this.ready = !this.#disposed;
  }

  /** The nodes stay where they are on Earth, and go on in the uniforms of the new range. */
  moveTo(store: CellStore, frame: Frame, range: ReliefRange): void {
    this.#store = store;
    this.#frame = frame;
    this.#range = range;
    this.#makeDress();
    for (const node of this.nodes.values()) {
      node.rect = worldRect(frame, nodeBounds(node.key)!);
      store.adopt(node.mat, node.rect);
      Object.assign(node.mat.uniforms, this.#dress.get(node.region));
    }
    store.changed();
  }

  setVisible(on: boolean): void {
    if (this.#group.visible === on) return;
    this.#group.visible = on;
    this.#store.changed();
  }

  cull(view: Frustum, bend: BendParams | null): void {
    const around = new Sphere();
    const highestM = HIGHEST_M * this.#store.shared.exag.value;
    for (const { rect, mesh } of this.nodes.values()) {
      const [x, z, w, h] = rect;
      curve(bend, around.center.set(x + w / 2, 0, z + h / 2));
      around.radius = (WIDENED * Math.hypot(w, h)) / 2 + highestM;
      mesh.visible = view.intersectsSphere(around);
    }
  }

  heightAt = (x: number, z: number): number => {
    const node = this.nodes.get(nodeKeyOf(this.#frame, x, z));
    if (!node) return Number.NaN;
    const { heights, intervals, rect } = node;
    const fx = ((x - rect[0]) / rect[2]) * intervals;
    const fz = ((z - rect[1]) / rect[3]) * intervals;
    if (!(fx >= 0 && fx <= intervals && fz >= 0 && fz <= intervals)) return Number.NaN;
    const column = Math.min(intervals - 1, Math.floor(fx));
    const row = Math.min(intervals - 1, Math.floor(fz));
    const i = row * (intervals + 1) + column;
    const below = i + intervals + 1;
    const [a, b, c, d] = [heights[i]!, heights[i + 1]!, heights[below]!, heights[below + 1]!];
    if (!(a && b && c && d)) return Number.NaN;
    const [tx, tz] = [fx - column, fz - row];
    return 0.1 * ((1 - tz) * ((1 - tx) * a + tx * b) + tz * ((1 - tx) * c + tx * d));
  };

  intersect({ origin, direction }: GroundRay, exag: number): GroundHit | null {
    const length = Math.hypot(direction.x, direction.y, direction.z);
    const at = (t: number) => {
      const [x, z] = [origin.x + (t * direction.x) / length, origin.z + (t * direction.z) / length];
      const ground = this.heightAt(x, z);
      return { x, z, ground, above: origin.y + (t * direction.y) / length - ground * exag };
    };
    let before = Number.NaN;
    let step = FIRST_STEP;
    for (let t = 0; t < FARTHEST; t += step) {
      const here = at(t);
      if (Number.isNaN(here.above)) {
        before = Number.NaN;
        continue;
      }
      if (here.above < 0) return this.#meet(at, before, t);
      before = t;
      step = Math.min(6000, Math.max(600, 0.4 * here.above));
    }
    return null;
  }

  dispose(): void {
    this.#disposed = true;
    this.ready = false;
    this.#group.removeFromParent();
    for (const { mat } of this.nodes.values()) {
      mat.uniforms.hmap.value.dispose();
      mat.dispose();
    }
    this.nodes.clear();
  }

  /** Halves the way between the last place above the ground and the first one below. */
  #meet(
    at: (t: number) => { x: number; z: number; ground: number; above: number },
    above: number,
    below: number,
  ): GroundHit {
    let under = below;
    let over = above;
    for (let i = 0; i < HALVINGS && !Number.isNaN(over); i++) {
      const middle = (over + under) / 2;
      if (at(middle).above < 0) under = middle;
      else over = middle;
    }
    const { x, z, ground } = at(under);
    return { x, z, h: ground };
  }

  #isIn(view: Frustum, key: string): boolean {
    const rect = worldRect(this.#frame, nodeBounds(key)!);
    const box = boxOf(rect, null, this.#store.shared.exag.value);
    return view.intersectsBox(box.expandByScalar(BENT_M));
  }

  /** The page's range comes first. */
  #partsOf({ regions }: OverviewReliefIndex): Part[] {
    const { region: own, also = [] } = this.#range;
    if (!regions[own]) throw new Error(`no overview terrain for ${own}`);
    return [own, ...also.map(({ region }) => region)].flatMap((region) => {
      const relief = regions[region];
      return relief ? [{ region, ...relief }] : [];
    });
  }

  #makeDress(): void {
    const images = new Map(this.#range.also?.map(({ region, U }) => [region, U]));
    this.#dress = new Map(
      this.#parts.map(({ region, bbox }) => {
        const ovEdge = { value: new Vector4(...worldRect(this.#frame, bbox)) };
        return [region, { ...images.get(region), ovEdge }];
      }),
    );
  }

  async #read({ key, region, file }: Job): Promise<void> {
    const { reads, root } = this.#options;
    const version = file.v ? `?v=${file.v}` : '';
    const url = `${root}/overview/${region}/${key}.nq.gz${version}`;
    const raster = await reads.raster(url, file.b ?? 0);
    if (!this.#disposed && !this.nodes.has(key)) this.#build(key, region, raster);
  }

  #build(key: string, region: RegionId, { w, frames: [heights, water] }: ReliefRaster): void {
    const rect: WorldRect = worldRect(this.#frame, nodeBounds(key)!);
    const pairs = new Uint16Array(2 * w * w);
    for (let i = 0; i < w * w; i++) {
      pairs[2 * i] = heights![i]!;
      pairs[2 * i + 1] = water?.[i] ? 1 : 0;
    }
    const hmap = heightTexture(pairs, w);
    const lay = (tex: Texture, direction: number, codes: ArrayLike<number>) => {
      const beside = { entry: { N: w - 1, h: codes }, k: 0 };
      const codeOf = heightsBeside(direction, beside, [0, 0, 0]);
      layBeside({ N: w - 1, pad: 1, tex }, direction, codeOf);
    };
    for (const [direction, [east, south]] of DIRS.entries()) {
      const other = this.nodes.get(nodeBeside(key, east, south));
      if (other?.intervals !== w - 1) continue;
      lay(hmap, direction, other.heights);
      lay(other.mat.uniforms.hmap.value, (direction + 4) % DIRS.length, heights!);
    }
    const mat = this.#store.material(hmap, w - 1, rect);
    mat.uniforms.edgeFix.value = 1;
    mat.uniforms.ovTerr.value = 1;
    Object.assign(mat.uniforms, this.#dress.get(region));
    const mesh = new Mesh(gridGeometry(NODE_SEG), mat);
    mesh.frustumCulled = false; // `cull` knows of the bend
    this.#group.add(mesh);
    this.nodes.set(key, { key, region, rect, mat, mesh, heights: heights!, intervals: w - 1 });
    this.#store.changed();
  }
}

/** The ranges overlap: a node is drawn by the one that its middle belongs to. */
function isOwn(key: string, { region }: Part, { length }: readonly Part[]): boolean {
  const bounds = nodeBounds(key);
  if (!bounds) return false;
  return length === 1 || OV_REGIONS[region].has((bounds[0] + bounds[2]) / 2);
}
