// A map for tests and measurements of the field plan: real cells over a square of ground, and a camera, but
// no screen. Nothing is read unless `raster` answers.
import { PerspectiveCamera, Vector3 } from 'three';
import type { NQPool } from '../../core/raster/nq-pool.ts';
import type { Runtime } from '../../core/runtime.ts';
import { createForecast } from '../../forecast/forecast.ts';
import type { ProductIndex } from '../../forecast/records.ts';
import { cellId, Frame } from '../../geo/frame.ts';
import { REGIONS } from '../../geo/regions.ts';
import { CellStore } from '../../ground/cells/cell-store.ts';
import type { GridFile, TerrainIndex } from '../../ground/cells/terrain-index.ts';
import type { GroundReads } from '../../ground/cells/terrain-release.ts';
import type { ImageryRegistry } from '../../ground/pictures/imagery-registry.ts';
import { startState } from '../app-state.ts';
import type { PlannedView } from '../camera/flight.ts';
import type { MapSettings } from '../env.ts';
import { mapAlone } from '../map-alone.ts';
import { QUALITY_CAPS } from '../quality.ts';
import type { PlanContext } from './field-plan.ts';
import { listCells } from './plan-cells.ts';

/** Of every height grid and snow field. */
const GRID_BYTES = 11_000;
export const FINE_BYTES = 60_000;
export const COARSE_BYTES = 6_000;

/** Ids of `side` x `side` cells around one. */
export function squareOfCells(side: number, column = 111, row = 469): string[] {
  const from = Math.floor(side / 2);
  return Array.from({ length: side * side }, (_, at) =>
    cellId(column - from + (at % side), row - from + Math.floor(at / side)),
  );
}

export function dayIndex(product: string, cells: string[], bytes: number): ProductIndex {
  return {
    product,
    date: '2027-01-20',
    run: '2027012000',
    cells,
    cellSet: new Set(cells),
    bytes: Object.fromEntries(cells.map((cell) => [cell, bytes])),
  };
}

export function fakePlanMap(
  runtime: Runtime,
  cells: string[],
  {
    index,
    root = 't',
    raster = () => new Promise(() => {}),
    quality = QUALITY_CAPS.fine,
  }: {
    index?: Partial<TerrainIndex>;
    root?: string;
    raster?: GroundReads['raster'];
    quality?: (typeof QUALITY_CAPS)[keyof typeof QUALITY_CAPS];
  } = {},
) {
  const grids = Object.fromEntries(cells.map((cell) => [cell, { bytes: GRID_BYTES } as GridFile]));
  const terrainIndex: TerrainIndex = { coarse: grids, ...index };
  const frame = new Frame(REGIONS.alps.frame);
  const never = () => new Promise<never>(() => {});
  const reads = { raster, text: never, json: async () => null, greyPicture: never };
  const ts = new CellStore(frame, { root, index: terrainIndex }, { reads, clock: runtime });
  const S = Object.assign(startState({} as ImageryRegistry, quality.fieldCache), {
    region: REGIONS.alps,
    frame,
    ts,
    terrainIndex,
    cells: listCells(terrainIndex, REGIONS.alps, (cell) => ts.centre(cell)),
    dateIdx: 3,
    firstPass: false,
  });
  const settings = {
    S,
    QUALITY: { ...quality, tier: 'fine', slowNet: false },
    q: new URLSearchParams(),
    runtime,
    uploads: { q: [] },
    splash: { expectBytes: () => {} },
    ...createForecast(S, { fetchJSON: async () => null, nq: {} as NQPool }),
  };
  const env = mapAlone(settings as unknown as MapSettings);
  env.pickField = (fine, coarse, nearEnough) => (nearEnough ? fine : coarse);

  const camera = new PerspectiveCamera(46, 16 / 9, 5, 900_000);
  const target = new Vector3();
  const ctx = {
    env,
    camera,
    controls: { target } as unknown as PlanContext['controls'],
    canvas: { height: 1800 } as HTMLCanvasElement,
    viewDistance: () => camera.position.distanceTo(target),
    fly: null as PlanContext['fly'],
    flyViews: (): PlannedView[] => [],
    camMoving: () => false,
    armRestPass: () => {},
    poke: () => {},
    ovShowing: () => false,
    ovL1Pass: () => {},
    reliefFade: () => {},
    resortQueue: () => {},
    shotLoop: { jobPriority: () => null },
    redrapeLines: () => {},
  };

  /** The camera stands south of the place and looks north at it, `tilt` degrees from straight down. */
  function look(lon: number, lat: number, distM: number, tilt = 60): void {
    const [x, z] = frame.toWorld(lon, lat);
    const rad = (tilt * Math.PI) / 180;
    target.set(x, 0, z);
    camera.position.set(x, distM * Math.cos(rad), z + distM * Math.sin(rad));
    camera.lookAt(target);
  }
  look(11.15, 46.95, 10_000);

  return { ctx, env, S, ts, frame, look };
}
