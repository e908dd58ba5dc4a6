// The clouds of the sample's own weather, hour by hour over a dozen points.
import { advanceDay, viennaInstant } from '../../client/core/days/vienna-clock.ts';
import { cellSW } from '../../client/geo/frame.ts';
import { tileKey } from '../../client/geo/overlay-tiles.ts';
import { writeJson } from '../files.ts';
import { madeCells } from '../made-up/cells.ts';
import { weatherAt } from '../services/weather.ts';
import type { Stage } from '../stage.ts';
import { dayNumber } from './weather.ts';

const PATH = 'data/sky.json';
const DAYS = 4;
const HOURS = 24 * DAYS;
/** Where clouds are made up of snow and not of drizzle. */
const CLOUD_M = 2200;
const STORM_KMH = 75;
const [FOG, RAIN, SNOW, STORM] = [1, 2, 3, 4];

const PLACES = [
  [46.6, 10.6],
  [46.6, 11.1],
  [46.6, 11.6],
  [46.95, 10.6],
  [46.95, 11.1],
  [46.95, 11.6],
  [47.3, 10.6],
  [47.3, 11.1],
  [47.3, 11.6],
  [42.65, 0.4],
  [42.65, 1],
  // Its rows end too early.
  [46.8, 10.9],
] as const;

type Sky = readonly [cover: number, low: number, high: number, wx: number];

/** Cover in ninths. Fog fills the northern valleys on clear mornings. */
function skyAt(hour: number, point: number, lat: number): Sky {
  const { cloud_cover, precipitation, snowfall, wind_gusts_10m } = weatherAt(hour, CLOUD_M, point);
  const cover = Math.round((9 * cloud_cover) / 100);
  if (precipitation > 0.1) {
    const isStorm = wind_gusts_10m > STORM_KMH;
    return [9, 9, 4, isStorm ? STORM : snowfall > 0 ? SNOW : RAIN];
  }
  const time = hour % 24;
  if (lat === 47.3 && time >= 5 && time < 9) return [2, 2, 0, FOG];
  // What clouds a dry day has are mostly high in the morning.
  const low = Math.round(cover * (time < 12 ? 0.3 : 0.8));
  return [cover, low, cover, 0];
}

export const skyFile: Stage = {
  name: 'sky',
  plan: () => [],
  run: () => {},
  finish(_, world) {
    const from = advanceDay(world.today, -1);
    const squares = new Set(madeCells(world.size).map((cell) => tileKey(...cellSW(cell))));
    const made = [...squares].map((square) => cellSW(square).toReversed());
    const pts = [...PLACES, ...made].map(([lat, lon], point) => {
      const isBroken = point === PLACES.length - 1;
      const hours = Array.from({ length: HOURS - (isBroken ? 5 : 0) }, (_, i) =>
        skyAt(24 * dayNumber(from) + i, point, lat),
      );
      const [cc, lm, hi, wx] = [0, 1, 2, 3].map((part) => hours.map((sky) => sky[part]).join(''));
      return { lat, lon, cc, lm, hi, wx };
    });
    const t0 = new Date(viennaInstant(from, 0)).toISOString();
    writeJson(world, PATH, { schema: 'velmora.sky.v1', t0, hours: HOURS, pts });
  },
};
