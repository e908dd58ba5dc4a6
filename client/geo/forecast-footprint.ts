// Whether a position lies where there is a forecast, and how far off it is if not.
import { outsideBoxM } from './globe-bend.ts';
import type { RegionId } from './regions.ts';

export interface ForecastCell {
  readonly cell: string;
  readonly region: RegionId;
  /** Edges in degrees. */
  readonly w: number;
  readonly s: number;
  readonly e: number;
  readonly n: number;
}

export interface NearestForecastCell {
  readonly cell: string;
  readonly region: RegionId;
  /** Metres to its edge, 0 inside. */
  readonly outsideM: number;
  readonly covered: boolean;
}

/** Of cells equally far the first counts. Undefined without cells, or for a position that is no number. */
export function nearestForecastCell(
  footprint: readonly ForecastCell[] | null | undefined,
  lon: number,
  lat: number,
): NearestForecastCell | undefined {
  let nearest: ForecastCell | undefined;
  let outsideM = Infinity;
  for (const at of footprint ?? []) {
    const m = outsideBoxM(lon, lat, [at.w, at.s, at.e, at.n]);
    if (!(m < outsideM)) continue;
    nearest = at;
    outsideM = m;
    if (m === 0) break;
  }
  if (!nearest) return undefined;
  return { cell: nearest.cell, region: nearest.region, outsideM, covered: outsideM === 0 };
}
