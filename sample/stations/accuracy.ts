// How right the forecast was, summed up over the masts. Errors are centimetres, model less observation.
import type { StationFile, StationRecord } from '../../client/map/ports/stations.ts';

/** Newest first. */
type GradedDay = StationFile & { readonly date: string };

/** Metres above the sea, from the lowest. */
const BANDS = [0, 1500, 2000, 2500, 3000] as const;
/** Depth from which a mast reads snow. */
const SNOW_CM = 1;

/**
 * Halves round upward, also below zero: 0.25 becomes 0.3, but -0.25 becomes -0.2.
 */
const tenth = (value: number) => Math.round(10 * value) / 10;

/**
 * Null for no values, so that missing data cannot pass for an error of 0.
 */
function meanOf(values: readonly number[]): number | null {
  return values.length ? tenth(values.reduce((a, b) => a + b, 0) / values.length) : null;
}

/**
 * Null and absent errors drop out, while a true 0 stays and counts.
 */
const errors = (records: readonly StationRecord[], key: 'err_converted_cm' | 'err_raw_cm') =>
  records.flatMap((record) => record[key] ?? []);

/**
 * The bias keeps the signs, so opposite misses cancel: 10 and -10 give a mean absolute error of 10
 * and a bias of 0.
 */
const score = (values: readonly number[]) => ({
  mae_cm: meanOf(values.map(Math.abs)),
  bias_cm: meanOf(values),
  n: values.length,
});

/**
 * Sums up any set of records. Masts without a known conversion have a raw error alone, so they
 * count in `raw_all` and `n_stations` only. `mae_raw_cm` stays with the graded records, which
 * makes it comparable with the converted error beside it. `n` counts records, the station numbers
 * count distinct masts.
 */
function block(records: readonly StationRecord[]) {
  const graded = records.filter(({ err_converted_cm: error }) => error != null);
  const { n, ...converted } = score(errors(graded, 'err_converted_cm'));
  const live = records.filter(({ err_raw_cm: error }) => error != null);
  const masts = (some: readonly StationRecord[]) => new Set(some.map(({ id }) => id)).size;
  return {
    n,
    ...converted,
    mae_raw_cm: score(errors(graded, 'err_raw_cm')).mae_cm,
    detail: {
      raw_all: score(errors(live, 'err_raw_cm')),
      n_stations_with_conversion: masts(graded),
      n_stations: masts(live),
    },
  };
}

/**
 * Needs at least one day, newest first: the first entry becomes today's block, and the last one
 * gives the start of the season.
 */
export function accuracyOf(days: readonly GradedDay[], nowMs: number) {
  const [last] = days;
  const all = days.flatMap(({ stations }) => stations);
  const { n: n_stations, ...today } = block(last.stations);
  const { n: n_station_days, ...season } = block(all);
  // A silent mast's null turns into 0 here and falls below the limit.
  const { n: n_snowy, ...snow } = block(
    last.stations.filter(({ obs_cm: depth }) => Number(depth) >= SNOW_CM),
  );
  return {
    as_of: new Date(nowMs).toISOString(),
    today: {
      date: last.date,
      n_stations,
      ...today,
      snow: { min_obs_cm: SNOW_CM, n_stations: n_snowy, ...snow },
    },
    season: { from: days[days.length - 1].date, n_station_days, ...season },
    by_band: BANDS.map((low, i) => {
      const high = BANDS[i + 1] ?? Infinity;
      // A mast at exactly 2000 m belongs to the upper band. One without a height becomes NaN,
      // fails both comparisons and lands in no band.
      const band = all.filter(({ z = Number.NaN }) => z >= low && z < high);
      const name = low === 0 ? `< ${high}` : high === Infinity ? `≥ ${low}` : `${low}–${high}`;
      return { band: name, ...score(errors(band, 'err_converted_cm')) };
    }),
    definition: 'Error = (model − point conversion) − observed depth at the mast',
    model: { id: 'sample' },
  };
}
