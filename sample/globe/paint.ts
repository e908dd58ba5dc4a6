// Paints the Earth as the globe reads it: its light, its shores, and what colours land and sea.
import { OV_REGIONS } from '../../client/geo/overview-geo.ts';
import type { GeoBox } from '../../client/geo/rectangles.ts';
import { smoothstep } from '../../client/geo/smoothstep.ts';
import { EARTH_PICTURE, HIGHEST_LAND_M } from '../../client/shading/earth.ts';
import { reliefGain, slopeLight } from '../../client/shading/map-look.ts';
import { bicubic, type Grid, METRES_PER_DEGREE } from '../ground/grid.ts';
import { readWorldRelief } from '../ground/world-relief.ts';
import type { Ground } from '../stage.ts';
import { bareM, dryness, iceShare } from './climate.ts';
import { shoreDistances } from './shores.ts';

/** Texels over a part of the Earth, row by row from the north. */
export interface Raster {
  readonly box: GeoBox;
  readonly perDegree: number;
}

export const sizeOf = ({ box: [w, s, e, n], perDegree }: Raster) => ({
  cols: Math.round((e - w) * perDegree),
  rows: Math.round((n - s) * perDegree),
});

/** Visits the middle of each texel. */
function forTexels(raster: Raster, visit: (at: number, lon: number, lat: number) => void): void {
  const { cols, rows } = sizeOf(raster);
  const [w, , , n] = raster.box;
  for (let row = 0, at = 0; row < rows; row++) {
    const lat = n - (row + 0.5) / raster.perDegree;
    for (let col = 0; col < cols; col++, at++) visit(at, w + (col + 0.5) / raster.perDegree, lat);
  }
}

// Finer steps would double the files, and nobody sees them.
const LIGHT_STEP = 10;
const SHORE_STEP = 6;
const LOOK_STEP = 10;

/** A share as a byte, in steps from the one that `zero` says. */
const byte = (share: number, step: number, zero = 0) =>
  Math.min(255, Math.max(0, zero + step * Math.round((255 * share - zero) / step)));
const MIDDLE = 128;

const readAt = (grid: Grid, lon: number, lat: number) =>
  bicubic(grid, (lon - grid.w) / grid.stepLon, (grid.n - lat) / grid.stepLat);

const AREAS = Object.values(OV_REGIONS).map(({ area }) => area);

/** Degrees outside the nearest overview of a range, negative inside. */
function awayFromRanges(lon: number, lat: number): number {
  let nearest = Infinity;
  for (const [w, s, e, n] of AREAS) {
    const x = Math.max(w - lon, lon - e);
    const y = Math.max(s - lat, lat - n);
    nearest = Math.min(nearest, x > 0 && y > 0 ? Math.hypot(x, y) : Math.max(x, y));
  }
  return nearest;
}

/** The survey's slopes are means over 20 km. */
const SURVEY_GAIN = 9;
/** The overview's relief hides what lies further inside, up to where its edge fades. */
const HIDDEN_DEG = -2;

/** Without `ground` as the survey has it. */
export function paintLight(raster: Raster, ground?: Ground): Uint8Array {
  const { cols, rows } = sizeOf(raster);
  const { box, perDegree } = raster;
  const margin = 1 / perDegree;
  const around: Raster = {
    box: [box[0] - margin, box[1] - margin, box[2] + margin, box[3] + margin],
    perDegree,
  };
  const { land } = readWorldRelief(around.box);
  const isHidden = (lon: number, lat: number, deg: number) =>
    ground !== undefined && awayFromRanges(lon, lat) < deg;
  const wide = cols + 2;
  const heights = new Float32Array(wide * (rows + 2));
  forTexels(around, (at, lon, lat) => {
    if (!ground) heights[at] = readAt(land, lon, lat);
    else if (!isHidden(lon, lat, HIDDEN_DEG - 2 * margin)) heights[at] = ground.heightM(lon, lat);
  });
  const gain = ground ? reliefGain(Infinity) : SURVEY_GAIN;
  const spacingM = (2 * METRES_PER_DEGREE) / perDegree;
  const bytes = new Uint8Array(cols * rows);
  forTexels(raster, (to, lon, lat) => {
    const at = (Math.floor(to / cols) + 1) * wide + (to % cols) + 1;
    const acrossM = spacingM * Math.max(0.2, Math.cos((lat * Math.PI) / 180));
    const east = (gain * (heights[at + 1] - heights[at - 1])) / acrossM;
    const south = (gain * (heights[at + wide] - heights[at - wide])) / spacingM;
    const light = isHidden(lon, lat, HIDDEN_DEG) ? 1 : slopeLight(east, south);
    bytes[to] = byte(light / EARTH_PICTURE.light, LIGHT_STEP, MIDDLE);
  });
  return bytes;
}

export const paintShores = ({ box, perDegree }: Raster): Uint8Array =>
  Uint8Array.from(shoreDistances(box, perDegree, EARTH_PICTURE.reach), (distance) =>
    byte(0.5 + distance / (2 * EARTH_PICTURE.reach), SHORE_STEP, MIDDLE),
  );

/** Metres of water from which the sea looks deeper, and from which it looks no deeper. */
const DEEPER = [300, 6200] as const;
/** Degrees over which the Earth takes on looks that the overviews of the ranges do not have. */
const APART_DEG = 9;

/** Three bytes a texel: depth of the sea, height of the land, and how dry it is. */
export function paintLook(raster: Raster): Uint8Array {
  const { cols, rows } = sizeOf(raster);
  const { land, sea } = readWorldRelief(raster.box);
  const { lowM, iceM } = EARTH_PICTURE;
  const bytes = new Uint8Array(3 * cols * rows);
  forTexels(raster, (at, lon, lat) => {
    const own = smoothstep(awayFromRanges(lon, lat), 0, APART_DEG);
    const heightM = readAt(land, lon, lat);
    const looksM = Math.min(HIGHEST_LAND_M, heightM + own * bareM(lat));
    const shownM = looksM + own * iceShare(lon, lat, heightM) * (iceM - looksM);
    bytes[3 * at] = byte(own * smoothstep(readAt(sea, lon, lat), ...DEEPER), LOOK_STEP);
    bytes[3 * at + 1] = byte((shownM - lowM) / (iceM - lowM), LOOK_STEP);
    bytes[3 * at + 2] = byte(own * dryness(lon, lat), LOOK_STEP);
  });
  return bytes;
}
