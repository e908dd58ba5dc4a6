// How well a view's ground and snow are what it wants: a grid of rays through the screen, each asked for
// the detail drawn and the detail wanted there. An instrument; it runs only when somebody calls it.
import { Box3, Frustum, type PerspectiveCamera, Raycaster, Vector2, Vector3 } from 'three';
import { FINE } from '../../forecast/records.ts';
import { cellKey, cellOf } from '../../geo/frame.ts';
import { key, type Tile, tileOf } from '../../geo/mercator.ts';
import type { GroundHit, GroundRay } from '../../ground/ground-questions.ts';
import { frustumOf, nodeTexelPx, pxPerM, SSE_PX } from '../cut/screen-size.ts';
import { stats } from './census.ts';
import { isMissingDevTile } from './heights.ts';
import { intersect, nodeAt } from './queries.ts';
import type { SceneState } from './state.ts';

const COARSE_TEXEL_M = 120;

/** What the report looks at besides the scene; the application's state has it. */
export interface ReportState {
  readonly exag: number;
  readonly ov: {
    readonly terrain: {
      readonly ready: boolean;
      intersect(ray: GroundRay, exag: number): GroundHit | null;
    };
  } | null;
  readonly ix: {
    readonly fine: { readonly cellSet?: ReadonlySet<string> } | null;
    readonly coarse: { readonly cellSet?: ReadonlySet<string> } | null;
  } | null;
}

export interface ReportContext {
  readonly S: ReportState;
  readonly camera: PerspectiveCamera;
  /** The look point. */
  readonly target: Vector3;
  /** CSS pixels. */
  readonly viewW: number;
  readonly viewH: number;
  /** `K` of the drawing buffer. */
  readonly mapK?: number;
  readonly farDetail?: boolean;
  readonly pending?: object;
  readonly imgOn?: boolean;
}

export interface ReportOptions {
  readonly cols?: number;
  readonly rows?: number;
  /** How many nodes that fall short are listed. */
  readonly worst?: number;
}

type FieldM = 0 | 30 | 120;

interface Sample {
  readonly cell: string;
  /** Metres from the camera. */
  readonly r: number;
  readonly sy: number;
  readonly hole: boolean;
  readonly drawnZ: number;
  readonly wantZ: number;
  readonly meshMet: boolean;
  readonly budgetLimited: boolean;
  readonly missingTile: boolean;
  readonly picture: boolean;
  readonly resM: number;
  readonly fieldHave: FieldM;
  readonly fieldWant: FieldM;
}

const FINENESS: Record<FieldM, number> = { 0: 0, 120: 1, 30: 2 };
const isFieldShort = ({ fieldHave, fieldWant }: Sample) =>
  FINENESS[fieldHave] < FINENESS[fieldWant];

const percent = (count: number, of: number) => Math.round((1000 * count) / Math.max(1, of)) / 10;

const SPACINGS = [
  ['5m', 6],
  ['10-15m', 16],
  ['30m', 35],
  ['60m', 70],
  ['120m', 140],
  ['coarser', Infinity],
] as const;

const spacingName = ({ resM }: Sample) => SPACINGS.find(([, upTo]) => resM <= upTo)?.[0];

function summary(samples: readonly Sample[]) {
  const share = (test: (sample: Sample) => boolean) =>
    percent(samples.filter(test).length, samples.length);
  return {
    n: samples.length,
    pctHole: share(({ hole }) => hole),
    pctMeshAtTarget: share(({ meshMet }) => meshMet),
    pctAtTarget: share((sample) => sample.meshMet && !isFieldShort(sample)),
    pctNoPicture: share(({ picture }) => !picture),
    pctMeshShort: share(({ meshMet }) => !meshMet),
    pctMeshBudgetLimited: share(({ meshMet, budgetLimited }) => !meshMet && budgetLimited),
    pctMissingDevTile: share(({ missingTile }) => missingTile),
    pctFieldShort: share(isFieldShort),
    pctFieldMissing: share(({ fieldHave, fieldWant }) => fieldWant > 0 && !fieldHave),
    pctWant5m: 0,
    pctHave5mWhereWanted: null,
    meshHave: Object.fromEntries(
      SPACINGS.map(([name]) => [name, share((sample) => spacingName(sample) === name)]),
    ),
    fieldHave: {
      '30m': share(({ fieldHave }) => fieldHave === 30),
      '120m': share(({ fieldHave }) => fieldHave === 120),
      none: share(({ fieldHave }) => fieldHave === 0),
    },
  };
}

const scratch = new Box3();
const frustum = new Frustum();
const raycaster = new Raycaster();
const onScreen = new Vector2();
const point = new Vector3();

interface Viewpoint {
  readonly cam: Vector3;
  readonly K: number;
  readonly exag: number;
  readonly maxDist: number;
}

/** The level that a place would be drawn at if nodes cost nothing. */
function wantedZoomAt(s: SceneState, lon: number, lat: number, from: Viewpoint): number {
  let z = s.rootZ;
  while (s.cov && z < s.maxZ) {
    const tile: Tile = [z, ...tileOf(lon, lat, z)];
    if (!s.cov.exists(...tile)) break;
    const box = s.boxFor(...tile, from.exag, scratch);
    const dist = box.distanceToPoint(from.cam);
    if (dist > from.maxDist || !frustum.intersectsBox(box)) break;
    const px = nodeTexelPx(box.max.x - box.min.x, dist, from.K);
    const wasSplit = s.wanted?.split.has(key(...tile));
    if (px <= (wasSplit ? s.mergeFrac * s.splitPx : s.splitPx)) break;
    if (!s.cov.exists(z + 1, ...tileOf(lon, lat, z + 1))) break;
    z++;
  }
  return z;
}

/** Why a node is coarser than wanted, where that is no fault. */
function shortfall(
  s: SceneState,
  [lon, lat]: readonly [number, number],
  drawnZ: number,
  wantZ: number,
): { missingTile: boolean; budgetLimited: boolean } {
  for (let z = drawnZ + 1; z <= wantZ; z++) {
    if (isMissingDevTile(s, z, ...tileOf(lon, lat, z))) {
      return { missingTile: true, budgetLimited: false };
    }
  }
  const finer = key(drawnZ + 1, ...tileOf(lon, lat, drawnZ + 1));
  const { wanted } = s;
  const isWanted = wanted?.split.has(finer) || wanted?.leaves.some((leaf) => leaf.key === finer);
  return { missingTile: false, budgetLimited: wanted?.budgetHit === true && !isWanted };
}

function sampleAt(
  s: SceneState,
  context: ReportContext,
  from: Viewpoint,
  x: number,
  y: number,
): Sample | null {
  const { S, camera, viewW, viewH } = context;
  const { cam, K, exag, maxDist } = from;
  onScreen.set((2 * x) / viewW - 1, 1 - (2 * y) / viewH);
  raycaster.setFromCamera(onScreen, camera);
  const distanceTo = (hit: GroundHit) => point.set(hit.x, hit.h * exag, hit.z).distanceTo(cam);
  const hit = intersect(s, raycaster.ray, exag);
  if (!hit) {
    const below = S.ov?.terrain.ready ? S.ov.terrain.intersect(raycaster.ray, exag) : null;
    if (!below) return null;
    const r = distanceTo(below);
    const [lon, lat] = s.frame.toGeo(below.x, below.z);
    const root: Tile = [s.rootZ, ...tileOf(lon, lat, s.rootZ)];
    if (r > maxDist || !s.cov?.exists(...root)) return null;
    return {
      cell: key(...root),
      r,
      sy: y,
      hole: true,
      drawnZ: -1,
      wantZ: wantedZoomAt(s, lon, lat, from),
      meshMet: false,
      budgetLimited: false,
      missingTile: false,
      picture: false,
      resM: Infinity,
      fieldHave: 0,
      fieldWant: 0,
    };
  }
  const node = nodeAt(s, hit.x, hit.z);
  if (!node) return null;
  const r = distanceTo(hit);
  const place = s.frame.toGeo(hit.x, hit.z);
  const wantZ = wantedZoomAt(s, place[0], place[1], from);
  const isShort = node.z < wantZ;
  const why = isShort
    ? shortfall(s, place, node.z, wantZ)
    : { missingTile: false, budgetLimited: false };
  const { hasOrtho, hasA } = node.mat.uniforms;
  const cell = cellOf(...place);
  const snow = s.options.cellSource?.tilesByInt.get(cellKey(cell))?.fieldA;
  const hasFine = S.ix?.fine?.cellSet?.has(cell) === true;
  const hasCoarse = S.ix?.coarse?.cellSet?.has(cell) === true;
  const isFineWanted = hasFine && (COARSE_TEXEL_M * K) / r > SSE_PX;
  return {
    cell: node.key,
    r,
    sy: y,
    hole: false,
    drawnZ: node.z,
    wantZ,
    meshMet: !isShort || why.missingTile,
    ...why,
    picture: hasOrtho.value > 0.5,
    resM: Math.max(...node.srcTexelM),
    fieldHave: hasA.value > 0 && snow ? (snow.product === FINE ? 30 : 120) : 0,
    fieldWant: isFineWanted ? 30 : hasFine || hasCoarse ? 120 : 0,
  };
}

function offenders(s: SceneState, samples: readonly Sample[], limit: number, ofAll: number) {
  const byNode = new Map<string, { count: number; nearest: Sample }>();
  for (const sample of samples) {
    if (sample.meshMet) continue;
    const known = byNode.get(sample.cell);
    const nearest = known && known.nearest.r <= sample.r ? known.nearest : sample;
    byNode.set(sample.cell, { count: (known?.count ?? 0) + 1, nearest });
  }
  return [...byNode]
    .sort(([, a], [, b]) => a.nearest.r - b.nearest.r)
    .slice(0, limit)
    .map(([cell, { count, nearest }]) => {
      const drawn = nearest.hole ? 'none' : `z${nearest.drawnZ}`;
      return {
        cell,
        samples: count,
        minDistM: Math.round(nearest.r),
        mesh: `${drawn} (want z${nearest.wantZ})${nearest.budgetLimited ? ' budget' : ''}`,
        field: 'none',
        loading: s.heightsPending.has(cell),
        pctScreen: percent(count, ofAll),
      };
    });
}

function countByZoom(nodes: Iterable<{ readonly z: number }>): Record<number, number> {
  const counts: Record<number, number> = {};
  for (const { z } of nodes) counts[z] = (counts[z] ?? 0) + 1;
  return counts;
}

export function mercReport(
  s: SceneState,
  context: ReportContext,
  { cols = 64, rows = 48, worst = 8 }: ReportOptions = {},
) {
  const { S, camera, viewW, viewH, target } = context;
  frustumOf(camera, frustum);
  const K = pxPerM(camera, viewH);
  const cam = camera.position;
  const from = { cam, K, exag: S.exag, maxDist: s.shared.fogFar?.value ?? Infinity };
  const ground: Sample[] = [];
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < cols; column++) {
      const [x, y] = [((column + 0.5) / cols) * viewW, ((row + 0.5) / rows) * viewH];
      const sample = sampleAt(s, context, from, x, y);
      if (sample) ground.push(sample);
    }
  }
  const distances = ground.map(({ r }) => r).sort((a, b) => a - b);
  const nearM = distances[Math.floor(distances.length / 3)] ?? 0;
  const all = summary(ground);
  const census = stats(s);
  const holes = ground.filter(({ hole }) => hole).length;
  return {
    viewport: `${viewW}x${viewH}`,
    d: Math.round(cam.distanceTo(target)),
    camAlt: Math.round(cam.y / (S.exag || 1)),
    K: Math.round(K),
    mapK: Math.round(context.mapK ?? K),
    farDetail: context.farDetail,
    ssePx: s.splitPx,
    tilesLoaded: s.drawn.size,
    tilesInFrustum: s.inViewCount,
    tierCounts: {
      fine: s.drawn.size,
      coarse: 0,
      detailQuarters: 0,
      loading: s.pendingCount(),
    },
    deep: null,
    pending: context.pending ?? null,
    budget: { maxNodes: s.maxNodes, budgetHit: s.wanted?.budgetHit ?? false },
    pctSky: percent(cols * rows - ground.length, cols * rows),
    pctHoleScreen: percent(holes, cols * rows),
    imgOn: context.imgOn,
    nearThirdMaxDistM: Math.round(nearM),
    all,
    nearThird: summary(ground.filter(({ r }) => r <= nearM)),
    farTwoThirds: summary(ground.filter(({ r }) => r > nearM)),
    worst: offenders(s, ground, worst, cols * rows),
    imagery: {
      patches: 0,
      patchZooms: {},
      inset: null,
      fading: s.fades.size,
      pctNoPicture: all.pctNoPicture,
      holds: null,
      stats: null,
    },
    merc: {
      nodesDrawnByZoom: countByZoom(s.drawn.values()),
      nodesWantedByZoom: countByZoom(s.wanted?.leaves ?? []),
      drawnCount: s.drawn.size,
      wantedCount: s.wanted?.leaves.length ?? 0,
      budgetHit: s.wanted?.budgetHit ?? false,
      residentHeights: census.heights,
      residentPictures: census.pictures,
      residentFields: census.fields,
      heightsMB: census.heightsMB,
      picturesMB: census.picturesMB,
      fieldsMB: census.fieldsMB,
      fieldStats: census.fieldStats,
      requestsByZoom: census.requests,
      capSkipped: { ...s.capSkipped },
      missingDevTileSamples: ground.filter(({ missingTile }) => missingTile).length,
      notes:
        "node field textures are resampled on the CPU from the cell store's fields (128 x 128 half floats per node)",
    },
  };
}

export type MercReport = ReturnType<typeof mercReport>;
