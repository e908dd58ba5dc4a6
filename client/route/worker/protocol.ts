// What the page and its route workers say to each other. A tile crosses to a worker once: later jobs
// only name it, since the page knows what the worker's cache still holds.
import type { HazardJob, RouteHazards } from '../../avalanche/route/hazards.ts';
import type { RouteSearchAnswer, RouteSearchJob, TerrainPlan } from '../job/route-job.ts';
import type { HeightCodes } from '../terrain/sample-grid.ts';

/** Bytes of decoded tiles that a worker keeps. Both sides must count with the same number. */
export const CAP_BYTES = 192e6;

export const quarterName = (key: string) => `q:${key}`;
export const cellName = (id: string) => `c:${id}`;

export type HazardScanJob = TerrainPlan & HazardJob;

interface TileUse {
  /** Names of all tiles that the job reads, in its order. */
  readonly need: readonly string[];
  /** Those that the worker doesn't hold. */
  readonly fresh: readonly (readonly [name: string, tile: HeightCodes])[];
}

export type RouteWorkerJob =
  | ({ readonly op: 'route'; readonly id: number; readonly job: RouteSearchJob } & TileUse)
  | ({ readonly op: 'hazard'; readonly id: number; readonly job: HazardScanJob } & TileUse);

export type RouteWorkerRequest =
  | RouteWorkerJob
  | { readonly op: 'cancel'; readonly id: number }
  /** Drops all tiles. */
  | { readonly op: 'forget' };

/** `cells` counts the samples of the ground that was looked at. */
export type HazardAnswer =
  | (RouteHazards & { readonly res: string; readonly cells: number })
  | { readonly nofine: boolean; readonly error: string | null };

/** `ms` is how long the job took in the worker. */
export type RouteWorkerReply =
  | { readonly id: number; readonly ms: number; readonly res: RouteSearchAnswer | HazardAnswer }
  | { readonly id: number; readonly ms: number; readonly error: string }
  | { readonly id: number; readonly ms?: number; readonly cancelled: true };
