// Driving times from where the reader is to the starts of tours.
import { readServices } from '../../core/services.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { askRouter } from './ask-router.ts';

/** Starts a request. */
export const CAR_BATCH = 90;

export interface CarTime {
  readonly min: number;
  readonly km: number;
  /** Metres from the start to where the road ends. */
  readonly offRoadM: number;
}

interface DrivingTable {
  readonly code?: string;
  /** Seconds and metres; the first place is the reader's own. */
  readonly durations?: readonly (readonly (number | null)[])[];
  readonly distances?: readonly (readonly (number | null)[])[];
  readonly destinations?: readonly ({ readonly distance?: number } | null)[];
}

/** Null for a start that no road leads to. */
function parseCar(body: DrivingTable | null, n: number): (CarTime | null)[] {
  const { code, durations, distances, destinations } = body ?? {};
  return Array.from({ length: n }, (_, i) => {
    const seconds = code === 'Ok' ? durations?.[0]?.[i + 1] : null;
    if (seconds === null || seconds === undefined) return null;
    return {
      min: seconds / 60,
      km: (distances?.[0]?.[i + 1] ?? 0) / 1000,
      offRoadM: Math.round(destinations?.[i + 1]?.distance ?? 0),
    };
  });
}

const placeText = ([lon, lat]: LonLat) => `${lon.toFixed(5)},${lat.toFixed(5)}`;

/** One request after the other: the service is shared. Rejects when one fails. */
export async function carTimes(
  from: LonLat,
  starts: readonly LonLat[],
  { fetch = globalThis.fetch, base = readServices().driving } = {},
): Promise<(CarTime | null)[]> {
  if (!base) return starts.map(() => null);
  const times: (CarTime | null)[] = [];
  for (let i = 0; i < starts.length; i += CAR_BATCH) {
    const batch = starts.slice(i, i + CAR_BATCH);
    const places = [from, ...batch].map(placeText).join(';');
    const url = `${base}/table/v1/driving/${places}?sources=0&annotations=duration,distance`;
    const table = (await askRouter('OSRM', url, fetch)) as DrivingTable;
    times.push(...parseCar(table, batch.length));
  }
  return times;
}
