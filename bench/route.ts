// What a stretch of a tour costs to find, in script and as WebAssembly, and to sample.
import { readFile } from 'node:fs/promises';
import { METRES_PER_DEGREE, metresPerLon } from '../client/geo/frame.ts';
import { type RouteSearchJob, routeJob } from '../client/route/job/route-job.ts';
import { densify } from '../client/route/line/densify.ts';
import { sampleLine } from '../client/route/line/sample-line.ts';
import { ROUTE_FINDER, type RouteFinder } from '../client/route/search/finder.ts';
import { loadRouteWasm } from '../client/route/search/load-wasm.ts';
import { fromLattice, keysUnder, planBox } from '../client/route/terrain/lattice.ts';
import type { Bench, Figure } from './lab/take.ts';

const RUNS = 5;
const KX = metresPerLon(47);
const START = [11.105, 46.905] as const;
/** 5 km to the north-east. */
const GOAL = [START[0] + 3500 / KX, START[1] + 3500 / METRES_PER_DEGREE] as const;

/** Open ground: hills and hollows on a slope that rises to the north. */
function heightAt(lon: number, lat: number): number {
  const [x, y] = [(lon - 11) * KX, (lat - 46.9) * METRES_PER_DEGREE];
  // The slope rises 1 m in 6 to the north. At 11° east and 46.9° north both waves are zero, and
  // the height is exactly 1500 m.
  return 1500 + y / 6 + 60 * Math.sin(x / 500) * Math.cos(y / 600) + 8 * Math.sin((x + y) / 90);
}

/**
 * Heights in tenths of a metre, row by row from the north-west corner: 1500 m is stored as 15000,
 * and 16 bits reach up to 6553.5 m. A side of 1081 samples makes 1080 steps of 1/21600 degree, or
 * 0.05 degrees, so neighbouring quarters share their edge samples.
 */
function quarter(key: string): Uint16Array {
  const { w, n } = bounds(key);
  return Uint16Array.from({ length: 1081 * 1081 }, (_, i) => {
    const lon = w + (i % 1081) / 21600;
    return Math.round(10 * heightAt(lon, n - Math.floor(i / 1081) / 21600));
  });
}

/**
 * Reads the north-west corner of a quarter from its key: column and row count tenths of a degree,
 * and the last digit picks the quarter, odd ones to the east, 2 and 3 to the south. Corners lie
 * half an arc second west and south of the round degrees. Column 111, row 469 and quarter 3 give w
 * = 11.14986 and n = 46.94986.
 */
function bounds(key: string): { w: number; n: number } {
  const [column, row] = [Number(key.slice(1, 5)), Number(key.slice(7, 11))];
  const q = Number(key.at(-1));
  return {
    w: column / 10 - 0.5 / 3600 + (q % 2) * 0.05,
    n: row / 10 + 359.5 / 3600 - (q >> 1) * 0.05,
  };
}

function makeJob(): RouteSearchJob {
  const box = planBox(10, [START, GOAL], 2000, KX, METRES_PER_DEGREE)!;
  // Metres from START, x to the east and z to the south. START is therefore [0, 0] and the goal
  // [3500, -3500].
  const x = (lon: number) => (lon - START[0]) * KX;
  const z = (lat: number) => (START[1] - lat) * METRES_PER_DEGREE;
  const { qs, cs } = keysUnder(box);
  return {
    box,
    x0: x(fromLattice(10, box.gx0)),
    z0: z(fromLattice(10, box.gn1)),
    dx: KX / 10_800,
    dz: METRES_PER_DEGREE / 10_800,
    qkeys: qs,
    cells: cs,
    a: [0, 0],
    b: [x(GOAL[0]), z(GOAL[1])],
    line: null,
    radii: null,
    prof: 'skin',
    risk: 1,
    maxExpand: 900_000,
  };
}

const middle = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1]!;

async function findRoute(): Promise<Figure[]> {
  const job = makeJob();
  // All tiles are made before any clock starts, so that a search only pays for looking them up.
  const tiles = new Map(job.qkeys.map((key) => [key, quarter(key)]));
  const qget = (key: string) => tiles.get(key);
  // No cell has data here: the search gets heights and nothing else.
  const cget = () => null;
  const wasm = await loadRouteWasm(await readFile('client/route/search/route-search.wasm'));
  const timesMs = new Map<RouteFinder, number[]>([
    [wasm, []],
    [ROUTE_FINDER, []],
  ]);
  let expanded = 0;
  // Six runs, of which run 0 is not recorded, leave five times for each finder. Both finders take
  // their turn within each run, so that other load on the machine falls on both.
  for (let run = 0; run <= RUNS; run++) {
    for (const [finder, times] of timesMs) {
      const startMs = performance.now();
      const answer = await routeJob(finder, job, qget, cget);
      // The first run compiles.
      if (run) times.push(performance.now() - startMs);
      // A search that gives up early would look fast, so a missing route ends the bench instead of
      // yielding a figure.
      if (!('pts' in answer) || !answer.pts) throw new Error('the route was not found');
      expanded = answer.t.expanded;
    }
  }

  // A cancel is heard between two ticks: the longest time without one is what it may take.
  let silentMs = 0;
  let heardMs = performance.now();
  // Resolves at once and only notes the time, so the gaps are those of the search itself. Ticks 4,
  // 15 and 20 ms after the start leave 11 ms as the longest.
  const yieldTick = async () => {
    silentMs = Math.max(silentMs, performance.now() - heardMs);
    heardMs = performance.now();
  };
  await routeJob(wasm, job, qget, cget, { yieldTick });

  // 200 points, 1/800 degree apart, span about 19 km from west to east; the waves in latitude,
  // some 1.1 km to either side, make the line longer.
  const lon = Array.from({ length: 200 }, (_, i) => 11 + i / 800);
  const lat = lon.map((_, i) => 46.9 + 0.01 * Math.sin(i / 9));
  const sampled = Array.from({ length: RUNS }, () => {
    const startMs = performance.now();
    // Thickening the line and sampling it are timed together. Heights come straight from the
    // formula, so no reading of tiles is included.
    const line = densify(lon, lat, 10);
    sampleLine(line, { heightAt });
    return performance.now() - startMs;
  });
  const ms = (value: number) => `${value.toFixed(1)} ms`;
  const found = `${Math.round(expanded / 1000)},000 samples expanded`;
  return [
    { name: 'A 5 km route, compiled', value: `${ms(middle(timesMs.get(wasm)!))} (${found})` },
    { name: 'The same in script', value: ms(middle(timesMs.get(ROUTE_FINDER)!)) },
    { name: 'Longest wait of a cancel', value: ms(silentMs) },
    { name: 'Sampling a line of 20 km', value: ms(middle(sampled)) },
  ];
}

export const benchRoute: Bench = (take) => take(findRoute);
