// What the masts measured on each day of the last two months beside what was forecast for them, and how
// right the forecast was over all.
import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { advanceDay } from '../../client/core/days/vienna-clock.ts';
import { cellOf, cellSW } from '../../client/geo/frame.ts';
import type { StationFile, StationRecord } from '../../client/map/ports/stations.ts';
import { exists, writeJson } from '../files.ts';
import { fractal } from '../ground/noise.ts';
import { readPlace, snowDepthCm } from '../snow/snow-cover.ts';
import { dayNumber } from '../snow/weather.ts';
import type { Ground, Stage, World } from '../stage.ts';
import { accuracyOf } from './accuracy.ts';
import { MASTS, type Mast, madeMasts } from './masts.ts';

const FOLDER = 'data/stations';
const DAYS = 60;
/** Days before today that were not graded, and one whose file is listed and gone. */
const UNGRADED = [4, 8];
/**
 * This day stays in `stationPaths`, but `plan` and `finish` both pass over it, so its file is
 * neither written nor read.
 */
const LOST = 5;

const SECONDS = 3600;
const BLOCK = 4;

const pathOf = (date: string) => `${FOLDER}/${date}.json`;

/**
 * Starts with yesterday and goes back, which gives `accuracyOf` its newest-first order. Of 60 days
 * 58 remain, and 57 of them have a file.
 */
const graded = (today: string) =>
  Array.from({ length: DAYS }, (_, i) => i + 1)
    .filter((ago) => !UNGRADED.includes(ago))
    .map((ago) => ({ date: advanceDay(today, -ago), isLost: ago === LOST }));

/** By day, relative to the data root: a day's file is written the morning after it. */
export const stationPaths = (today: string): Record<string, string> =>
  Object.fromEntries(graded(today).map(({ date }) => [date, `stations/${date}.json`]));

/** The pixels of the forecast that the mast is compared with: one, or a block of the coarse one. */
function pixelsOf({ lon, lat, isCoarse }: Mast): [lon: number, lat: number][] {
  // Whole arcseconds, so that the block arithmetic below runs on integers: 11.108° is 39988.8 and
  // becomes 39989.
  const [x, y] = [lon, lat].map((deg) => Math.round(deg * SECONDS));
  if (!isCoarse) return [[x / SECONDS, y / SECONDS]];
  const [west, south] = cellSW(cellOf(lon, lat)).map((deg) => Math.round(deg * SECONDS));
  // Blocks are counted from the cell's south-west corner, not from the mast: 10 arcseconds in, the
  // block starts at 8.
  const corner = (at: number, from: number) => from + BLOCK * Math.floor((at - from) / BLOCK);
  return Array.from({ length: BLOCK * BLOCK }, (_, i) => [
    (corner(x, west) + (i % BLOCK)) / SECONDS,
    (corner(y, south) + Math.floor(i / BLOCK)) / SECONDS,
  ]);
}

const mean = (values: readonly number[]) => values.reduce((a, b) => a + b, 0) / values.length;

/** Answers for any day what the day's file says of the mast. */
function reader(mast: Mast, at: number, ground: Ground): (day: number) => StationRecord {
  const { id, name, network, lon, lat, conversion, conversionCm } = mast;
  // Pixels on water give null and are left out of the mean. At least one must remain, or the model
  // depth would be NaN.
  const places = pixelsOf(mast).flatMap((pixel) => readPlace(ground, ...pixel) ?? []);
  const same = {
    id,
    ...(name && { name }),
    network,
    ...(!mast.hasNoHeight && { z: Math.round(ground.heightM(lon, lat)) }),
    lat,
    lon,
    product: mast.isCoarse ? 'coarse_120m' : 'dezorozer_30m',
    conversion,
    point_conversion_cm: conversionCm,
  };
  return (day) => {
    const model = Math.round(mean(places.map((place) => snowDepthCm(place, day))));
    // The noise depends on the day and on the mast's place in the list, so moving a mast within
    // the list changes its readings.
    const error = mast.biasCm + 1.4 * mast.swingCm * fractal(day / 9, 31 * at, 3, 57);
    // The reading is worked back from the forecast. With a model depth of 200, a conversion of 41
    // and an error of 9, the mast reads 150; the raw error is then 50 and the converted one 9.
    // Where the reading stops at 0, the errors no longer match the intended one: a model depth of
    // 20 gives a raw error of 20 and a converted one of -21.
    const observed = Math.max(0, Math.round(model - (conversionCm ?? 0) - error));
    const raw = model - observed;
    return {
      ...same,
      obs_cm: mast.isSilent ? null : observed,
      student_cm: model,
      err_converted_cm: mast.isSilent || conversionCm === null ? null : raw - conversionCm,
      err_raw_cm: mast.isSilent ? null : raw,
    };
  };
}

export const stationFiles: Stage<string[], null> = {
  name: 'snow stations',
  // All missing days form a single task, so the masts' places are read once and serve for each
  // date.
  plan(world) {
    const missing = graded(world.today)
      .filter(({ date, isLost }) => !isLost && !exists(world, pathOf(date)))
      .map(({ date }) => date);
    return missing.length ? [missing] : [];
  },
  run(dates, world, ground) {
    // The sample's own masts come first, so their index, and with it their noise, does not depend
    // on the world's size.
    const masts = [
      ...MASTS,
      ...madeMasts(world.size).filter(({ lon, lat }) => !ground.isWater(lon, lat)),
    ];
    const readers = masts.map((mast, i) => ({ mast, read: reader(mast, i, ground) }));
    for (const date of dates) {
      const day = dayNumber(date);
      // On days whose number divides by 11 the file names no run. Otherwise the run is the date
      // with 00 behind it, such as 2027011900.
      const file: StationFile = {
        ...(day % 11 !== 0 && { run: `${date.replaceAll('-', '')}00`, lead_h: 0 }),
        stations: readers
          .filter(({ mast }) => !(mast.isForgetful && day % 9 === 2))
          .map(({ read }) => read(day)),
      };
      writeJson(world, pathOf(date), file);
    }
    return null;
  },
  finish(_, world) {
    const days = graded(world.today).filter(({ isLost }) => !isLost);
    dropOthers(
      world,
      days.map(({ date }) => date),
    );
    // Read back from disk, because `run` wrote just the missing days and the accuracy needs the
    // earlier ones too.
    const files = days.map(({ date }) => ({
      date,
      ...(JSON.parse(readFileSync(join(world.folder, pathOf(date)), 'utf8')) as StationFile),
    }));
    writeJson(world, 'data/accuracy.json', accuracyOf(files, world.nowMs));
  },
};

/**
 * Removes days that have left the window. Anything in the folder whose name does not begin with a
 * kept date goes as well.
 */
function dropOthers({ folder }: World, dates: readonly string[]): void {
  const files = join(folder, FOLDER);
  if (!existsSync(files)) return;
  for (const file of readdirSync(files)) {
    if (!dates.includes(file.slice(0, 10))) rmSync(join(files, file));
  }
}
