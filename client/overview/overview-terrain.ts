// A coarse relief of the whole range with the sea around it, which takes the place of the terrain scene
// far out, and lies beneath it nearer by. The other ranges lie beside it, each in snow of its own.
import {
  type Frustum,
  Group,
  type IUniform,
  Mesh,
  type Scene,
  Sphere,
  type Texture,
  Vector4,
} from 'three';
import type { HeightSheet, SheetPlan } from '../core/raster/height-sheet.ts';
import type { Clock } from '../core/runtime.ts';
import type { Frame } from '../geo/frame.ts';
import { type BendParams, curve } from '../geo/globe-bend.ts';
import { nodeBounds, nodeKeyOf, OV_REGIONS, worldRect } from '../geo/overview-geo.ts';
import type { GeoBox, WorldRect } from '../geo/rectangles.ts';
import type { RegionId } from '../geo/regions.ts';
import type { CellStore } from '../ground/cells/cell-store.ts';
import { heightSheet } from '../ground/data-textures.ts';
import { gridGeometry } from '../ground/grid-geometry.ts';
import type { GroundHit, GroundRay } from '../ground/ground-questions.ts';
import { EMPTY_RG16UI } from '../ground/placeholders.ts';
import type { OverviewMaterial } from '../ground/shader/overview-material.ts';
import type {
  OverviewMakers,
  OverviewNode,
  OverviewTerrain,
  ReliefRange,
} from '../map/ports/overview.ts';
import { boxOf, HIGHEST_M } from '../merc/cut/screen-size.ts';
import {
  COARSE_LEVELS,
  coarsePlan,
  drawCoarse,
  goOnNorth,
  type Lattice,
} from './coarse-heights.ts';

/** Between the heights along a node's side. Neighbours share those on their edges. */
const INTERVALS = 90;
/** Seconds of arc from one to the next. */
const STEP_S = 32;
/** Quads along a mesh's side: half as many as there are heights, which all shade the ground. */
const NODE_SEG = 45;

/** Of a file of coarse ground, more or less: nothing lists their sizes. */
const COARSE_BYTES = 24_000;
/** Coarse ground that takes longer stands in for nothing: the loading screen gives up on a silent link soon after. */
const STAND_IN_MS = 3000;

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

export interface ReliefReads {
  json(url: string): Promise<unknown>;
  /** Heights in decimetres. */
  heights(plan: SheetPlan, bytes: number): Promise<HeightSheet>;
}

export type OverviewTerrainOptions = Parameters<OverviewMakers['terrain']>[3] & {
  readonly reads: ReliefReads;
  readonly clock: Pick<Clock, 'after'>;
};

interface ReliefNode extends OverviewNode {
  readonly region: RegionId;
  readonly bounds: GeoBox;
  rect: WorldRect;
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
  readonly bounds: GeoBox;
  readonly url: string;
  readonly bytes: number;
}

/** All heights that there are, in one piece: light falls across the nodes' edges as if there were none. */
interface Sheet extends Lattice {
  readonly w: number;
  readonly h: number;
  /** Column and row of a node's north-west height. */
  at(bounds: GeoBox): [column: number, row: number];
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
  /** Nodes whose own heights are still to come. */
  readonly #coarse = new Set<string>();
  #sheet: Sheet | null = null;
  readonly #heights: IUniform<Texture> = { value: EMPTY_RG16UI };
  #loading: Promise<void> = Promise.resolve();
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

  /** Reads only the nodes that are missing. Coarse ground may stand in for those of an opening view. */
  load(onBytes: (bytes: number) => void, view?: Frustum): Promise<void> {
    const load = () => this.#load(onBytes, view);
    this.#loading = this.#loading.then(load, load);
    return this.#loading;
  }

  async #load(onBytes: (bytes: number) => void, view?: Frustum): Promise<void> {
    const { reads, root } = this.#options;
    const parts = this.#partsOf(
      (await reads.json(`${root}/overview/index.json`)) as OverviewReliefIndex,
    );
    this.#parts = parts;
    this.bboxes = parts.map(({ bbox }) => bbox);
    this.#makeDress();
    const jobs: Job[] = [];
    for (const part of parts) {
      const { region, nodes } = part;
      for (const [key, { b = 0, v }] of Object.entries(nodes)) {
        if (this.nodes.has(key) && !this.#coarse.has(key)) continue;
        const bounds = nodeBounds(key);
        if (!bounds || !isOwn(bounds, part, parts)) continue;
        if (view && !this.#isIn(view, bounds)) continue;
        const url = `${root}/overview/${region}/${key}.nq.gz${v ? `?v=${v}` : ''}`;
        jobs.push({ key, region, bounds, url, bytes: b });
      }
    }
    const isFirst = view && !this.nodes.size && jobs.length > 0;
    const due = isFirst ? await this.#standIn(jobs, onBytes) : jobs;
    const bytes = due.reduce((sum, job) => sum + job.bytes, 0);
    onBytes(bytes);
    if (due.length) await this.#read(due, bytes);
    this.ready = !this.#disposed;
  }

  /** The nodes stay where they are on Earth, and go on in the uniforms of the new range. */
  moveTo(store: CellStore, frame: Frame, range: ReliefRange): void {
    this.#store = store;
    this.#frame = frame;
    this.#range = range;
    this.#makeDress();
    for (const node of this.nodes.values()) {
      node.rect = worldRect(frame, node.bounds);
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
    if (!node || !this.#sheet) return Number.NaN;
    const { rect, mat } = node;
    const fx = ((x - rect[0]) / rect[2]) * INTERVALS;
    const fz = ((z - rect[1]) / rect[3]) * INTERVALS;
    if (!(fx >= 0 && fx <= INTERVALS && fz >= 0 && fz <= INTERVALS)) return Number.NaN;
    const column = Math.min(INTERVALS - 1, Math.floor(fx));
    const row = Math.min(INTERVALS - 1, Math.floor(fz));
    const first = mat.uniforms.hFirst.value;
    const pairs = pairsOf(this.#heights.value);
    const i = 2 * ((first.y + row) * this.#sheet.w + first.x + column);
    const below = i + 2 * this.#sheet.w;
    const [a, b, c, d] = [pairs[i]!, pairs[i + 2]!, pairs[below]!, pairs[below + 2]!];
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
    if (this.#sheet) this.#heights.value.dispose();
    for (const { mat } of this.nodes.values()) mat.dispose();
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

  #isIn(view: Frustum, bounds: GeoBox): boolean {
    const rect = worldRect(this.#frame, bounds);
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

  /** Draws coarse ground where all of a node has it, and answers the other nodes. */
  async #standIn(jobs: readonly Job[], onBytes: (bytes: number) => void): Promise<readonly Job[]> {
    const sheet = sheetOf(jobs.map(({ bounds }) => bounds));
    const isLate = new Promise<null>((end) => {
      this.#options.clock.after(STAND_IN_MS, () => end(null));
    });
    const pairs = await Promise.race([this.#coarseGround(sheet, onBytes), isLate]);
    if (this.#disposed) return [];
    if (!pairs) return jobs;
    const isWhole = ({ bounds }: Job) => {
      const [column, row] = sheet.at(bounds);
      const ends = [0, INTERVALS];
      return ends.every((j) =>
        ends.every((i) => pairs[2 * ((row + j) * sheet.w + column + i)] !== 0),
      );
    };
    const whole = jobs.filter(isWhole);
    this.#lay(sheet, pairs, whole);
    for (const { key } of whole) this.#coarse.add(key);
    this.#store.changed();
    return jobs.filter((job) => !isWhole(job));
  }

  async #coarseGround(sheet: Sheet, onBytes: (bytes: number) => void) {
    const { reads, ground } = this.#options;
    try {
      const release = await ground();
      if (!release) return null;
      const plans = COARSE_LEVELS.map((z) => coarsePlan(release, z, sheet));
      const sizes = plans.map(({ files }) => COARSE_BYTES * files.length);
      onBytes(sizes.reduce((sum, bytes) => sum + bytes));
      const read = await Promise.all(plans.map((plan, i) => reads.heights(plan, sizes[i]!)));
      const pairs = new Uint16Array(2 * sheet.w * sheet.h);
      for (const [i, plan] of plans.entries()) drawCoarse(pairs, sheet, plan, read[i]!.pairs);
      goOnNorth(pairs, sheet.w);
      return pairs;
    } catch (error) {
      console.warn('overview: no coarse ground stands in', error);
      return null;
    }
  }

  async #read(jobs: readonly Job[], bytes: number): Promise<void> {
    const sheet = sheetOf([...this.nodes.values(), ...jobs].map(({ bounds }) => bounds));
    const files = jobs.map(({ bounds, url }) => {
      const [column, row] = sheet.at(bounds);
      return { url, column, row };
    });
    const { w, h } = sheet;
    const { pairs, failed } = await this.#options.reads.heights({ w, h, files }, bytes);
    if (this.#disposed) return;
    const read = jobs.filter(({ url }) => !failed.has(url));
    this.#lay(sheet, pairs, read);
    for (const { key } of read) this.#coarse.delete(key);
    this.#store.changed();
    const [reason] = failed.values();
    if (reason !== undefined) throw new Error(reason);
  }

  /** The new sheet takes over what else is drawn. On shared edges its own heights count. */
  #lay(sheet: Sheet, pairs: HeightSheet['pairs'], own: readonly Job[]): void {
    const fresh = new Set(own.map(({ key }) => key));
    const before = this.#heights.value;
    const held = pairsOf(before);
    const old = this.#sheet;
    for (const { key, bounds, mat } of this.nodes.values()) {
      const { hFirst } = mat.uniforms;
      const [column, row] = sheet.at(bounds);
      for (let j = 0; old && !fresh.has(key) && j <= INTERVALS; j++) {
        const from = 2 * ((hFirst.value.y + j) * old.w + hFirst.value.x);
        const to = 2 * ((row + j) * sheet.w + column);
        for (let i = 0; i <= 2 * INTERVALS; i += 2) {
          if (pairs[to + i]) continue;
          pairs[to + i] = held[from + i]!;
          pairs[to + i + 1] = held[from + i + 1]!;
        }
      }
      hFirst.value.set(column, row);
    }
    this.#sheet = sheet;
    this.#heights.value = heightSheet(pairs, sheet.w, sheet.h);
    if (old) before.dispose();
    for (const job of own) if (!this.nodes.has(job.key)) this.#build(job);
  }

  #build({ key, region, bounds }: Job): void {
    const rect = worldRect(this.#frame, bounds);
    const mat = this.#store.material(INTERVALS, rect);
    mat.uniforms.hFirst.value.set(...this.#sheet!.at(bounds));
    mat.uniforms.ovTerr.value = 1;
    Object.assign(mat.uniforms, { hmap: this.#heights }, this.#dress.get(region));
    const mesh = new Mesh(gridGeometry(NODE_SEG), mat);
    mesh.frustumCulled = false; // `cull` knows of the bend
    this.#group.add(mesh);
    this.nodes.set(key, { key, region, bounds, rect, mat, mesh });
  }
}

const pairsOf = ({ image }: Texture) => (image as { data: Uint16Array }).data;

/** As large as these nodes take, with one sample without data around them. */
function sheetOf(nodes: readonly GeoBox[]): Sheet {
  const west = Math.min(...nodes.map(([w]) => w));
  const north = Math.max(...nodes.map(([, , , n]) => n));
  const steps = (deg: number) => Math.round((deg * 3600) / STEP_S);
  const w = steps(Math.max(...nodes.map(([, , e]) => e)) - west) + 3;
  const h = steps(north - Math.min(...nodes.map(([, s]) => s))) + 3;
  const along = (length: number) => Array.from({ length }, (_, i) => ((i - 1) * STEP_S) / 3600);
  return {
    w,
    h,
    lons: along(w).map((deg) => west + deg),
    lats: along(h).map((deg) => north - deg),
    at: ([w, , , n]) => [1 + steps(w - west), 1 + steps(north - n)],
  };
}

/** The ranges overlap: a node is drawn by the one that its middle belongs to. */
function isOwn([w, , e]: GeoBox, { region }: Part, { length }: readonly Part[]): boolean {
  return length === 1 || OV_REGIONS[region].has((w + e) / 2);
}
