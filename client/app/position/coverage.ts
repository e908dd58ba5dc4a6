// Whether a position lies on the forecast, of whichever range, or how far outside.
import { number } from '../../core/language/i18n.ts';
import {
  type ForecastCell,
  type NearestForecastCell,
  nearestForecastCell,
} from '../../geo/forecast-footprint.ts';
import { cellEdges, cellSW } from '../../geo/frame.ts';
import { regionOfLon } from '../../geo/regions.ts';
import type { AppState } from '../../map/app-state.ts';

/** Metres outside the outermost cells that count as on them: what a phone may err, and far less than a cell. */
const FIX_TOL_M = 1000;

const HALF_CELL_DEG = 0.05;

/** Undefined before the terrain index has come. */
export type Coverage = (lon: number, lat: number) => NearestForecastCell | undefined;

export function createCoverage(S: Pick<AppState, 'terrainIndex'>): Coverage {
  let FOOTPRINT: readonly ForecastCell[] | null = null;
  return (lon, lat) => {
    if (!S.terrainIndex) return undefined;
    FOOTPRINT ??= Object.keys(S.terrainIndex.coarse).map((cell) => ({
      cell,
      region: regionOfLon(cellSW(cell)[0] + HALF_CELL_DEG),
      ...cellEdges(cell),
    }));
    return nearestForecastCell(FOOTPRINT, lon, lat);
  };
}

export const isOnForecast = ({ outsideM }: NearestForecastCell): boolean => outsideM <= FIX_TOL_M;

export function kmToCell(m: number): string {
  const km = m / 1000;
  return `${number(km, { maximumFractionDigits: km >= 10 ? 0 : 1 })} km`;
}
