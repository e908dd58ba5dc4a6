// Two live timetables, which know the sample's own stops: buses leave every few minutes. Some are late,
// and some do not come at all.
import { viennaDay, viennaMinutes } from '../../client/core/days/vienna-clock.ts';
import { metresPerLon } from '../../client/geo/frame.ts';
import { METRES_PER_DEGREE } from '../ground/grid.ts';
import { type SampleStop, TRANSIT_STOPS } from '../transit/stop-map.ts';
import type { StandIn } from './stand-ins.ts';

const MINUTE_MS = 60_000;
const REACH_M = 150;
const ROWS = 8;
/**
 * Counted in steps of 20 minutes from the full hour, this puts departures at 7, 27 and 47 minutes
 * past.
 */
const PAST_HOUR_MS = 7 * MINUTE_MS;

interface Fate {
  /** Minutes; null for vehicles that nobody follows. */
  readonly late: number | null;
  readonly isCancelled?: boolean;
}

/**
 * Dealt out in turn by the number of the departure, so of four in a row one is late, one punctual,
 * one not followed and one cancelled.
 */
const FATES: readonly Fate[] = [
  { late: 3 },
  { late: 0 },
  { late: null },
  { late: 0, isCancelled: true },
];

/**
 * Measures on a flat plane, which is close enough within 150 m. Stops without a name are left out,
 * but the index is that of the whole list, so stopOf finds the same stop again from the id.
 */
function stopsNear(lon: number, lat: number): { id: string; stop: SampleStop }[] {
  return TRANSIT_STOPS.flatMap((stop, i) => {
    const east = (stop.at[0] - lon) * metresPerLon(lat);
    const north = (stop.at[1] - lat) * METRES_PER_DEGREE;
    return stop.name && Math.hypot(east, north) <= REACH_M
      ? [{ id: String(8_590_000 + i), stop }]
      : [];
  });
}

/**
 * Undoes the numbering of stopsNear. A missing or foreign id points outside the list and gives
 * undefined, which callers must expect.
 */
const stopOf = (id: string | null) => TRANSIT_STOPS[Number(id) - 8_590_000];

interface Departure extends Fate {
  readonly line: string;
  readonly to: string;
  readonly atMs: number;
}

/** A valley's line leaves every 20 minutes, from one end and the other. */
function departuresOf(stop: SampleStop, fromMs: number): Departure[] {
  const lines = stop.lines.split(', ').filter(Boolean);
  const everyMs = 20 * MINUTE_MS;
  // The number of the next departure, counted from the epoch. At 12:10 it is the one at 12:27,
  // since 12:07 has gone; at 12:05 it is still 12:07.
  const first = Math.ceil((fromMs - PAST_HOUR_MS) / everyMs);
  // Other stops that share a line with this one serve as destinations.
  const others = TRANSIT_STOPS.filter(
    ({ name, lines: theirs }) =>
      name !== stop.name && theirs.split(', ').some((line) => lines.includes(line)),
  );
  // Line, destination and fate hang on first + i, not on i alone, so a bus keeps all three when
  // the board is asked again later. A stop without lines has no departures.
  return Array.from({ length: lines.length ? ROWS : 0 }, (_, i) => ({
    line: lines[(first + i) % lines.length],
    to: others[(first + i) % Math.max(1, others.length)]?.name ?? 'Bahnhof',
    atMs: (first + i) * everyMs + PAST_HOUR_MS,
    ...FATES[(first + i) % FATES.length],
  }));
}

/** As the railways write it: the wall clock with an offset that has no colon. */
function wallTime(ms: number): string {
  const minutes = viennaMinutes(ms);
  const two = (value: number) => String(Math.floor(value)).padStart(2, '0');
  // Reads Vienna's wall clock as if it were UTC and takes the true instant away: 60 minutes in
  // winter, 120 in summer. For 11:27 UTC in January the clock shows 12:27, and the text ends in
  // T12:27:00+0100.
  const offset = (Date.parse(`${viennaDay(ms)}T00:00:00Z`) + minutes * MINUTE_MS - ms) / MINUTE_MS;
  const time = `${two(minutes / 60)}:${two(minutes % 60)}:00`;
  return `${viennaDay(ms)}T${time}+${two(Math.round(offset) / 60)}00`;
}

export const swissTimetable = (nowMs: () => number): StandIn => ({
  name: 'swiss-timetable',
  isAsked: ({ pathname }) => pathname === '/v1/locations' || pathname === '/v1/stationboard',
  async answer({ pathname, searchParams }) {
    if (pathname === '/v1/locations') {
      // In this service y is the longitude and x the latitude, in the question as in the answer.
      const near = stopsNear(Number(searchParams.get('y')), Number(searchParams.get('x')));
      const stations = near.map(({ id, stop }) => ({
        id,
        name: stop.name,
        coordinate: { type: 'WGS84', x: stop.at[1], y: stop.at[0] },
      }));
      return Response.json({ stations });
    }
    const stop = stopOf(searchParams.get('id'));
    // A cancelled bus has a delay of 0 there, as a punctual one has.
    const stationboard = (stop ? departuresOf(stop, nowMs()) : []).map(
      ({ line, to, atMs, late }) => ({
        category: 'B',
        number: line,
        to,
        stop: { departure: wallTime(atMs), delay: late, platform: null },
      }),
    );
    // A request without a limit reads as 0 and gets an empty board.
    return Response.json({
      stationboard: stationboard.slice(0, Number(searchParams.get('limit'))),
    });
  },
  // A well-formed answer with nothing in it, for both paths at once.
  special: async () => Response.json({ stations: [], stationboard: [] }),
});

export const southTyrolTimetable = (nowMs: () => number): StandIn => ({
  name: 'south-tyrol-timetable',
  isAsked: ({ pathname }) => /^\/apb\/XML_(COORD|DM)_REQUEST$/.test(pathname),
  async answer({ pathname, searchParams }) {
    if (pathname.includes('COORD')) {
      // The question has the longitude first, the answer below the latitude. Parts after the
      // second colon are ignored.
      const [lon, lat] = (searchParams.get('coord') ?? '').split(':').map(Number);
      const locations = stopsNear(lon, lat).map(({ id, stop }) => ({
        id,
        name: stop.name,
        coord: [stop.at[1], stop.at[0]],
      }));
      return Response.json({ locations });
    }
    const stop = stopOf(searchParams.get('name_dm'));
    // A vehicle that nobody follows gets no estimate and no status at all, which differs from a
    // punctual one, whose estimate equals the plan. An unknown stop gives an empty list.
    const stopEvents = (stop ? departuresOf(stop, nowMs()) : []).map(
      ({ line, to, atMs, late, isCancelled }, i) => ({
        departureTimePlanned: new Date(atMs).toISOString(),
        ...(late !== null && {
          departureTimeEstimated: new Date(atMs + late * MINUTE_MS).toISOString(),
          isRealtimeControlled: true,
          realtimeStatus: [isCancelled ? 'TRIP_CANCELLED' : 'MONITORED'],
        }),
        ...(isCancelled && { isCancelled }),
        transportation: { number: line, destination: { name: to } },
        location: { properties: stop.kind === 'R' ? { platformName: String(1 + (i % 3)) } : {} },
      }),
    );
    return Response.json({ stopEvents });
  },
  special: async () => Response.json({ locations: [], stopEvents: [] }),
});
