// The range's terrain scene as the map drives it.
import type { Mesh, Object3D, PerspectiveCamera, Vector3Like } from 'three';
import type { JobTag } from '../../core/net/job-tag.ts';
import type { Tile } from '../../geo/mercator.ts';
import type { DrawnGround, HeightFunction } from '../../ground/ground-questions.ts';
import type { MercCaps, MercShotOptions } from '../../merc/budgets.ts';
import type { HeightsEntry } from '../../merc/heights/heights-entry.ts';
import type { MercNode } from '../../merc/node/node.ts';
import type { CoverageQuestions, GroundTiles } from '../../merc/release/coverage.ts';
import type { IdleCandidate, IdleView } from '../../merc/scene/avalanche/idle.ts';
import type { MercStats } from '../../merc/scene/census.ts';
import type { MercReport, ReportContext, ReportOptions } from '../../merc/scene/report.ts';

/** Opened by the far view: nodes that have their snow wait for each other. */
export type RevealGate = object;

export interface MapTerrainScene extends DrawnGround {
  /** Its visibility is the map's. */
  readonly group: Object3D;
  /** What draws the nodes at rest, until it is in the group: whoever puts it there has its program linked. */
  readonly unlinkedRest: Mesh | null;
  readonly nodes: ReadonlyMap<string, MercNode>;
  /** Null until the release is known. */
  readonly cov: CoverageQuestions | null;
  /** Its tiles; null when the first try did not bring them. */
  release(): Promise<GroundTiles | null>;
  /** Written by the loop: a flight is under way. */
  flying: boolean;
  /** Written by the loop: the first picture is not there yet, and needs only the ground in view. */
  set isOpening(is: boolean);

  /** All tiles of heights at hand, and a number that changes with them. */
  heightTiles(): Iterable<HeightsEntry>;
  readonly heightsRevision: number;
  /** Reads and holds tiles wherever the camera looks, until others are named. */
  keepHeights(tiles: readonly Tile[]): void;

  /** The next pass has work to do, or the last one has not ended; pictures are drawn; what fades or morphs. */
  readonly dirty: boolean;
  readonly imgOn: boolean;
  readonly anims: { readonly size: number };

  /** The node drawn at a point, the world z of its 129 rows of vertices, and the height at its own (u, v). */
  nodeAt(x: number, z: number): MercNode | null;
  nodeRowZ(node: MercNode): Float64Array;
  nodeSurfaceAt(node: MercNode, u: number, v: number): number;

  /** Metres between the heights drawn, as stored there, and the finest that the release has there. */
  sourceResAt(x: number, z: number): number;
  availableResAt(x: number, z: number): number;
  availableSourceResAt(x: number, z: number): number;
  /** The finest of the release, and where. */
  finestAnywhere(place?: string): { readonly res: number; readonly place: string } | null;

  /** Once a loop step; true when the frame must be drawn. */
  tick(now: number): boolean;
  /** In steps, before the scene is drawn. Until the last one, the camera has to stay as it is. */
  updating(
    camera: PerspectiveCamera,
    viewHeightPx: number,
    exag: number,
    fogFarM: number,
    pictures: boolean,
  ): Generator<void, void>;
  /** Reads for where the camera is going to be; answers how much was asked for. */
  preload(
    camera: PerspectiveCamera,
    viewHeightPx: number,
    exag: number,
    fogFarM: number,
    pictures: boolean,
  ): number;
  /** Read ahead only: the live view does not want it. */
  preOnly(tag: JobTag): boolean;
  pendingCount(): number;
  readonly isReadingHeights: boolean;

  readonly _capsFull: MercCaps;
  readonly _capsLowPerf: MercCaps;
  setBudgets(caps: MercCaps): void;
  setWinter(on: boolean, refreshIndex?: boolean): void;
  /** After a country's source was switched. */
  syncProviders(): void;
  /** There is a network again: reads that failed need not rest any longer. */
  askAgain(): void;
  /** Null leaves it. */
  setShotMode(options: MercShotOptions | null): void;

  readonly reveal: RevealGate | null;
  holdReveal(maxMs?: number): RevealGate;
  releaseReveal(gate: RevealGate): void;

  /** Nodes with avalanche terrain: metres from the camera, and of their longer side. */
  avyNearTiles(camera: Vector3Like, heightAt: HeightFunction): { d: number; size: number }[];
  /** For a point while the avalanche layer is off: calls back for each part that comes. */
  ensureAvalancheAt(x: number, z: number, ready: () => void): void;
  /** Avalanche work that may be done while the page rests, and the bytes that it holds. */
  collectAvyIdleCandidates(view?: IdleView): IdleCandidate[];
  avyIdleBytes(): number;
  /** How well a view's ground and snow are what it wants. */
  report(context: ReportContext, options?: ReportOptions): MercReport | null;
  /** Costly: it walks all that is drawn or kept. */
  stats(): MercStats;
  resetGL(): void;
  dispose(): void;
}
