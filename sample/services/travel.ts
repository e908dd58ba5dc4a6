// How long it takes to the starts of tours, by road and by bus and train.
import { kmBetween } from '../../client/places/files/place-table.ts';
import { positionOf } from '../tours/tour-map.ts';
import { TRANSIT_STOPS } from '../transit/stop-map.ts';
import type { StandIn } from './stand-ins.ts';

interface Place {
  readonly lon: number;
  readonly lat: number;
}

/** Roads wind. */
const DETOUR = 1.4;
const CAR_KMH = 50;
const BUS_KMH = 35;
const BETWEEN_TRIPS_MIN = 8;
/** A bus goes so far before one has to change. */
const TRIP_KM = 30;

/** A pass whose road is closed in winter. */
const [lon, lat] = positionOf('Timmelsjoch');
const CLOSED: Place = { lon, lat };
const CLOSED_KM = 3;

/**
 * Stops without a name are not offered as places to reach.
 */
const STOPS = TRANSIT_STOPS.filter(({ name }) => name).map(({ name, at: [lon, lat] }) => ({
  name,
  lon,
  lat,
}));

const TABLE = /^\/table\/v1\/driving\/([\d.,;-]+)$/;

export const drivingTimes: StandIn = {
  name: 'driving',
  isAsked: ({ pathname }) => TABLE.test(pathname),
  async answer({ pathname }) {
    // The first place is where the journey starts, and the others are its goals. Each is written
    // with the longitude first.
    const [from, ...starts] = (TABLE.exec(pathname)?.[1] ?? '').split(';').map((place) => {
      const [lon, lat] = place.split(',').map(Number);
      return { lon, lat };
    });
    // The start stays in the list with 0 km to itself, so results keep the order of the request.
    // Places within 3 km of the closed pass get null, which the conversions below pass on. Ten km
    // as the crow flies become 14 km and 1008 seconds.
    const km = [from, ...starts].map((place) =>
      kmBetween(CLOSED, place) < CLOSED_KM ? null : DETOUR * kmBetween(from, place),
    );
    return Response.json({
      code: 'Ok',
      durations: [km.map((each) => each && (3600 * each) / CAR_KMH)],
      distances: [km.map((each) => each && 1000 * each)],
      destinations: km.map((_, i) => ({ distance: 7 * i })),
    });
  },
};

export const transitReach: StandIn = {
  name: 'transit',
  isAsked: ({ pathname }) => pathname === '/api/v1/one-to-all',
  async answer({ searchParams }) {
    // Latitude first here, unlike in the driving table.
    const [lat, lon] = (searchParams.get('one') ?? '').split(',').map(Number);
    const longestMin = Number(searchParams.get('maxTravelTime'));
    const all = STOPS.map((place) => {
      const km = DETOUR * kmBetween({ lon, lat }, place);
      // The number of trips. 50 km in a straight line are 70 km by road, hence 3 trips: 120
      // minutes of riding and 3 times 8 between trips make 144.
      const k = 1 + Math.floor(km / TRIP_KM);
      const duration = Math.round((60 * km) / BUS_KMH + BETWEEN_TRIPS_MIN * k);
      return { place, duration, k };
    });
    return Response.json({ all: all.filter(({ duration }) => duration <= longestMin) });
  },
  special: async () => new Response('busy', { status: 503 }),
};
