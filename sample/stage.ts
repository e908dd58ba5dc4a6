// How the sample world is written: stage after stage, each spreading its work over all cores.
import type { Size } from './made-up/size.ts';

/** The mountains as they were baked: heights of each area, in the order of the areas. All threads share their memory. */
export type Relief = readonly Float32Array[];

export interface World {
  /** Where the published files go: `terrain/`, `data/` and so on lie in it. */
  readonly folder: string;
  /** Today in Vienna, YYYY-MM-DD; every date of the world is counted from it. */
  readonly today: string;
  /** Moment of writing, for the few files that bear one. Milliseconds since 1970. */
  readonly nowMs: number;
  /** What is made up for it, beside the sample's own. */
  readonly size: Size;
  /**
   * The usual world's folder, for another one beside it: there lie the snow of the sample's own cells, and all height
   * tiles that its tours are measured on.
   */
  readonly usual?: string;
}

/** The one source of all heights: whatever the grid, its points agree to the rounding. */
export interface Ground {
  /** Metres above the sea, exact at every lattice point. */
  heightM(lon: number, lat: number): number;
  /** Lakes and the sea. */
  isWater(lon: number, lat: number): boolean;
}

/**
 * `Task` and `Result` travel between threads, so both are plain data. A stage plans only what is
 * missing, which makes a second start quick. `Answer` is a promise of the result where a stage has to wait.
 */
export interface Stage<Task = never, Result = unknown, Answer = Result> {
  /** What the progress line says, such as "snow fields". */
  readonly name: string;
  plan(world: World): Task[];
  /** Runs on any thread, in any order. */
  run(task: Task, world: World, ground: Ground): Answer;
  /** Runs once after all tasks, in the order of the plan: the place for indexes and manifests. */
  finish?(results: Result[], world: World): void;
}
