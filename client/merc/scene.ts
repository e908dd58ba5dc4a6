// The terrain scene: tiles in, ground out. This file puts it together and holds its state; what it does
// lies in scene/, a subject a file, as functions that are handed the scene:
//
//   update.ts     a frame's pass: which nodes are wanted, drawn, let go and read for
//   heights.ts    which tile a node reads, and reading it
//   nodes.ts      nodes and their animations; ground-mesh.ts draws them
//   merges.ts     many nodes that give way to one
//   queries.ts    the drawn surface: heights, picks, resolutions
//   pictures.ts   which picture a node shows; picture-requests.ts which are read, picture-reads.ts how
//   fields.ts     snow and land cover on nodes; kept-fields.ts what of it can go
//   avalanche/    avalanche terrain on nodes, and what of it is computed ahead of need
//   preload.ts    reading for where the camera is going to be
//   request-cap.ts which reads are held back while the camera moves, and what the caches may let go
//   budgets.ts    changing both limits while the scene lives
//   census.ts     what it draws and costs; starting over after a lost context; the end
//   report.ts     how well a view's ground and snow are what it wants; for developers, read on demand
//
// Rules that know no scene lie beside this file, as do the records that both share.
import type { Mesh, Object3D, PerspectiveCamera, Texture, Vector3Like } from 'three';
import type { JobTag } from '../core/net/job-tag.ts';
import type { Frame } from '../geo/frame.ts';
import type { Tile } from '../geo/mercator.ts';
import type { SpotTerrain } from '../ground/avy-layer.ts';
import type {
  DrawnGround,
  FinestGround,
  GroundRay,
  HeightFunction,
} from '../ground/ground-questions.ts';
import type { SharedUniforms } from '../ground/shader/terrain-uniforms.ts';
import type { MercCaps, MercShotOptions } from './budgets.ts';
import type { HeightsEntry } from './heights/heights-entry.ts';
import { rowsOf } from './heights/row-polynomial.ts';
import type { MercNode } from './node/node.ts';
import type { CoverageQuestions, GroundTiles } from './release/coverage.ts';
import {
  avyIdleBytes,
  collectAvyIdleCandidates,
  type IdleCandidate,
  type IdleView,
} from './scene/avalanche/idle.ts';
import { isRegionInUse, isTerrainInUse } from './scene/avalanche/nodes.ts';
import { avalancheAt, avyNearTiles, ensureAvalancheAt } from './scene/avalanche/questions.ts';
import { setBudgets, setShotMode } from './scene/budgets.ts';
import { dispose, type MercStats, resetGL, stats } from './scene/census.ts';
import type { RevealGate } from './scene/field-state.ts';
import { holdReveal, releaseReveal } from './scene/fields.ts';
import { finestGround } from './scene/finest.ts';
import { applyFeatures, makeGroundMesh } from './scene/ground-mesh.ts';
import { keepHeights } from './scene/heights.ts';
import { isFieldInUse, isLandcoverInUse } from './scene/kept-fields.ts';
import { loadMeta } from './scene/meta.ts';
import { tick } from './scene/nodes.ts';
import { baseProviderFor, isPictureInUse, setWinter, syncProviders } from './scene/pictures.ts';
import type { Look } from './scene/pose-key.ts';
import { isPreOnly, preload } from './scene/preload.ts';
import * as queries from './scene/queries.ts';
import type { MercReport, ReportContext, ReportOptions } from './scene/report.ts';
import { areHeightsInUse, forgetFailures } from './scene/request-cap.ts';
import { type MercSceneOptions, SceneState } from './scene/state.ts';
import { update } from './scene/update.ts';

let instrument: typeof import('./scene/report.ts') | undefined;

/** For developers alone, so that nobody else reads its code. */
export const loadReport = async () => {
  instrument ??= await import('./scene/report.ts');
};

export class MercScene implements DrawnGround {
  readonly #state: SceneState;
  readonly #firstTry: Promise<void>;
  readonly finest: FinestGround;
  #look: { -readonly [Name in keyof Look]: Look[Name] } | undefined;

  constructor(
    parent: Object3D | null,
    frame: Frame,
    shared: SharedUniforms,
    options: MercSceneOptions,
  ) {
    const state = new SceneState(parent, frame, shared, options);
    state.heightsCache.inUse = (entry) => areHeightsInUse(state, entry);
    state.pictures.cache.inUse = (entry) => isPictureInUse(state, entry);
    state.fields.textures.inUse = (entry) => isFieldInUse(state, entry);
    state.fields.landcover.inUse = (entry) => isLandcoverInUse(state, entry);
    const isWorn = (entry: { readonly tex: Texture }) => isTerrainInUse(state, entry);
    state.avalanche.regions.inUse = (entry) => isRegionInUse(state, entry);
    state.avalanche.seeds.inUse = isWorn;
    state.avalanche.idle.nodes.inUse = isWorn;
    if (options.cellSource) options.cellSource.avyTerInUse = isWorn;
    state.mesh = makeGroundMesh(state, false);
    state.restMesh = makeGroundMesh(state, true);
    state.group.add(state.mesh);
    applyFeatures(state);
    this.#state = state;
    this.finest = finestGround(state);
    this.#firstTry = state.cov ? Promise.resolve() : loadMeta(state);
  }

  /** Its visibility is the map's. */
  get group() {
    return this.#state.group;
  }

  /** What draws the nodes at rest, until it is in the group: whoever puts it there has its program linked. */
  get unlinkedRest(): Mesh | null {
    const { restMesh, group } = this.#state;
    return restMesh?.parent === group ? null : (restMesh ?? null);
  }

  get nodes(): ReadonlyMap<string, MercNode> {
    return this.#state.nodes;
  }

  /** Null until the release is known. */
  get cov(): CoverageQuestions | null {
    return this.#state.cov;
  }

  async release(): Promise<GroundTiles | null> {
    await this.#firstTry;
    const { heightRoot, cov } = this.#state;
    return cov && { heightRoot, cov };
  }

  /** A flight is under way: written by the map. */
  get flying(): boolean {
    return this.#state.flying;
  }

  set flying(is: boolean) {
    this.#state.flying = is;
  }

  /** The first picture is not there yet, and needs only the ground in view: written by the map. */
  set isOpening(is: boolean) {
    if (this.#state.isOpening !== is) this.#state.dirty = true;
    this.#state.isOpening = is;
  }

  /** Pictures are drawn; what fades or morphs; the gate that is open for new snow. */
  get imgOn(): boolean {
    return this.#state.imgOn;
  }

  get anims(): { readonly size: number } {
    return this.#state.fades;
  }

  get reveal(): RevealGate | null {
    return this.#state.fields.reveal;
  }

  get _capsFull(): MercCaps {
    return this.#state.capsFull;
  }

  get _capsLowPerf(): MercCaps {
    return this.#state.capsLowPerf;
  }

  get surfaceRevision(): number {
    return this.#state.surfaceRevision;
  }

  /** The next `update` has work to do, or the last one has not ended. */
  get dirty(): boolean {
    return this.#state.dirty || this.#state.isPlanning;
  }

  /** All tiles of heights at hand, and a number that changes with them. */
  heightTiles(): Iterable<HeightsEntry> {
    return this.#state.heightsCache.map.values();
  }

  get heightsRevision(): number {
    return this.#state.resRev;
  }

  /** Reads and holds tiles wherever the camera looks, until others are named. */
  keepHeights(tiles: readonly Tile[]): void {
    keepHeights(this.#state, tiles);
  }

  pendingCount(): number {
    return this.#state.pendingCount();
  }

  get isReadingHeights(): boolean {
    return this.#state.heightsPending.size > 0;
  }

  /** Once a loop step; true when the frame must be drawn. */
  tick(nowMs: number): boolean {
    return tick(this.#state, nowMs);
  }

  /** Before the scene is drawn. */
  update(...look: Parameters<MercScene['updating']>): void {
    const steps = this.updating(...look);
    while (!steps.next().done);
  }

  /** The same in steps. Until the last one, nothing may be drawn and the camera has to stay as it is. */
  updating(
    camera: PerspectiveCamera,
    viewH: number,
    exag = 1,
    fogFar = 400_000,
    imgOn = true,
  ): Generator<void, void> {
    // One record for all frames: an unchanged one is to make nothing.
    this.#look ??= { camera, viewH, exag, fogFar, imgOn };
    const look = this.#look;
    look.camera = camera;
    look.viewH = viewH;
    look.exag = exag;
    look.fogFar = fogFar;
    look.imgOn = imgOn;
    return update(this.#state, look);
  }

  setBudgets(caps: Partial<MercCaps>): void {
    setBudgets(this.#state, caps);
  }

  setShotMode(options: MercShotOptions | null): void {
    setShotMode(this.#state, options);
  }

  // Imagery.

  /** `refreshIndex` after the registry learned where winter pictures exist. */
  setWinter(on: boolean, refreshIndex = false): void {
    setWinter(this.#state, on, refreshIndex);
  }

  /** After a country's source was switched. */
  syncProviders(): void {
    syncProviders(this.#state);
  }

  /** There is a network again. */
  askAgain(): void {
    forgetFailures(this.#state);
  }

  /** Id of the source under a tile's picture. */
  _baseProviderFor = (z: number, x: number, y: number) => baseProviderFor(this.#state, z, x, y);

  // The drawn ground. Places are world metres, heights metres above the sea.

  nodeAt = (x: number, z: number) => queries.nodeAt(this.#state, x, z);
  heightAt = (x: number, z: number) => queries.heightAt(this.#state, x, z);
  /** There is one surface. */
  finestHeightAt = this.heightAt;
  movedAt = (x: number, z: number) => queries.movedAt(this.#state, x, z);
  sightHeightAt = (x: number, z: number) => queries.sightHeightAt(this.#state, x, z);
  finestResAt = (x: number, z: number) => queries.finestResAt(this.#state, x, z);
  sourceResAt = (x: number, z: number) => queries.sourceResAt(this.#state, x, z);
  availableResAt = (x: number, z: number) => queries.availableResAt(this.#state, x, z);
  availableSourceResAt = (x: number, z: number) => queries.availableSourceResAt(this.#state, x, z);
  finestAnywhere = (place?: string) => queries.finestAnywhere(this.#state, place);
  /** World z of a node's 129 rows of vertices, and the height at its own (u, v). */
  nodeRowZ = rowsOf;
  nodeSurfaceAt = queries.nodeSurfaceAt;
  slopeReachAt = (x: number, z: number) => queries.slopeReachAt(this.#state, x, z);
  slopeAspectAt = (x: number, z: number) => queries.slopeAspectAt(this.#state, x, z);
  drawnStepAt = (x: number, z: number) => queries.drawnStepAt(this.#state, x, z);
  drawnSpacingAt = (x: number, z: number) => queries.drawnSpacingAt(this.#state, x, z);
  intersect = (ray: GroundRay, exag?: number) => queries.intersect(this.#state, ray, exag);

  avalancheAt = (x: number, z: number, spot?: SpotTerrain | null) =>
    avalancheAt(this.#state, x, z, spot);

  /** For a point while the layer is off: calls back for each part that comes. */
  ensureAvalancheAt(x: number, z: number, ready: () => void): void {
    ensureAvalancheAt(this.#state, x, z, ready);
  }

  /** Avalanche work that may be done while the page rests, and the bytes that it holds. */
  collectAvyIdleCandidates(view?: IdleView): IdleCandidate[] {
    return collectAvyIdleCandidates(this.#state, view);
  }

  avyIdleBytes(): number {
    return avyIdleBytes(this.#state);
  }

  avyNearTiles = (camera: Vector3Like, heightAt: HeightFunction) =>
    avyNearTiles(this.#state, camera, heightAt);

  /** Nodes that get their first snow from now on wait for each other, until the gate is released. */
  holdReveal(maxMs?: number): RevealGate {
    return holdReveal(this.#state, maxMs);
  }

  releaseReveal(gate: RevealGate): void {
    releaseReveal(this.#state, gate);
  }

  /** Whether a read serves only a view that is not there yet. */
  preOnly(tag: JobTag): boolean {
    return isPreOnly(this.#state, tag);
  }

  /** Reads for where the camera is going to be; answers how many reads it started. */
  preload(
    camera: PerspectiveCamera,
    viewH: number,
    exag = 1,
    fogFar = 400_000,
    imgOn = true,
  ): number {
    return preload(this.#state, { camera, viewH, exag, fogFar, imgOn });
  }

  /** How well the ground and snow in view are what the view wants; null until the code for it has come. */
  report(context: ReportContext, options?: ReportOptions): MercReport | null {
    if (!instrument) void loadReport();
    return instrument?.mercReport(this.#state, context, options) ?? null;
  }

  stats(): MercStats {
    return stats(this.#state);
  }

  /** After a lost graphics context has come back. */
  resetGL(): void {
    resetGL(this.#state);
  }

  dispose(): void {
    dispose(this.#state);
  }
}
