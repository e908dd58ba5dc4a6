/*
 * Checks the pure half of the stops with hand-made records and answers: reading tiles, choosing
 * planners and timetables, building request paths, matching a mapped stop to a station, and
 * reading boards. Nothing is fetched and no state is shared, so the tests do not depend on their
 * order. The helpers place and stopAt supply the fields that a test does not care about.
 */
import { expect, test } from 'vitest';
import { plannerCountry, plannerLinks } from './planners.ts';
import { decodeStops, type StopRecord } from './stop-record.ts';
import {
  departureProviders,
  locationsUrl,
  matchStop,
  parseDepartures,
  stationboardUrl,
} from './timetables.ts';

const place = (at: number, lon: number, lat: number) => ({ lon, lat, x: 0, z: 0, _k: String(at) });

const stopAt = (lat: number, lon: number, about: Partial<StopRecord> = {}): StopRecord => ({
  lon,
  lat,
  x: 0,
  z: 0,
  _k: '',
  k: 'B',
  t: 3,
  n: '',
  r: '',
  o: '',
  sc: 0,
  ...about,
});

test('a tile’s rows become stops, and what cannot be read is passed over', () => {
  const tile = {
    names: ['Sölden Postplatz'],
    routes: ['4165, 4166,'],
    ops: ['VVT'],
    stops: [
      [1100600, 4696500, 'B', 2.7, 0, 0, 0],
      [1100600, 4696500, 'X', 2, 0, 0, 0],
      [1100600, 4696500, 'R'],
      [1100700, 4696600, 'C', null, -1, 7],
      [1100700, 4696600, 'H', 9, -1, -1, -1, 4321],
    ],
  };
  const told = decodeStops(tile, place).map(({ _k, t, n, r, o, sc }) => [_k, t, n, r, o, sc]);
  // In the first row the tier 2.7 is cut to 2 and scores 300, and two lines add 5 each; the empty
  // piece after the last comma does not count. A tier of null becomes 1 and one of 9 becomes 4. A
  // score in the row itself, 4321, goes before a computed one. Rows keep their index when others
  // drop out.
  expect(told).toEqual([
    ['0', 2, 'Sölden Postplatz', '4165, 4166,', 'VVT', 310],
    ['3', 1, '', '', '', 10_000],
    ['4', 4, '', '', '', 4321],
  ]);
  expect(decodeStops({ error: 'busy' }, place)).toEqual([]);
});

// At 46.5 N, 11.3 E the position gives no country, so the operator alone decides there: VOR counts
// as a word, not as the start of VORARLBERG. The blank operators at 47.4 N lie on either side of
// the limit at 9.62 E.
test.each<[o: string, lat: number, lon: number, country: string, timetables: string[]]>([
  ['ÖBB Postbus', 47.26, 11.4, 'at', []],
  ['PostAuto', 46.5, 11.3, 'ch', ['swiss']],
  ['VORARLBERG BUS', 46.5, 11.3, '', ['south-tyrol']],
  ['VOR Regionalbus', 46.5, 11.3, 'at', []],
  ['', 47.4, 9.7, 'at', []],
  ['', 47.4, 9.6, 'ch', ['swiss']],
  ['südtirolmobil', 46.8, 11.9, 'at', ['south-tyrol']],
  ['', 46.4, 10.45, 'ch', ['swiss', 'south-tyrol']],
  ['', 46.1, 11, '', []],
])(
  'a stop of "%s" at %f N, %f E has the planner of "%s" and may have the timetables %j',
  (o, lat, lon, country, timetables) => {
    const stop = stopAt(lat, lon, { o });
    expect([plannerCountry(stop), departureProviders(stop)]).toEqual([country, timetables]);
  },
);

test('links lead to the planners that know the stop, and to a search where that is a guess', () => {
  const texts = (lat: number, lon: number, about: Partial<StopRecord> = {}) =>
    plannerLinks(stopAt(lat, lon, about)).map(({ text }) => text);
  const [scotty, vvt, sbb] = ['ÖBB Scotty timetable', 'VVT Tirol timetable', 'SBB timetable'];
  const search = 'Find connections to this stop';
  // In Austria a bus stop gets the VVT link whatever its operator, a railway station only with VVT
  // in the operator's name.
  expect(texts(47.2, 11.4, { o: 'ÖBB' })).toEqual([scotty, vvt]);
  expect(texts(47.2, 11.4, { o: 'ÖBB', k: 'R' })).toEqual([scotty]);
  expect(texts(47.49, 11.1, { o: 'RVO' })).toEqual([scotty, vvt, search]); // Garmisch
  expect(texts(45.92, 6.87)).toEqual([sbb, search]); // Chamonix
  const [{ href }] = plannerLinks(stopAt(46.5, 11.35));
  expect(href).toMatch(
    /\/maps\/dir\/\?api=1&destination=46\.50000%2C11\.35000&travelmode=transit$/,
  );
});

// The orders differ: for swiss the latitude goes first, as x, while south-tyrol is given the
// longitude first.
test('each timetable is asked in its own way', () => {
  expect(locationsUrl(stopAt(47.26945, 11.39362), 'swiss')).toBe(
    '/v1/locations?x=47.26945&y=11.39362&type=station',
  );
  expect(locationsUrl(stopAt(46.49812, 11.35416), 'south-tyrol')).toContain(
    'coord=11.35416%3A46.49812%3AWGS84%5BDD.ddddd%5D&',
  );
  // Two hours ahead of UTC in summer, and past midnight.
  const board = stationboardUrl('66000468', 'south-tyrol', Date.UTC(2026, 6, 1, 22, 30));
  expect(board).toMatch(/&name_dm=66000468&.*&itdDate=20260702&itdTime=0030$/);
});

test.each([
  ['Bozen Bahnhof', 'Bolzano Stazione', true],
  ['Bolzano', 'Bolzano Stazione Ferroviaria', true],
  ['St. Ulrich', 'St. Ulrich Kirche', true],
  ['Ulrich', 'St. Ulrich', false],
  ['', 'Bahnhof', false],
])('"%s" and "%s" are one stop: %s', (mapped, known, isOne) => {
  const stations = [{ id: 7, name: known, coordinate: { x: 46.5, y: 11.35 } }];
  expect(matchStop(stopAt(46.5, 11.35, { n: mapped }), { stations }) !== null).toBe(isOne);
});

test('of the stops that bear the name the nearest within 150 m is the one', () => {
  // One metre in degrees of latitude. Moving stops only north keeps the narrowing of longitudes
  // out of the distances.
  const metre = 1 / 111_195;
  const at = (id: string, metres: number) => ({
    id,
    coord: [46.5 + metres * metre, 11.35],
    properties: { STOP_NAME_WITH_PLACE: 'Vent' },
  });
  const stop = stopAt(46.5, 11.35, { n: 'Vent' });
  // The farther one is listed first, so taking the first match would fail, and the one without
  // coordinates is passed over.
  const found = matchStop(stop, {
    locations: [at('far', 90), { id: 'lost', name: 'Vent' }, at('near', 40)],
  });
  expect(found?.id).toBe('near');
  expect(matchStop(stop, { locations: [at('edge', 149)] })?.id).toBe('edge');
  expect(matchStop(stop, { locations: [at('out', 151)] })).toBeNull();
  expect(matchStop(stop, { message: 'no such route' })).toBeNull();
});

test('a station and the bus stop before it each find their own, whichever is nearer', () => {
  const stations = [
    { id: 'trains', name: 'Davos Platz', coordinate: { x: 46.7917, y: 9.8208 } },
    { id: 'buses', name: 'Davos Platz, Bahnhof', coordinate: { x: 46.7911, y: 9.8212 } },
    { id: 'post', name: 'Davos Platz, Postplatz', coordinate: { x: 46.792, y: 9.8215 } },
  ];
  // Looks up each of the three names from each of the three spots. The same three ids come back
  // every time, so the better name wins over the shorter way, and the missing comma in Davos Platz
  // Bahnhof makes no difference.
  const found = stations.flatMap(({ coordinate: { x, y } }) =>
    ['Davos Platz', 'Davos Platz Bahnhof', 'Davos Platz, Postplatz'].map(
      (n) => matchStop(stopAt(x, y, { n }), { stations })?.id,
    ),
  );
  expect(found).toEqual(stations.flatMap(() => ['trains', 'buses', 'post']));
});

test('a train that has changed its platform is told where it really leaves', () => {
  const planned = { departure: '2027-01-20T10:05:00+0100', platform: '6' };
  // A forecast without a platform, or no forecast at all, leaves the planned 6 standing.
  const stationboard = [{ platform: '7' }, { platform: null }, null].map((prognosis) => ({
    stop: { ...planned, prognosis },
  }));
  const told = parseDepartures({ stationboard }, 'swiss').map(({ platform }) => platform);
  expect(told).toEqual(['7', '6', '6']);
});

test('a board tells of delays where somebody follows the vehicle, and leaves out what is cancelled', () => {
  const swiss = (delay: unknown) => ({
    category: 'B',
    number: '4165',
    to: 'Vent',
    stop: { departure: '2027-01-20T10:05:00+0100', delay },
  });
  const board = {
    stationboard: [swiss(3), swiss(-2), swiss(null), { stop: {} }, ...Array(8).fill(swiss(0))],
  };
  const rows = parseDepartures(board, 'swiss');
  // Of twelve entries the one without a departure drops out, and the rest is cut to six.
  expect(rows).toHaveLength(6);
  // The fourth row has a swiss delay of 0, which is read as null: it does not count as a sign that
  // somebody follows the vehicle.
  expect(rows.slice(0, 4).map(({ line, delay }) => [line, delay])).toEqual([
    ['B 4165', 3],
    ['B 4165', -2],
    ['B 4165', null],
    ['B 4165', null],
  ]);

  const event = (about: object, estimated = '2027-01-20T10:00:00Z') => ({
    departureTimePlanned: '2027-01-20T10:00:00Z',
    departureTimeEstimated: estimated,
    ...about,
  });
  const late = '2027-01-20T10:02:30Z';
  // Six cancelled ones come first, so cutting to six rows before dropping them would leave none.
  // The last has a later estimate but no sign of being followed, so its delay is null.
  const stopEvents = [
    ...Array(6).fill(event({ isRealtimeControlled: true, isCancelled: true })),
    event({ realtimeStatus: ['MONITORED', 'TRIP_CANCELLED'] }),
    event({ isRealtimeControlled: true }),
    event({ realtimeStatus: ['MONITORED'] }, late),
    event({}, late),
  ];
  const told = parseDepartures({ stopEvents }, 'south-tyrol');
  expect(told.map(({ delay }) => delay)).toEqual([0, 2.5, null]);
  expect(parseDepartures({ error: true }, 'south-tyrol')).toEqual([]);
});
