// A whole report for tests, and what it is made of.
import type { ReportFix } from '../neighbours/reports.ts';
import type { ModelReading } from './host.ts';
import { pointToReport } from './point.ts';
import type { FieldReport, Payload, TerrainReading } from './record/field-report.ts';
import { makeReport } from './record/make-report.ts';
import { type Circumstances, recordBase } from './record-base.ts';

/**
 * A fixed clock, so that results do not depend on when the tests run. Months count from zero here:
 * 0 is January.
 */
const NOW_MS = Date.UTC(2027, 0, 20, 9, 30, 15, 700);

export const FIX: ReportFix = {
  lon: 11.123456,
  lat: 47.234567,
  acc: 11,
  alt: 2340,
  altAcc: 6,
  heading: null,
  speed: 0,
  fixAt: NOW_MS - 2000,
  source: 'gps',
};

/**
 * Fits the fix above: 5 m higher than its altitude, with the slope between its own least and
 * greatest values.
 */
const DEM: TerrainReading = {
  elev_m: 2345,
  slope_deg: 32,
  aspect_deg: 45,
  slope_min_deg: 28,
  slope_max_deg: 37,
  step_m: 10,
  res_m: 5,
};

const MODEL: ModelReading = {
  depthCm: 187.6,
  changeCm: 12,
  res: '30 m',
  product: 'dezorozer_30m',
  date: '2027-01-20',
  run: '2027011912',
};

export const SNOW: Payload = {
  kind: 'snow',
  snow: {
    reached_ground: true,
    you_cm: 120,
    lo_cm: 100,
    hi_cm: 150,
    pow_cm: null,
    method: null,
    edited: true,
  },
};

/**
 * Called bare it gives a complete snow report. The payload is replaced whole, `model` field by
 * field, and the remaining options override the circumstances: { model: { depthCm: null } }
 * empties the depth and keeps the rest of MODEL.
 */
export function fakeReport(
  payload: Payload = SNOW,
  {
    id,
    model,
    ...more
  }: Partial<Circumstances> & { id?: string; model?: Partial<ModelReading> } = {},
): FieldReport {
  // Has to name the same day as NOW_MS and the date in MODEL; move one and the others must follow.
  const day = {
    today: '2027-01-20',
    shown: '2027-01-20',
    shownIsToday: true,
    todayPublished: true,
  };
  // The form was opened 15 seconds before sending, and the fix is 2 seconds old. `more` comes last
  // so that it wins over the defaults.
  const base = recordBase(
    {
      fix: FIX,
      square: { cell: 'E0111_N0472', col: 84, row: 235, rect: [1000, 2000, 1021.1234, 2030.9876] },
      ground: { model: { ...MODEL, ...model }, dem: DEM, day },
      openedMs: NOW_MS - 15_000,
    },
    {
      point: pointToReport(FIX, true, [0, 0]),
      observerName: ' Ida ',
      isDeclared: false,
      nowMs: NOW_MS,
      region: 'alps',
      device: null,
      ...more,
    },
  );
  return makeReport({ test: false, base, payload, nowMs: NOW_MS, id });
}
