// Makes the ground beyond the detailed ranges, which is seen from far out only: a coarse survey says how high
// the land is, known valleys lie in their place, and rivers make up the rest.
import type { Area } from './areas.ts';
import { FAR_SUMMITS, FAR_VALLEYS } from './far-lines.ts';
import {
  bicubic,
  bilinear,
  blur,
  forAround,
  type Grid,
  METRES_PER_DEGREE,
  makeGrid,
} from './grid.ts';
import type { NamedPoint } from './lines.ts';
import { noise } from './noise.ts';
import { readRangesRelief } from './ranges-relief.ts';
import { type Land, wearDown } from './rivers.ts';
import { wind } from './skeleton.ts';
import { createWaterMask } from './water-mask.ts';

/** Rivers find their ways on coarse ground first: how much coarser, and for how many rounds. */
const LEVELS = [
  [4, 40],
  [2, 12],
  [1, 4],
] as const;
/**
 * On a coarse grid rivers run straight along its rows and columns: a finer one takes them over bent to the
 * sides, by so much of a coarse step and over so many.
 */
const BEND = 1.1;
const BEND_STEPS = 3;
/** Where heights differ less than this over 30 km lies plain land, and from the second on mountains. */
const HILLS_M = 260;
const MOUNTAINS_M = 700;
/** Valleys up to this height have a broad floor. */
const BROAD_BELOW_M = 1100;

interface Survey {
  readonly heights: Grid;
  /** How much they differ around a place. */
  readonly ranges: Grid;
}

const read = (grid: Grid, lon: number, lat: number, between: typeof bilinear) =>
  between(grid, (lon - grid.w) / grid.stepLon, (grid.n - lat) / grid.stepLat);

function readSurvey(): Survey {
  const heights = readRangesRelief();
  const ranges = { ...heights, values: new Float32Array(heights.values.length) };
  for (let row = 0, at = 0; row < heights.rows; row++) {
    for (let col = 0; col < heights.cols; col++, at++) {
      let [lowest, highest] = [Infinity, 0];
      forAround(heights, col, row, 2.9, (near) => {
        lowest = Math.min(lowest, heights.values[near]);
        highest = Math.max(highest, heights.values[near]);
      });
      ranges.values[at] = highest - lowest;
    }
  }
  blur(ranges, 1, 1);
  return { heights, ranges };
}

type LevelAt = (lon: number, lat: number) => number | undefined;

/** `before` is the same land on a coarser grid. */
function layOutLand(
  { heights, ranges }: Survey,
  waterM: LevelAt,
  { bounds, stepM }: Pick<Area, 'bounds' | 'stepM'>,
  before?: Land,
): Land {
  const grid = makeGrid(bounds, stepM);
  const { values, cols, rows, w, n, stepLon, stepLat } = grid;
  const isFixed = new Uint8Array(values.length);
  const riseM = new Float32Array(values.length);
  const risesBefore = before && { ...before.grid, values: before.riseM };
  for (let row = 0, at = 0; row < rows; row++) {
    const lat = n - row * stepLat;
    for (let col = 0; col < cols; col++, at++) {
      const lon = w + col * stepLon;
      const levelM = waterM(lon, lat);
      const isEdge = row === 0 || col === 0 || row === rows - 1 || col === cols - 1;
      if (levelM !== undefined || isEdge || read(ranges, lon, lat, bilinear) < HILLS_M) {
        isFixed[at] = 1;
        values[at] = levelM ?? Math.max(2, read(heights, lon, lat, bicubic));
      } else if (before && risesBefore) {
        const { stepLon: wide, stepLat: high } = before.grid;
        const [x, y] = [lon / wide / BEND_STEPS, lat / high / BEND_STEPS];
        const bentLon = lon + BEND * wide * noise(x, y, 15);
        const bentLat = lat + BEND * high * noise(x, y, 16);
        values[at] =
          read(before.grid, bentLon, bentLat, bilinear) + 10 * noise(col / 3, row / 3, 5);
        riseM[at] = read(risesBefore, lon, lat, bilinear);
      } else {
        riseM[at] = Math.max(1, read(heights, lon, lat, bicubic));
        values[at] = riseM[at] + 60 * noise(col / 2.3, row / 2.3, 5);
      }
    }
  }
  const land = { grid, isFixed, riseM };
  for (const point of wind(FAR_VALLEYS, 0.15, 0, 400)) {
    if (read(ranges, point.lon, point.lat, bilinear) > MOUNTAINS_M) layFloor(land, point);
  }
  return land;
}

function layFloor({ grid, isFixed }: Land, { lon, lat, heightM }: NamedPoint): void {
  const { values, w, n, stepLon, stepLat } = grid;
  const isBroad = heightM < BROAD_BELOW_M && stepLat * METRES_PER_DEGREE < 1100;
  const [x, y] = [Math.round((lon - w) / stepLon), Math.round((n - lat) / stepLat)];
  forAround(grid, x, y, isBroad ? 1.1 : 0.1, (at) => {
    if (isFixed[at] && values[at] <= heightM) return;
    isFixed[at] = 1;
    values[at] = heightM;
  });
}

/** The survey's heights on a grid, as its mean over some kilometres has them. */
function meanHeights({ heights }: Survey, grid: Grid): Float32Array {
  const { values, cols, w, n, stepLon, stepLat } = grid;
  const means = values.map((_, at) =>
    read(heights, w + (at % cols) * stepLon, n - Math.floor(at / cols) * stepLat, bilinear),
  );
  blur({ ...grid, values: means }, Math.round(4500 / stepLat / METRES_PER_DEGREE), 2);
  return means;
}

/** Lets the ground rise faster where it is still lower than the survey has it, and slower elsewhere. */
function steer({ grid, isFixed, riseM }: Land, meansM: Float32Array): void {
  const stepM = grid.stepLat * METRES_PER_DEGREE;
  const soft = { ...grid, values: grid.values.slice() };
  blur(soft, Math.round(6000 / stepM), 2);
  for (let at = 0; at < riseM.length; at++) {
    if (isFixed[at]) continue;
    const wanted = 1 + (0.9 * (meansM[at] - soft.values[at])) / (250 + soft.values[at]);
    riseM[at] = Math.max(5, riseM[at] * Math.min(1.4, Math.max(0.7, wanted)));
  }
  blur({ ...grid, values: riseM }, Math.round(4000 / stepM), 1);
}

/** Stretches the mountains above their valleys until their mean height is that of the survey. */
function stretch({ grid, isFixed }: Land, outletM: Float32Array, meansM: Float32Array): void {
  const { values } = grid;
  const radius = Math.round(7000 / grid.stepLat / METRES_PER_DEGREE);
  const have = values.map((heightM, at) => heightM - outletM[at]);
  const want = meansM.map((heightM, at) => heightM - outletM[at]);
  blur({ ...grid, values: have }, radius, 2);
  blur({ ...grid, values: want }, radius, 2);
  for (let at = 0; at < values.length; at++) {
    if (isFixed[at]) continue;
    const factor = Math.min(1.8, Math.max(0.5, (want[at] + 60) / (have[at] + 60)));
    values[at] = outletM[at] + factor * (values[at] - outletM[at]);
  }
}

const ROUNDS_BETWEEN = 4;

export function bakeFar({ bounds, stepM }: Area): Float32Array {
  const survey = readSurvey();
  const waterM = createWaterMask(bounds);
  let land: Land | undefined;
  let outletM = new Float32Array();
  for (const [coarser, rounds] of LEVELS) {
    const isFirst = !land;
    land = layOutLand(survey, waterM, { bounds, stepM: coarser * stepM }, land);
    const meansM = isFirst && meanHeights(survey, land.grid);
    for (let round = 0; round < rounds; round += ROUNDS_BETWEEN) {
      outletM = wearDown(land, ROUNDS_BETWEEN) as typeof outletM;
      if (meansM) steer(land, meansM);
    }
  }
  if (!land) throw new Error('no level');
  stretch(land, outletM, meanHeights(survey, land.grid));
  raiseSummits(land.grid);
  return land.grid.values;
}

const SUMMIT_REACH_M = 5000;

/** Puts well-known summits where they are. */
function raiseSummits(grid: Grid): void {
  const { values, w, n, stepLon, stepLat } = grid;
  const reach = SUMMIT_REACH_M / stepLat / METRES_PER_DEGREE;
  for (const { lon, lat, heightM } of FAR_SUMMITS) {
    const [x, y] = [(lon - w) / stepLon, (n - lat) / stepLat];
    let topM = 0;
    forAround(grid, x, y, reach / 3, (at) => {
      topM = Math.max(topM, values[at]);
    });
    forAround(grid, x, y, reach, (at, _col, _row, away) => {
      // Its ridges rise with it, and the valleys beside them stay.
      values[at] += (heightM - topM) * (1 - away * away) ** 2 * (values[at] / topM) ** 3;
    });
  }
}
