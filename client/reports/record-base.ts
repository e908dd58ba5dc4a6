// What every report tells, whatever was seen: who, where, and what the forecast said there. Pure.
import type { ReportFix } from '../map/ports/reports.ts';
import type { ModelSquare } from '../spot/square-marker.ts';
import type { ReportBase, ReportedPoint } from './record/field-report.ts';
import { utcSeconds } from './record/make-report.ts';
import { CM_MAX, REF_CM } from './record/words.ts';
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
  /** Centimetres of the observer's own unit, and whether it was declared. */
  readonly refCm: number;
  readonly isDeclared: boolean;
  readonly nowMs: number;
}

const centimetres = (metres: number) => Math.round(metres * 100) / 100;

/** Glaciers are deeper than a record may tell, and units longer: the report counts without that number. */
const within = (value: number, least: number, most: number) =>
  value >= least && value <= most ? value : null;

export function recordBase(
  { square, ground, openedMs }: Observation,
  { point, observerName, refCm, isDeclared, nowMs, region, device }: Circumstances,
): ReportBase {
  const { cell, col, row, rect } = square;
  const [x0, z0, x1, z1] = rect;
  const { product, date, run, depthCm } = ground.model;
  return {
    region,
    square: { cell, col, row, w_m: centimetres(x1 - x0), h_m: centimetres(z1 - z0) },
    observer: {
      name: observerName.trim() || null,
      ref_length_cm: within(refCm, REF_CM.least, REF_CM.most),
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
      depth_cm: depthCm === null ? null : within(Math.round(depthCm), 0, CM_MAX),
      for_today: ground.day.shownIsToday,
    },
  };
}
