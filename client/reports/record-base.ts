// What every report tells, whatever was seen: who, where, and what the forecast said there. Pure.
import type { ReportFix } from '../neighbours/reports.ts';
import type { ModelSquare } from '../spot/square-marker.ts';
import type { ReportBase, ReportedPoint } from './record/field-report.ts';
import { utcSeconds } from './record/make-report.ts';
import { CM_MAX } from './record/words.ts';
import type { Ground } from './sheet/view.ts';

export interface Observation {
  readonly fix: ReportFix;
  readonly square: ModelSquare;
  readonly ground: Ground;
  readonly openedMs: number;
}

export interface Circumstances extends Pick<ReportBase, 'region' | 'device'> {
  readonly point: ReportedPoint;
  readonly observerName: string;
  /** Whether the observer has declared a unit of their own. */
  readonly isDeclared: boolean;
  readonly nowMs: number;
}

const centimetres = (metres: number) => Math.round(metres * 100) / 100;

/** Glaciers are deeper than a record may tell: the report counts without that number. */
const depthOf = (cm: number) => (cm >= 0 && cm <= CM_MAX ? cm : null);

export function recordBase(
  { square, ground, openedMs }: Observation,
  { point, observerName, isDeclared, nowMs, region, device }: Circumstances,
): ReportBase {
  const { cell, col, row, rect } = square;
  const [x0, z0, x1, z1] = rect;
  const { product, date, run, depthCm } = ground.model;
  return {
    region,
    square: { cell, col, row, w_m: centimetres(x1 - x0), h_m: centimetres(z1 - z0) },
    observer: {
      name: observerName.trim() || null,
      // They were promised that it never leaves the device.
      ref_length_cm: null,
      ref_declared: isDeclared,
    },
    device,
    session: { opened_utc: utcSeconds(openedMs), open_ms: nowMs - openedMs },
    gps: point,
    dem: ground.dem,
    model: {
      product,
      date,
      run,
      depth_cm: depthCm === null ? null : depthOf(Math.round(depthCm)),
      for_today: ground.day.shownIsToday,
    },
  };
}
