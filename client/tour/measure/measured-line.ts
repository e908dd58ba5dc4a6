// A straight line over the ground, with its numbers.
import type { CellStore } from '../../ground/cells/cell-store.ts';
import type { DrapedPoly } from '../../ground/draped-line.ts';
import { lineStep, spacingsUnder } from '../../ground/readouts/line-of-sight.ts';
import { densify } from '../../route/line/densify.ts';
import { type LineSummaryRecord, lineSummary } from '../../route/line/profile-stats.ts';
import { type LineSource, type SampledLine, sampleLine } from '../../route/line/sample-line.ts';
import { slopeBandHex, slopeRuns } from '../../shading/slope.ts';

/** Shortest stretch whose pitch counts as the line's steepest. */
export const WIN_M = 20;
const MOST_SAMPLES = 800;

/** Metres in the range's frame, and degrees. */
export interface MeasurePoint {
  readonly x: number;
  readonly z: number;
  readonly lon: number;
  readonly lat: number;
}

/** Metres and degrees; NaN where the ground is not known. */
export interface MeasureResult {
  readonly line: SampledLine;
  readonly sum: LineSummaryRecord;
  /** Heights of both ends. */
  readonly ha: number;
  readonly hb: number;
  /** From end to end. */
  readonly mean: number;
  /** Whole metres between the samples, or between the heights under them where these lie farther apart. */
  readonly step: number;
}

export function measureLine(
  a: MeasurePoint,
  b: MeasurePoint,
  ts: Pick<CellStore, 'finestResAt'>,
  source: LineSource,
): MeasureResult {
  const ends = [a, b].map(({ x, z }) => [x, z] as const);
  const spacingsM = spacingsUnder(ts, ends);
  const dense = densify([a.lon, b.lon], [a.lat, b.lat], lineStep(spacingsM), MOST_SAMPLES);
  const line = sampleLine(dense, source);
  const { h, L } = line;
  const [ha, hb] = [h[0]!, h.at(-1)!];
  return {
    line,
    sum: lineSummary([line], { winM: WIN_M }),
    ha,
    hb,
    mean: L > 0 ? (Math.atan(Math.abs(hb - ha) / L) * 180) / Math.PI : Number.NaN,
    step: Math.round(Math.max(L / Math.max(1, h.length - 1), ...spacingsM)),
  };
}

/** In the colours of the slope layer, white where nothing is steep. */
export const slopePieces = ({ lon, lat, slope }: SampledLine): DrapedPoly[] =>
  slopeRuns(slope).map(({ i0, i1, band }) => ({
    lon: lon.subarray(i0, i1 + 1),
    lat: lat.subarray(i0, i1 + 1),
    color: slopeBandHex(band),
  }));
