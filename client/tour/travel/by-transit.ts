// Journeys by bus and train from where the reader is: one answer tells every stop within reach, and each tour's
// start takes the best of those around it.
import { readServices } from '../../core/services.ts';
import { METRES_PER_DEGREE } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { distM } from '../../route/line/distance.ts';
import { askRouter } from './ask-router.ts';

/** Longest journey, in minutes. */
export const TRANSIT_MAX_MIN = 240;
/** Farthest stop from a start, as the crow flies. */
export const STOP_KM = 6;
const WALK_KMH = 4;
/** Of the straight way to the way on foot. */
const WALK_DETOUR = 1.3;

/** In degrees; half as wide again in longitude, so that a cell covers as much ground. */
const CELL_DEG = (1000 * STOP_KM) / METRES_PER_DEGREE;
const AROUND = [-1, 0, 1] as const;
const LEAVE_AT = '06:30:00';

interface Stop {
  readonly lon: number;
  readonly lat: number;
  /** From the reader's place. */
  readonly min: number;
  readonly name: string;
  readonly trips: number;
}

export interface StopGrid {
  /** The soonest reached first. */
  readonly grid: ReadonlyMap<string, readonly Stop[]>;
  readonly n: number;
}

export interface TransitWay {
  /** With the walk from the stop. */
  readonly min: number;
  readonly ride: number;
  readonly walkKm: number;
  readonly stop: string;
  readonly changes: number;
}

interface ReachAnswer {
  readonly all?: readonly {
    readonly place?: { readonly lat?: number; readonly lon?: number; readonly name?: string };
    readonly duration?: number;
    /** Trips of the journey. */
    readonly k?: number;
  }[];
}

const cellOf = (lon: number, lat: number): [number, number] => [
  Math.floor(lon / (1.5 * CELL_DEG)),
  Math.floor(lat / CELL_DEG),
];

export function indexStops(body: ReachAnswer | null): StopGrid {
  const grid = new Map<string, Stop[]>();
  let n = 0;
  for (const { place, duration, k } of body?.all ?? []) {
    const [lon, lat, min] = [place?.lon, place?.lat, duration].map((value) => value ?? Number.NaN);
    if (![lon, lat, min].every(Number.isFinite)) continue;
    const cell = cellOf(lon!, lat!).join();
    const stops = grid.get(cell) ?? [];
    grid.set(cell, stops);
    stops.push({ lon: lon!, lat: lat!, min: min!, name: place?.name ?? '', trips: k ?? 0 });
    n++;
  }
  for (const stops of grid.values()) stops.sort((a, b) => a.min - b.min);
  return { grid, n };
}

/** Rejects when the request fails. */
export async function transitReach(
  [lon, lat]: LonLat,
  when: Date,
  { fetch = globalThis.fetch, maxMin = TRANSIT_MAX_MIN, base = readServices().transit } = {},
): Promise<StopGrid> {
  if (!base) return indexStops(null);
  const query = [
    `one=${lat.toFixed(5)},${lon.toFixed(5)}`,
    `time=${encodeURIComponent(when.toISOString())}`,
    `maxTravelTime=${maxMin}`,
    'arriveBy=false',
  ];
  const url = `${base}/api/v1/one-to-all?${query.join('&')}`;
  return indexStops((await askRouter('Transitous', url, fetch)) as ReachAnswer);
}

/** Null without a stop close enough. */
export function transitTo(reach: StopGrid | null, lon: number, lat: number): TransitWay | null {
  if (!reach) return null;
  const [column, row] = cellOf(lon, lat);
  let best: TransitWay | null = null;
  for (const i of AROUND) {
    for (const j of AROUND) {
      for (const stop of reach.grid.get(`${column + i},${row + j}`) ?? []) {
        const ride = stop.min;
        // Nor will those after it be sooner, even without a walk.
        if (best && ride >= best.min) break;
        const km = distM(lon, lat, stop.lon, stop.lat) / 1000;
        if (km > STOP_KM) continue;
        const walkKm = km * WALK_DETOUR;
        const min = ride + (60 * walkKm) / WALK_KMH;
        if (best && min >= best.min) continue;
        best = { min, ride, walkKm, stop: stop.name, changes: Math.max(0, stop.trips - 1) };
      }
    }
  }
  return best;
}

/** Early on the day's morning by the device's clock, or now when that is past. */
export function departure(date: string, now = new Date()): Date {
  const morning = new Date(`${date}T${LEAVE_AT}`);
  return morning > now ? morning : now;
}
