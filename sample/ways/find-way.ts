// The way that people take, lay or groom over the ground: as short as the slopes allow.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { Heap } from '../../client/route/search/core/heap.ts';
import { blur, EAST_M, forAround, type Grid, METRES_PER_DEGREE, makeGrid } from '../ground/grid.ts';
import { fractal } from '../ground/noise.ts';
import type { Ground } from '../stage.ts';
import { resample } from './smooth.ts';

/** What a metre costs beside its length, by the rise on the way and by the slope under it (both metres a metre). */
export interface Manner {
  /** Negative downhill. */
  readonly grade: (rise: number) => number;
  readonly slope: (steepness: number) => number;
  /** Metres of detour that spare a turn of 22.5 degrees; sharp turns cost more than wide ones. */
  readonly turnM: number;
}

export interface Terrain {
  readonly heights: Grid;
  readonly stepM: number;
  /** The steepest rise at each sample, metres a metre. */
  readonly steepness: Float32Array;
  /** Further costs a metre, such as those of ground that is taken already. */
  readonly extra: Float32Array;
}

/** The sixteen headings in their order around the circle, as columns east and rows south. */
const EAST = [1, 2, 1, 1, 0, -1, -1, -2, -1, -2, -1, -1, 0, 1, 1, 2];
const SOUTH = [0, 1, 1, 2, 1, 2, 1, 1, 0, -1, -1, -2, -1, -2, -1, -1];
const HEADINGS = EAST.length;
/** Nothing turns on the spot by more than this many headings. */
const SHARPEST = 4;

/** Boulders, brooks and thickets: even on gentle ground no way is quite straight. */
const OBSTACLES = 0.8;
const OBSTACLE_M = 420;

/** Whoever comes to a place so many turns dearer than the cheapest gains nothing by the heading. */
const DETOUR = 5;

/** Above 1 the search heads for the goal sooner than the very best way would ask: far less to look at. */
const HASTE = 1.3;

const MOST_RISE = 1.5;
const GRADES = 300;

export function readTerrain(
  ground: Ground,
  bounds: readonly [w: number, s: number, e: number, n: number],
  stepM: number,
): Terrain {
  const heights = makeGrid(bounds, stepM);
  const { values, cols, rows, w, n, stepLon, stepLat } = heights;
  for (let row = 0, at = 0; row < rows; row++) {
    for (let col = 0; col < cols; col++, at++) {
      values[at] = ground.heightM(w + col * stepLon, n - row * stepLat);
    }
  }
  blur(heights, 1, 1);
  const steepness = new Float32Array(values.length);
  for (let row = 1; row < rows - 1; row++) {
    for (let col = 1, at = row * cols + 1; col < cols - 1; col++, at++) {
      const east = values[at + 1] - values[at - 1];
      const south = values[at + cols] - values[at - cols];
      steepness[at] = Math.hypot(east, south) / (2 * stepM);
    }
  }
  const extra = steepness.map((_, at) => {
    const east = (w + (at % cols) * stepLon) * EAST_M;
    const north = (n - Math.floor(at / cols) * stepLat) * METRES_PER_DEGREE;
    return OBSTACLES * Math.max(0, 0.3 + fractal(east / OBSTACLE_M, north / OBSTACLE_M, 2, 91));
  });
  return { heights, stepM, steepness, extra };
}

/** The area around some places, with room for detours. */
export function boundsAround(
  places: readonly LonLat[],
  marginM: number,
): [w: number, s: number, e: number, n: number] {
  const lons = places.map(([lon]) => lon);
  const lats = places.map(([, lat]) => lat);
  const dLat = marginM / METRES_PER_DEGREE;
  const dLon = dLat / Math.cos((lats[0] * Math.PI) / 180);
  return [
    Math.min(...lons) - dLon,
    Math.min(...lats) - dLat,
    Math.max(...lons) + dLon,
    Math.max(...lats) + dLat,
  ];
}

/** Makes the next way keep clear of this one, except near its ends. */
export function avoid(
  { heights, stepM, extra }: Terrain,
  line: readonly LonLat[],
  apartM: number,
  endsM: number,
): void {
  const { w, n, stepLon, stepLat } = heights;
  const points = resample(line, apartM / 2);
  const atEnds = Math.round((2 * endsM) / apartM);
  const reach = apartM / stepM;
  for (const [lon, lat] of points.slice(atEnds, -atEnds)) {
    forAround(heights, (lon - w) / stepLon, (n - lat) / stepLat, reach, (at, _col, _row, away) => {
      extra[at] = Math.max(extra[at], 2 * (1 - away));
    });
  }
}

// Shared by all searches, and only ever growing: there are hundreds in a row.
let notes = {
  costs: new Float32Array(),
  cameBy: new Uint8Array(),
  isWaiting: new Uint8Array(),
  cheapest: new Float32Array(),
};

function blankNotes(samples: number): typeof notes {
  if (notes.cheapest.length < samples) {
    notes = {
      costs: new Float32Array(samples * HEADINGS),
      cameBy: new Uint8Array(samples * HEADINGS),
      isWaiting: new Uint8Array(samples * HEADINGS),
      cheapest: new Float32Array(samples),
    };
  }
  notes.costs.fill(Infinity, 0, samples * HEADINGS);
  notes.isWaiting.fill(0, 0, samples * HEADINGS);
  notes.cheapest.fill(Infinity, 0, samples);
  return notes;
}

/** Samples of the way, from one place to the other. */
export function findWay(terrain: Terrain, from: LonLat, to: LonLat, manner: Manner): LonLat[] {
  const { heights, stepM, steepness, extra } = terrain;
  const { values, cols, rows, w, n, stepLon, stepLat } = heights;
  const sampleAt = ([lon, lat]: LonLat) => {
    const col = Math.min(cols - 3, Math.max(2, Math.round((lon - w) / stepLon)));
    const row = Math.min(rows - 3, Math.max(2, Math.round((n - lat) / stepLat)));
    return row * cols + col;
  };
  const start = sampleAt(from);
  const goal = sampleAt(to);
  const goalCol = goal % cols;
  const goalRow = Math.floor(goal / cols);

  const gradeCost = Float32Array.from({ length: 2 * GRADES + 1 }, (_, i) =>
    manner.grade(((i - GRADES) / GRADES) * MOST_RISE),
  );
  const slopeCost = steepness.map((steep, at) => 1 + manner.slope(steep) + extra[at]);
  const lengths = EAST.map((east, i) => stepM * Math.hypot(east, SOUTH[i]));
  const steps = EAST.map((east, i) => east + cols * SOUTH[i]);

  // A state is a sample and the heading by which it was reached.
  const { costs, cameBy, isWaiting, cheapest } = blankNotes(values.length);
  const turnedM = DETOUR * manner.turnM;
  const queue = new Heap();
  function reach(state: number, cost: number, key: number): void {
    costs[state] = cost;
    isWaiting[state] = 1;
    queue.push(key, state);
  }
  for (let heading = 0; heading < HEADINGS; heading++) reach(start * HEADINGS + heading, 0, 0);
  while (queue.size) {
    const state = queue.pop();
    const at = Math.floor(state / HEADINGS);
    const heading = state % HEADINGS;
    if (at === goal) return trace(state);
    if (!isWaiting[state]) continue; // a better way here was found and had its turn
    isWaiting[state] = 0;
    const cost = costs[state];
    for (let turn = -SHARPEST; turn <= SHARPEST; turn++) {
      const next = (heading + turn + HEADINGS) % HEADINGS;
      const there = at + steps[next];
      const col = there % cols;
      if (there < 2 * cols || there >= (rows - 2) * cols || col < 2 || col > cols - 3) continue;
      const rise = (values[there] - values[at]) / lengths[next];
      const grade = Math.round((rise / MOST_RISE) * GRADES) + GRADES;
      const perM = slopeCost[there] + gradeCost[Math.min(2 * GRADES, Math.max(0, grade))];
      const total = cost + lengths[next] * perM + manner.turnM * turn * turn;
      const nextState = there * HEADINGS + next;
      if (total >= costs[nextState] || total > cheapest[there] + turnedM) continue;
      if (total < cheapest[there]) cheapest[there] = total;
      cameBy[nextState] = heading;
      reach(nextState, total, total + leftM(there));
    }
  }
  return [from, to];

  function leftM(at: number): number {
    return HASTE * stepM * Math.hypot((at % cols) - goalCol, Math.floor(at / cols) - goalRow);
  }
  function trace(last: number): LonLat[] {
    const way: LonLat[] = [to];
    for (let state = last; ; ) {
      const at = Math.floor(state / HEADINGS);
      if (at === start) break;
      if (at !== goal) way.push([w + (at % cols) * stepLon, n - Math.floor(at / cols) * stepLat]);
      const heading = state % HEADINGS;
      state = (at - steps[heading]) * HEADINGS + cameBy[state];
    }
    way.push(from);
    return way.reverse();
  }
}
