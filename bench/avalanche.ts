// What the avalanche layer costs: its worker for a tile of heights, and the page's own thread for a day's
// bulletins. And what the search along a tour costs.
import { cliffFacts, spotFallLine } from '../client/avalanche/route/fall-line.ts';
import { gridFeatures, type RouteGrid } from '../client/avalanche/route/features.ts';
import { routeHazards } from '../client/avalanche/route/hazards.ts';
import { regionsAround } from '../client/avalanche/route/regions-around.ts';
import { spotTerrain } from '../client/avalanche/terrain/spot-terrain.ts';
import { createAvyJobs } from '../client/avalanche/worker/jobs.ts';
import type { Answers } from '../client/avalanche/worker/protocol.ts';
import { indexRegions } from '../client/bulletins/danger/region-index.ts';
import type { AvalancheDayFile } from '../client/bulletins/day-file.ts';
import { bulletinTable } from '../client/bulletins/inputs/bulletin-table.ts';
import { evaluateAll } from '../client/bulletins/matching/evaluate-all.ts';
import { readDayFile } from '../client/bulletins/read-files.ts';
import { siteOf } from '../client/bulletins/site/site-of.ts';
import { statementsForRegion } from '../client/bulletins/statements/region-statements.ts';
import { SEG } from '../client/geo/mercator.ts';
import { sampleNodeHeight } from '../client/merc/heights/row-polynomial.ts';
import { dayFile } from '../sample/bulletins/day-file.ts';
import { fractal } from '../sample/ground/noise.ts';
import type { Bench } from './lab/take.ts';

/**
 * Times the avalanche code on invented ground and bulletins, in two benches that hand their
 * figures to `take`. The first sends tiles of heights through the worker's job runner, called here
 * directly, then times the terrain around one spot and the reading and matching of a day's
 * bulletins. The second builds a valley grid and two regions that meet along its floor, and times
 * the hazards along a route there. Inputs are made before the clock starts, and where runs are
 * repeated to warm up, the first half is dropped.
 */
const RUNS = 15;
/** Metres between the heights of the levels that have a model lattice of their own, and of a coarser one. */
const SPACINGS = [1.6, 3.3, 6.5, 13];
const REGIONS = 400;
const DAY = '2027-01-20';
const SITE = siteOf({ z: 2400, msa: 36, mask: 0b11, treeline: null, period: 'morning' });

/**
 * Sorts the given array in place, so callers pass one they no longer need. Of 15 values it takes
 * index 7; of an even number, the upper of the middle two.
 */
const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1];

/** Decimetres, as the page hands them over. */
const mountains = (spacingM: number) =>
  Uint16Array.from({ length: (SEG + 1) ** 2 }, (_, i) => {
    // Row by row, with SEG + 1 heights to a row, since a tile of SEG cells has a height at both
    // ends.
    const [x, z] = [(i % (SEG + 1)) * spacingM, Math.floor(i / (SEG + 1)) * spacingM];
    // A noise of 0 gives 15000, that is 1500 m. The array drops the fraction of a decimetre and
    // has room up to 65535, or 6553.5 m.
    return 10 * (1500 + 1500 * fractal(x / 2000, z / 2000, 6, 4));
  });

/**
 * The time is the `ms` that each answer reports, not one taken around the call. All 30 jobs share
 * the same heights, and the answers of the first 15 only warm the code up.
 */
async function tileMs(spacingM: number): Promise<number> {
  const answers: Answers['terrain'][] = [];
  const run = createAvyJobs({ post: (answer) => answers.push(answer as Answers['terrain']) });
  const u16 = mountains(spacingM);
  for (let id = 1; id <= 2 * RUNS; id++) {
    await run({ id, op: 'terrain', u16, N: SEG, dx: spacingM, dz: spacingM, mode: 'native' });
  }
  return median(answers.slice(RUNS).map(({ ms }) => ms));
}

/** Once the tile has been read. A pointer asks for it whenever it rests. */
function spotMs(spacingM: number): number {
  // Back to metres. The division runs on plain numbers before they are stored as floats, so 15004
  // becomes about 1500.4 and keeps its decimetres.
  const heights = Float32Array.from(mountains(spacingM), (dm) => dm / 10);
  // Metres from the middle of the tile to a share of its width: 0 m is 0.5, and half the width,
  // SEG * spacingM / 2, is 1.
  const share = (metres: number) => 0.5 + metres / (SEG * spacingM);
  const heightAt = (east: number, south: number) =>
    sampleNodeHeight(heights, SEG, [0, 0, 1, 1], share(east), share(south));
  const runs = Array.from({ length: 2 * RUNS }, () => {
    const startMs = performance.now();
    spotTerrain(heightAt, spacingM, spacingM, SEG / 2, SEG / 2, 1);
    cliffFacts(spotFallLine(heightAt, 0, 0, spacingM, spacingM));
    return performance.now() - startMs;
  });
  return median(runs.slice(RUNS));
}

/** Each region with a bulletin of its own, as if no two shared one. */
function manyRegions(): string {
  // Each region gets a copy of one of the sample's bulletins in turn, under its own id. With 3 in
  // the sample, XX-4 would copy number 1 and `regions` would point it to index 4.
  const { bulletins = [], ...day } = dayFile(DAY);
  const ids = Array.from({ length: REGIONS }, (_, i) => `XX-${i}`);
  return JSON.stringify({
    ...day,
    bulletins: ids.map((id, i) => ({ ...bulletins[i % bulletins.length], id })),
    regions: Object.fromEntries(ids.map((id, i) => [id, i])),
  } satisfies AvalancheDayFile);
}

/**
 * Parsing the text is part of the time, and it gives each call new objects, so no call can reuse
 * what was worked out for those of an earlier one.
 */
function bulletinsMs(text: string): number {
  const startMs = performance.now();
  const day = readDayFile(JSON.parse(text));
  const ids = Object.keys(day?.regions ?? {});
  bulletinTable(day, [null, ...ids], { period: 'morning' });
  for (const id of ids) evaluateAll(statementsForRegion(day, null, null, id), SITE);
  return performance.now() - startMs;
}

export const benchAvalanche: Bench = async (take) => {
  for (const spacingM of SPACINGS) {
    const name = `Avalanche terrain of a tile with heights ${spacingM} m apart`;
    await take(async () => [
      { name, value: `${(await tileMs(spacingM)).toFixed(1)} ms` },
      {
        name: 'The same around one spot, and the cliff below it',
        value: `${spotMs(spacingM).toFixed(1)} ms`,
      },
    ]);
  }
  const text = manyRegions();
  // Taken once and outside `take`, since only the first call in this process meets code that has
  // not run yet. Each run of `take` then shows this same figure beside its own median.
  const first = bulletinsMs(text);
  const name = `Reading and matching the bulletins of ${REGIONS} regions`;
  await take(() => {
    const later = median(Array.from({ length: RUNS }, () => bulletinsMs(text)));
    return [{ name, value: `${later.toFixed(1)} ms, the first time ${first.toFixed(1)} ms` }];
  });
};

/** Metres from the north-west; a route runs along the floor, from west to east. */
const FLOOR_M = 800;
const LENGTH_M = 9000;

/** Steep on both sides. Behind moraines, each of the slopes above is tried in vain. */
function valley(moraineM: number): RouteGrid {
  // Cells of unequal sides: 9000 / 7 rounds to 1286 columns, and 1600 / 10 gives 160 rows, so
  // about 206,000 heights.
  const [dx, dz] = [7, 10];
  const [w, h] = [LENGTH_M / dx, (2 * FLOOR_M) / dz].map(Math.round);
  const H = Float32Array.from({ length: w * h }, (_, k) => {
    const [x, z] = [(k % w) * dx, Math.floor(k / w) * dz];
    const asideM = Math.abs(z - FLOOR_M);
    // Rows lie 10 m apart, so the bounds let through just those 70 and 80 m from the floor: two
    // rows on each side.
    const moraine = asideM > 60 && asideM < 90 ? moraineM : 0;
    // Flat up to 100 m from the floor, then a rise of 0.84, about 40 degrees: 84 m up at 200 m
    // aside. The noise adds a little roughness.
    return 1500 + 0.84 * Math.max(0, asideM - 100) + moraine + 2 * fractal(x / 60, z / 60, 3, 4);
  });
  return { w, h, dx, dz, x0: 0, z0: 0, H, res: '10 m' };
}

/** Regions of a thousand corners, whose border follows the floor. */
function border() {
  const region = (id: string, side: number) => {
    // The sine moves the border by up to 0.001 degrees, some 110 m, to either side of latitude 47.
    // It changes sign about every three corners, so a route along 47 keeps passing from one region
    // to the other.
    const along = Array.from({ length: 1000 }, (_, i) => [10 + i / 1000, 47 + 1e-3 * Math.sin(i)]);
    // The first corner is [10, 47], as sin(0) is 0, so the last one closes the ring. Both regions
    // share the corners of `along` and differ in the side they extend to.
    const ring = [...along, [11, 47 + side], [10, 47 + side], [10, 47]];
    return { id, geometry: { type: 'Polygon' as const, coordinates: [ring] } };
  };
  return indexRegions({ features: [region('AT-S1', 1), region('AT-S2', -1)] });
}

export const benchRouteDanger: Bench = async (take) => {
  const issue = { daily: dayFile(DAY), regions: border(), period: 'morning' } as const;
  // From 500 to 8490 m, which stays clear of both ends of the 9000 m grid.
  const xs = Float64Array.from({ length: 800 }, (_, i) => 500 + 10 * i);
  const zs = new Float64Array(xs.length).fill(FLOOR_M);
  // About 76 km to a degree of longitude at this latitude. The route runs from 10.307 to 10.412,
  // within the 10 to 11 degrees of the regions.
  const lon = Array.from(xs, (x) => 10.3 + x / 76_000);
  for (const [where, moraineM] of [
    ['an open valley', 0],
    ['a valley behind moraines', 24],
  ] as const) {
    // Built outside `take`, so that the noise for its heights is not in the figures.
    const grid = valley(moraineM);
    await take(() => {
      const startMs = performance.now();
      const regions = regionsAround(issue, lon, [47]);
      const readMs = performance.now();
      const rect = [0, 0, LENGTH_M, 2 * FLOOR_M] as const;
      // Finding the features of the grid counts too, as it is called between the two readings of
      // the clock.
      routeHazards(grid, gridFeatures(grid), { xs, zs, regions: { ...regions, rect } });
      const ms = performance.now() - readMs;
      const value = `${ms.toFixed(0)} ms, and ${(readMs - startMs).toFixed(1)} ms for its regions`;
      return [{ name: `Avalanche danger along 8 km of ${where}`, value }];
    });
  }
};
