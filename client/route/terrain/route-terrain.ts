// The route editor's own view of the terrain: heights under a route are loaded and held whatever the
// camera shows, so that no route depends on what the map has drawn.

import { createRests } from '../../core/yield-tick.ts';
import {
  cellId,
  cellIndex,
  cellOf,
  cellSW,
  type Frame,
  METRES_PER_DEGREE,
  metresPerLon,
} from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { DrawnGround, GroundQuestions, SlopeAspect } from '../../ground/ground-questions.ts';
import { LEAST_FACING_DEG, slopeAspect } from '../../ground/readouts/slope-readout.ts';
import { slopeSpan } from '../../shading/slope.ts';
import { buildGrid, type TerrainGrid, type TerrainPlan } from '../job/route-job.ts';
import { lineOf } from '../line/polyline.ts';
import type { GroundSample } from '../line/sample-line.ts';
import { addSlope } from '../search/route-grid.ts';
import { type HeightTiers, readCell, readQuarter } from './height-tiers.ts';
import {
  fromLattice,
  keysUnder,
  type LatticeKind,
  N,
  N1,
  planBox,
  QN,
  qAt,
  type SearchBox,
} from './lattice.ts';
import { createLayerSlopes, type Places } from './layer-slopes.ts';
import { type HeightCodes, metresBetween } from './sample-grid.ts';
import type { TerrainTileSources } from './tile-sources.ts';
import { type HeldTile, TileStore } from './tile-store.ts';

export interface RouteGround extends Pick<GroundQuestions, 'finestHeightAt' | 'finestResAt'> {
  readonly surface: Pick<DrawnGround, 'finest'> | null;
  /** With the indexes of finer heights, which come later. */
  readonly release: HeightTiers & { readonly tree: unknown; readonly tree10: unknown };
}

export interface RouteTerrainParts {
  ts(): RouteGround | null;
  /** Only for searches of ways. Others hold heights as they are published, most of which take less room. */
  readonly frame?: () => Frame | null;
  after(ms: number, callback: () => void): () => void;
}

export interface RoutePlan extends Pick<Frame, 'toGeo' | 'toWorld'> {
  readonly job: TerrainPlan;
  /** False where heights within the margin of a point could not be read, or coarser ones stand in for them. */
  readonly isSettled: boolean;
}

export interface RouteTerrainStore {
  /** Metres; NaN where nothing is held: see `ensure`. */
  heightAt(lon: number, lat: number): number;
  /**
   * Degrees, for people to read: those of the map's slope layer on its finest ground, see `ensureUnder`. The
   * search for ways measures slopes of its own on its grid.
   */
  slopeAt(lon: number, lat: number): number;
  aspectAt(lon: number, lat: number): number;
  sampleAt(lon: number, lat: number): GroundSample;
  /** Metres between the samples that answer there. */
  resAt(lon: number, lat: number): number;
  /**
   * Loads the ground under the points themselves, and without its finest part that under `around`. Answers whether
   * all of it could be read that is published and can be held; never rejects.
   */
  ensure(points: readonly LonLat[], around?: readonly LonLat[]): Promise<boolean>;
  /** Loads all that the samples of these lines need, and answers as `ensure` does. */
  ensureUnder(lines: readonly Places[]): Promise<boolean>;
  /** Moves whenever samples may have become others. */
  readonly revision: number;
  /** Rejects in words for the person. `force30` takes the coarse lattice. */
  plan(points: readonly LonLat[], marginM?: number, force30?: boolean): Promise<RoutePlan>;
  /** What is held of a plan's tiles: the very arrays. */
  sources(plan: RoutePlan): TerrainTileSources;
  grid(
    points: readonly LonLat[],
    marginM?: number,
  ): Promise<TerrainGrid & Pick<RoutePlan, 'toGeo' | 'toWorld'>>;
  /** How many tiles under the points coarser heights stand in for, because their own could not be read. */
  standIns(points: readonly LonLat[]): number;
  forget(): void;
}

const Q_KEEP = 48;
/** Share of a cell that must be drawn before it stands in for the cell's file. */
const LEAST_DRAWN = 0.05;
const MARGIN_M = 800;

/** Metres at shares of a tile from its west and its north edge. */
function heightIn({ heights }: HeldTile<HeightCodes>, u: number, v: number): number {
  const side = Math.sqrt(heights.length);
  return metresBetween(heights, side, u * (side - 1), v * (side - 1));
}

export function createRouteTerrain(api: RouteTerrainParts): RouteTerrainStore {
  /** Ground that was not there may come with another store or another index. */
  const epoch = () => {
    const ts = api.ts();
    const now = [ts, ts?.release.tree, ts?.release.tree10];
    if (now.some((part, i) => part !== lastEpoch[i])) lastEpoch = now;
    return lastEpoch;
  };
  let lastEpoch: readonly unknown[] = [];

  const { after } = api;
  const isForSearches = api.frame !== undefined;
  /** A line's ground takes megabytes. The browser would clear them away while the next line is being read. */
  const letGo = ({ buffer }: HeightCodes) => void (buffer as ArrayBuffer).transfer?.(0);
  const free = isForSearches ? undefined : letGo;
  const cells = new TileStore<HeightCodes>({ epoch, after, free, read: cellOrStandIn });
  const quarters = new TileStore<HeightCodes>(
    {
      epoch,
      after,
      free,
      read: async (key) => {
        const ts = api.ts();
        return ts && readQuarter(key, ts.release, isForSearches);
      },
    },
    Q_KEEP,
  );

  const layer = createLayerSlopes(() => api.ts()?.surface?.finest);

  async function cellOrStandIn(id: string): Promise<HeldTile<HeightCodes> | null> {
    const ts = api.ts();
    if (!ts) return null;
    try {
      return await readCell(id, ts.release, isForSearches);
    } catch (error) {
      const drawn = await drawnCell(id, ts);
      if (!drawn) throw error;
      return drawn;
    }
  }

  /** In slices: whoever looks at a spot without a network moves the map on. */
  async function drawnCell(id: string, ts: RouteGround): Promise<HeldTile<HeightCodes> | null> {
    const frame = api.frame?.();
    if (!frame) return null;
    const rests = createRests({ ticksMs: () => performance.now() });
    const [lon0, lat0] = cellSW(id);
    let drawn = 0;
    const heights = new Uint16Array(N1 * N1);
    for (let row = 0; row < N1; row++) {
      if (rests.isDue()) await rests.pause();
      const lat = lat0 + (N - 0.5 - row) / 3600;
      for (let column = 0; column < N1; column++) {
        const lon = lon0 + (column - 0.5) / 3600;
        const height = ts.finestHeightAt(...frame.toWorld(lon, lat));
        if (!Number.isFinite(height)) continue;
        drawn++;
        heights[row * N1 + column] = Math.max(1, Math.round(10 * height));
      }
    }
    if (drawn < LEAST_DRAWN * heights.length) return null;
    const spacing = ts.finestResAt(...frame.toWorld(lon0 + 0.05, lat0 + 0.05)) / METRES_PER_DEGREE;
    return { heights, step: Math.max(1 / 3600, spacing || 0), isStandIn: true };
  }

  /** The tiles last read: the next point of a line nearly always lies in the same ones. */
  const memo = {
    column: Number.NaN,
    row: Number.NaN,
    quarter: -1,
    revision: -1,
    isSettled: false,
    q: undefined as HeldTile<HeightCodes> | undefined,
    c: undefined as HeldTile<HeightCodes> | undefined,
  };

  /** Height in metres and spacing in degrees, into `found`. */
  const found = { h: Number.NaN, step: Number.NaN };
  function read(lon: number, lat: number): typeof found {
    const column = cellIndex(lon);
    const row = cellIndex(lat);
    // Half arc-seconds of the finest samples from the cell's west and north edge.
    const x = (lon * 10 + 1 / 720 - column) * 2 * QN;
    const z = (row + 1 - lat * 10 - 1 / 720) * 2 * QN;
    const quarter = (x >= QN ? 1 : 0) + (z >= QN ? 2 : 0);
    const revision = cells.revision + quarters.revision;
    if (
      memo.column !== column ||
      memo.row !== row ||
      memo.quarter !== quarter ||
      memo.revision !== revision
    ) {
      const id = cellId(column, row);
      const key = `${id}_q${quarter}`;
      quarters.touch(key);
      Object.assign(memo, { column, row, quarter, revision });
      memo.q = quarters.peek(key);
      memo.c = cells.peek(id);
      memo.isSettled = quarters.isSettled(key) && cells.isSettled(id);
    }
    if (memo.q) {
      found.h = heightIn(memo.q, x / QN - (quarter & 1), z / QN - (quarter >> 1));
      if (!Number.isNaN(found.h)) {
        found.step = memo.q.step;
        return found;
      }
    }
    found.h = memo.c ? heightIn(memo.c, x / (2 * QN), z / (2 * QN)) : Number.NaN;
    found.step = memo.c?.step ?? Number.NaN;
    return found;
  }

  const heightAt = (lon: number, lat: number) => read(lon, lat).h;

  /** By the layer's rule too, where only the route's own heights are at hand. */
  function ownSlopeAt(lon: number, lat: number): SlopeAspect | null {
    const resM = read(lon, lat).step * METRES_PER_DEGREE;
    if (Number.isNaN(resM)) return null;
    const metresEast = metresPerLon(lat);
    const around = (east: number, south: number) =>
      heightAt(lon + east / metresEast, lat - south / METRES_PER_DEGREE);
    const span = slopeSpan(resM, resM, resM);
    return slopeAspect(around, 0, 0, span.reach, span);
  }

  function sampleAt(lon: number, lat: number): GroundSample {
    const { h } = read(lon, lat);
    const { isSettled } = memo; // the next reads may lie in other tiles
    const onLayer = layer.slopeAt(lon, lat);
    const slope = onLayer ?? ownSlopeAt(lon, lat);
    const isFacing = slope && slope.slope_deg >= LEAST_FACING_DEG;
    return {
      h,
      slope_deg: slope ? slope.slope_deg : Number.NaN,
      aspect_deg: isFacing ? slope.aspect_deg : Number.NaN,
      isRough: !isSettled || onLayer === undefined,
    };
  }

  const cellsUnder = (points: readonly LonLat[]) => [...new Set(points.map((at) => cellOf(...at)))];

  const quartersUnder = (points: readonly LonLat[]) => [
    ...new Set(points.map((at) => qAt(...at).key)),
  ];

  async function ensure(
    points: readonly LonLat[],
    around: readonly LonLat[] = [],
  ): Promise<boolean> {
    const ids = cellsUnder([...points, ...around]);
    // More than can be held would only drive each other out.
    const keys = quartersUnder(points).slice(0, Q_KEEP);
    await Promise.all([
      ...ids.map((id) => cells.load(id)),
      ...keys.map((key) => quarters.load(key)),
    ]);
    return areSettled(ids, cells) && areSettled(keys, quarters);
  }

  const areSettled = (keys: readonly string[], store: TileStore<unknown>) =>
    keys.every((key) => store.isSettled(key));

  function planOn(box: SearchBox, frame: Frame, isSettled: boolean): RoutePlan {
    const { qs, cs } = keysUnder(box);
    const step = fromLattice(box.kind, 1) - fromLattice(box.kind, 0);
    const [x0, z0] = frame.toWorld(fromLattice(box.kind, box.gx0), fromLattice(box.kind, box.gn1));
    const spacings = (keys: readonly string[], store: TileStore<unknown>) =>
      new Map(
        keys.flatMap((key) => {
          const tile = store.peek(key);
          return tile ? [[key, tile.step * METRES_PER_DEGREE] as const] : [];
        }),
      );
    const job: TerrainPlan = {
      box,
      x0,
      z0,
      dx: frame.kx * step,
      dz: frame.ky * step,
      qkeys: qs,
      cells: cs,
      qres: spacings(qs, quarters),
      cres: spacings(cs, cells),
    };
    return {
      job,
      isSettled,
      toGeo: (x, z) => frame.toGeo(x, z),
      toWorld: (lon, lat) => frame.toWorld(lon, lat),
    };
  }

  async function plan(
    points: readonly LonLat[],
    marginM = MARGIN_M,
    force30 = false,
  ): Promise<RoutePlan> {
    const frame = api.frame?.();
    if (!frame) throw new Error('the map is not ready yet');
    const boxOn = (kind: LatticeKind) => planBox(kind, points, marginM, frame.kx, frame.ky);
    const fine = boxOn(10);
    // The box around a line that runs aslant has corners far from it, which tell nothing of the line.
    const [east, north] = [marginM / frame.kx, marginM / frame.ky];
    const near = points.flatMap(([lon, lat]): LonLat[] => [
      [lon - east, lat - north],
      [lon + east, lat - north],
      [lon - east, lat + north],
      [lon + east, lat + north],
    ]);
    const isSettled = () =>
      areSettled(cellsUnder(near), cells) && (!fine || areSettled(quartersUnder(near), quarters));
    if (fine && !force30) {
      const { qs, cs } = keysUnder(fine);
      const wereHeld = qs.map(async (key) => {
        await quarters.load(key);
        return quarters.peek(key) !== undefined;
      });
      if ((await Promise.all(wereHeld)).includes(true)) {
        await Promise.all(cs.map((id) => cells.load(id)));
        return planOn(fine, frame, isSettled());
      }
    }
    const coarse = boxOn(30);
    if (!coarse) {
      throw new Error(
        'those two points are too far apart to route in one go: add a point in between',
      );
    }
    await Promise.all(keysUnder(coarse).cs.map((id) => cells.load(id)));
    return planOn(coarse, frame, isSettled());
  }

  function sources({ job }: RoutePlan): TerrainTileSources {
    const held = <T>(keys: readonly string[], store: TileStore<T>) =>
      new Map(
        keys.flatMap((key) => {
          const tile = store.peek(key);
          return tile ? [[key, tile.heights] as const] : [];
        }),
      );
    return { q: held(job.qkeys, quarters), c: held(job.cells, cells) };
  }

  return {
    heightAt,
    sampleAt,
    slopeAt: (lon, lat) => sampleAt(lon, lat).slope_deg,
    aspectAt: (lon, lat) => sampleAt(lon, lat).aspect_deg,
    resAt: (lon, lat) => read(lon, lat).step * METRES_PER_DEGREE,
    ensure,
    async ensureUnder(lines) {
      const areRead = await Promise.all([ensure(lines.flatMap(lineOf)), layer.ensure(lines)]);
      return areRead.every(Boolean);
    },
    get revision() {
      return cells.revision + quarters.revision + layer.revision;
    },
    plan,
    sources,
    async grid(points, marginM) {
      for (const force30 of [false, true]) {
        const planned = await plan(points, marginM, force30);
        const { q, c } = sources(planned);
        const built = buildGrid(
          planned.job,
          (key) => q.get(key),
          (id) => c.get(id),
        );
        if ('error' in built) throw new Error(built.error);
        if (!('g' in built)) continue;
        const { toGeo, toWorld } = planned;
        return Object.assign(addSlope(built.g) as TerrainGrid, { toGeo, toWorld });
      }
      throw new Error('there is no terrain model here');
    },
    standIns: (points) =>
      cellsUnder(points).filter((id) => cells.peek(id)?.isStandIn).length +
      quartersUnder(points).filter((key) => quarters.hasFailed(key)).length,
    forget() {
      cells.clear();
      quarters.clear();
      layer.forget();
    },
  };
}
