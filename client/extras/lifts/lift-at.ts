// Which lift a stop of public transport belongs to. Pure.
import { kmBetween } from '../../places/files/place-table.ts';
import type { LineFeature } from '../lines/line-feature.ts';

/** Where the names agree, the stop may be mapped at the street or the car park. */
const NAMED_KM = 0.5;
const STATION_KM = 0.15;

type Lift = Pick<LineFeature, 'type' | 'name' | 'lon' | 'lat'>;

export interface LiftStop {
  /** Its name, such as "Talstation Giggijochbahn". */
  readonly n: string;
  readonly lon: number;
  readonly lat: number;
}

/** To the nearer one of its stations. */
function stationKm({ lon, lat }: Lift, place: Pick<LiftStop, 'lon' | 'lat'>): number {
  const ends = [0, -1].map((at) => ({ lon: lon.at(at)!, lat: lat.at(at)! }));
  return Math.min(...ends.map((end) => kmBetween(place, end)));
}

export const hasStationAt = (line: Lift, place: Pick<LiftStop, 'lon' | 'lat'>): boolean =>
  line.type === 'lift' && stationKm(line, place) <= STATION_KM;

/** The lift that the stop is named after, else the nearest one with a station there. */
export function liftAt<Line extends Lift>(stop: LiftStop, lines: readonly Line[]): Line | null {
  let best: { readonly line: Line; readonly km: number; readonly isNamed: boolean } | null = null;
  for (const line of lines) {
    if (line.type !== 'lift') continue;
    const km = stationKm(line, stop);
    const isNamed = line.name !== '' && stop.n.includes(line.name);
    if (km > (isNamed ? NAMED_KM : STATION_KM)) continue;
    const isBetter = !best || (isNamed === best.isNamed ? km < best.km : isNamed);
    if (isBetter) best = { line, km, isNamed };
  }
  return best?.line ?? null;
}
