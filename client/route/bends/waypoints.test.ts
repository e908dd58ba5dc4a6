import { expect, test } from 'vitest';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { TourWaypoint } from '../document/types.ts';
import { linkStrokes } from '../strokes/corridor.ts';
import { objectiveCancelledBy } from './objectives.ts';
import {
  attachWaypoints,
  bandCorridor,
  bandCuts,
  bandsNear,
  type WaypointBand,
  wpBands,
} from './waypoints-in-corridor.ts';

const at = (north: number, east = 0): LonLat => [
  11 + east / (111_320 * Math.cos((47 * Math.PI) / 180)),
  47 + north / 111_320,
];
const waypoint = (id: string, from: LonLat, to: LonLat, more: object = {}): TourWaypoint => {
  return { id, at: from, to, ...more };
};

/** Two strokes to the north, a brush of 60 m, with 500 m between them. */
const corridor = linkStrokes([
  { path: [at(0), at(990)], radius: 60 },
  { path: [at(1490), at(2480)], radius: 60 },
]);
const sampleAt = (metres: number) => {
  const away = corridor.s.map((s) => Math.abs(s - metres));
  return away.indexOf(Math.min(...away));
};

test('a waypoint belongs to the paint that it lies on or beside, or to the way between two strokes', () => {
  const all = [
    waypoint('w2', at(505, 90), at(500, 200)),
    waypoint('w10', at(505, 90), at(500, 200)),
    waypoint('w1', at(555, 300), at(600, 500)), // where the route had been bent before
    waypoint('w3', at(1040), at(1000, 200)), // between the strokes, near the first one
    waypoint('w4', at(1240), at(1200, 200)),
  ];
  const attached = attachWaypoints(corridor, all);
  expect(attached.map(({ wp }) => wp.id)).toEqual(['w10', 'w2', 'w1', 'w3', 'w4']);
});

test('a waypoint on paint stays with it, though the way to the next stroke runs nearer by', () => {
  const upAndDown = linkStrokes([
    { path: [at(0), at(2000)], radius: 60 },
    { path: [at(100, 40), at(100, 1000)], radius: 60 },
  ]);
  const [attached] = attachWaypoints(upAndDown, [waypoint('w', at(1000, 20), at(1000, 200))]);
  expect(upAndDown.s[attached!.i]).toBeCloseTo(1000, -2);
});

test('stored bends are read as far as they are lines, without their spurs', () => {
  const line = [at(0), at(100, 50), at(200)];
  const spur = [at(0), at(100), at(200, 5), at(100, 5), at(0, 100)];
  const span = { r: 30, back: 0, fwd: 0, bands: [line, [at(0)], [at(0), ['x', 1]], spur] };
  const read = (more: object) => wpBands(waypoint('w', at(0), at(0, 100), more));
  expect(read({ span }).map(({ pts }) => pts.length)).toEqual([3, 4]);
  const others = [{}, { span, lift: { id: 1 } }, { span: { ...span, r: 0 } }, { span: { r: 9 } }];
  expect(others.flatMap(read)).toEqual([]);
});

const band = (...pts: LonLat[]): WaypointBand => ({ pts, r: 50 });

test('a bend takes the place of the paint between its ends', () => {
  const first = band(at(200), at(400, 200), at(600));
  const second = band(at(610), at(700, -100), at(800));
  const apart = band(at(1600), at(1700, 50), at(1800));
  const against = band(at(800), at(700, 50), at(600));
  expect(bandCuts(corridor, [apart, second, first, against])).toEqual([
    [sampleAt(200), sampleAt(800)],
    [sampleAt(1600), sampleAt(1800)],
  ]);
  const line = bandCorridor(corridor, [first, against]);
  const eastAt = (metres: number) =>
    (line[sampleAt(metres)]![0] - 11) * 111_320 * Math.cos((47 * Math.PI) / 180);
  expect([eastAt(100), eastAt(700)]).toEqual([0, 0]);
  expect(eastAt(400)).toBeGreaterThan(180);
  expect(bandsNear([first, apart], [at(900), at(950)])).toEqual([]);
  expect(bandsNear([first, apart], [at(700), at(950)])).toEqual([first]);
});

test('a line dragged away from a summit has left it', () => {
  const [lon, lat] = at(0);
  const summit = { lon, lat, kind: 'summit' };
  const taken = (to: number) => waypoint('w', at(70), at(to));
  expect(objectiveCancelledBy(summit, [taken(90)], [])).toBeNull();
  expect(objectiveCancelledBy(summit, [taken(90), taken(100)], [])).toEqual(taken(100));
  const dismissed = (kind: string) => ({ kind, lon: at(50)[0], lat: at(50)[1] });
  expect(objectiveCancelledBy(summit, [], [dismissed('hut')])).toBeNull();
  expect(objectiveCancelledBy(summit, [], [dismissed('')])).toEqual(dismissed(''));
  expect(objectiveCancelledBy(null, [taken(100)], [])).toBeNull();
});
