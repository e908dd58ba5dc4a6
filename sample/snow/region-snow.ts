// The day's snow of each warning region: its depth by height, and what fell on each aspect.
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { indexRegions, regionAt } from '../../client/bulletins/danger/region-index.ts';
import { advanceDay } from '../../client/core/days/vienna-clock.ts';
import { cellEdges } from '../../client/geo/frame.ts';
import { dayFile } from '../bulletins/day-file.ts';
import { FAR_REGIONS, farRegions } from '../bulletins/far-regions.ts';
import { REGIONS } from '../bulletins/regions.ts';
import { FORECAST_CELLS } from '../cells.ts';
import { exists, writeJson } from '../files.ts';
import { readShapes } from '../ground-shape.ts';
import type { Stage } from '../stage.ts';
import { placeOf, snowDepthCm } from './snow-cover.ts';
import { dayNumber, newSnowCm } from './weather.ts';

/**
 * The folder belongs to this stage alone: `finish` deletes it whole before writing, so a file put
 * here by other code would be lost.
 */
const FOLDER = 'data/region_snow';
const SIDE = 24;
const DETAIL_M = 120;
const BAND_M = 100;
/**
 * Clockwise from north, because `run` stores a position in this list as the octant. Reordering the
 * names would mislabel the aspects.
 */
const OCTANTS = ['N', 'NE', 'E', 'SE', 'S', 'SW', 'W', 'NW'];
/** Flatter ground looks nowhere. */
const LEVEL = 0.18;

interface Pixel {
  readonly region: string;
  readonly bandM: number;
  /**
   * Position in `OCTANTS`, or -1 on level ground. Such a pixel matches no name and drops out of
   * the aspects, yet still counts in its height band.
   */
  readonly octant: number;
  /** Centimetres by day, today first: all the snow, and what fell. */
  readonly days: readonly { readonly depthCm: number; readonly newCm: number }[];
}

const regions = indexRegions(REGIONS);
/**
 * The order matters: `run` fills `Pixel.days` by it, and `finish` picks from them by the same
 * index, 0 for today and 1 for yesterday.
 */
const daysOf = (today: string) => [today, advanceDay(today, -1)];
/**
 * An empty list would give NaN, so callers pass groups with at least one pixel.
 */
const mean = (values: readonly number[]) =>
  Math.round(values.reduce((sum, value) => sum + value, 0) / values.length);

export const regionSnow: Stage<string, Pixel[]> = {
  name: 'snow of the warning regions',
  // Today's aspect file stands for the whole set. Once it exists no cell is planned, and `finish`
  // receives an empty list.
  plan: (world) => (exists(world, `${FOLDER}/${world.today}.aspect.json`) ? [] : FORECAST_CELLS),
  run(cell, { today }, ground) {
    const { w, s, e, n } = cellEdges(cell);
    const shapeAt = readShapes(ground, { w, s, e, n }, DETAIL_M);
    const days = daysOf(today).map(dayNumber);
    const pixels: Pixel[] = [];
    for (let i = 0; i < SIDE * SIDE; i++) {
      // The half puts the sample in the middle of its square: the first of 24 columns lies 0.5/24
      // of the cell's width from the west edge. Rows count from the south.
      const lon = w + ((e - w) * ((i % SIDE) + 0.5)) / SIDE;
      const lat = s + ((n - s) * (Math.floor(i / SIDE) + 0.5)) / SIDE;
      const region = regionAt(regions, lon, lat)?.id;
      if (!region || ground.isWater(lon, lat)) continue;
      const shape = shapeAt(lon, lat);
      const place = placeOf(shape, lon, lat);
      // The shape's numbers point uphill, so both signs are turned to get the way the slope faces.
      // Ground rising to the west (east = -0.5, north = 0) gives a quarter turn, eighth 2, E.
      // Ground rising to the east gives -2, which the wrap below makes 6, W.
      const eighth = Math.round((Math.atan2(-shape.east, -shape.north) / Math.PI) * 4);
      pixels.push({
        region,
        bandM: BAND_M * Math.floor(place.heightM / BAND_M),
        octant: Math.hypot(shape.east, shape.north) < LEVEL ? -1 : (eighth + 8) % 8,
        days: days.map((day) => ({
          depthCm: snowDepthCm(place, day),
          newCm: newSnowCm(day, place.heightM) * place.newShare,
        })),
      });
    }
    return pixels;
  },
  finish(cells, world) {
    // Without this the folder would be emptied on a second start, with no pixels to fill it again.
    if (!cells.length) return;
    rmSync(join(world.folder, FOLDER), { recursive: true, force: true });
    const pixels = cells.flat();
    const ids = [...new Set(pixels.map(({ region }) => region))].sort();
    // They repeat the others' snow.
    const made = farRegions(world.size)
      .slice(FAR_REGIONS.length)
      .map(({ id }) => id);
    const here = (id: string) => pixels.filter(({ region }) => region === id);
    for (const [at, day] of daysOf(world.today).entries()) {
      const write = (kind: string, fields: readonly string[], of: (id: string) => unknown) => {
        const rows = ids.map(of);
        // The first ids get their own rows. Made-up regions follow and start over from the first
        // row: with 3 real ids, the fourth entry takes row 0.
        const regions = [...ids, ...made].map((id, i) => [id, rows[i % rows.length]]);
        const file = { fields, regions: Object.fromEntries(regions) };
        writeJson(world, `${FOLDER}/${day}.${kind}.json`, file);
      };
      write('height', ['band_m', 'px', 'depth_cm'], (id) => {
        // The forecast leaves out what no service rates.
        if (dayFile(day).regions?.[id] === undefined) return [];
        // Sorted as numbers, since the default order compares text and would put 1000 before 900.
        const bands = [...new Set(here(id).map(({ bandM }) => bandM))].sort((a, b) => a - b);
        return bands.map((bandM) => {
          const band = here(id).filter((pixel) => pixel.bandM === bandM);
          return [bandM, band.length, mean(band.map(({ days }) => days[at].depthCm))];
        });
      });
      write('aspect', ['aspect', 'new1_cm'], (id) => {
        // An octant without pixels is left out instead of being written as 0 cm, which would read
        // as a dry day there.
        const aspects = OCTANTS.flatMap((name, octant) => {
          const side = here(id).filter((pixel) => pixel.octant === octant);
          return side.length ? [[name, mean(side.map(({ days }) => days[at].newCm))]] : [];
        });
        return { aspects };
      });
    }
  },
};
