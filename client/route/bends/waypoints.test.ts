/*
 * Checks how dragged waypoints bend a painted corridor: which part of it each one belongs to, how
 * stored bends are read back, and how bends are laid into the line one after another. Positions
 * are built in metres from one origin, so expected distances can be read off the numbers. Ranges
 * come back as sample indices, which the tests tie to distances along the corridor.
 */
import { expect, test } from 'vitest';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { TourWaypoint } from '../document/types.ts';
import { linkStrokes } from '../strokes/corridor.ts';
import { objectiveCancelledBy } from './objectives.ts';
import { attachWaypoints, bendPaint, type WaypointBand, wpBands } from './waypoints-in-corridor.ts';

/**
 * A degree of latitude counts as 111,320 m and one of longitude as that times the cosine of 47°,
 * so both arguments are metres. Longitude comes first: at(0) is [11, 47].
 */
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
  // w2 and w10 share one place and come out as w10, w2: neither in the order given nor by number.
  const attached = attachWaypoints(corridor, all);
  expect(attached.map(({ wp }) => wp.id)).toEqual(['w10', 'w2', 'w1', 'w3', 'w4']);
});

test('a waypoint on paint stays with it, though the way to the next stroke runs nearer by', () => {
  const upAndDown = linkStrokes([
    { path: [at(0), at(2000)], radius: 60 },
    { path: [at(100, 40), at(100, 1000)], radius: 60 },
  ]);
  // The way back to the second stroke passes about 1 m from this point, near 3000 m along; the
  // first stroke is 20 m off but within its brush. The precision of -2 allows 50 m either way.
  const [attached] = attachWaypoints(upAndDown, [waypoint('w', at(1000, 20), at(1000, 200))]);
  expect(upAndDown.s[attached!.i]).toBeCloseTo(1000, -2);
});

test('stored bends are read as far as they are lines, without their spurs', () => {
  const line = [at(0), at(100, 50), at(200)];
  const spur = [at(0), at(100), at(200, 5), at(100, 5), at(0, 100)];
  // A single point, or one that holds text, makes no line. The spur runs out to 200 m and back to
  // 100 m, 5 m beside itself, and loses one of its five points.
  const span = { r: 30, back: 0, fwd: 0, bands: [line, [at(0)], [at(0), ['x', 1]], spur] };
  const read = (more: object) => wpBands(waypoint('w', at(0), at(0, 100), more));
  expect(read({ span }).map(({ pts }) => pts.length)).toEqual([3, 4]);
  const others = [{}, { span, lift: { id: 1 } }, { span: { ...span, r: 0 } }, { span: { r: 9 } }];
  expect(others.flatMap(read)).toEqual([]);
});

test('each bend takes the place of the line that those before it had left', () => {
  const band = (length: number, ...pts: LonLat[]): WaypointBand => ({ pts, r: 30, length });
  const first = band(400, at(200), at(400, 200), at(600));
  // Starts and ends on the first bend, which is 100 m east at 300 m and 500 m, and moves its top
  // from 200 to 300 m east. The next one runs from 800 back to 600 m, against the line, so its
  // range is null and it moves nothing.
  const onFirst = band(200, at(300, 100), at(400, 300), at(500, 100));
  const against = band(200, at(800), at(700, 50), at(600));
  const { points, radii, ranges } = bendPaint(corridor, [first, onFirst, against]);
  expect(ranges).toEqual([[sampleAt(200), sampleAt(600)], [sampleAt(300), sampleAt(500)], null]);
  const eastAt = (metres: number) =>
    (points[sampleAt(metres)]![0] - 11) * 111_320 * Math.cos((47 * Math.PI) / 180);
  expect([100, 250, 400, 700].map((metres) => Math.round(eastAt(metres) / 50))).toEqual([
    0, 1, 6, 0,
  ]);
  expect([100, 400].map((metres) => radii[sampleAt(metres)])).toEqual([60, 30]);
});

test('a bend of the way down leaves the way up beside it alone', () => {
  const upAndDown = linkStrokes([{ path: [at(0), at(1000), at(1000, 40), at(0, 40)], radius: 60 }]);
  // Lies midway between both ways, so its direction decides: from 800 down to 500 m north is 1240
  // to 1540 m along, rounded to 12 and 15. On the way up it would be 8 and 5.
  const pts = [at(800, 20), at(650, 150), at(500, 20)];
  const [range] = bendPaint(upAndDown, [{ pts, r: 30, length: 300 }]).ranges;
  expect(range!.map((i) => Math.round(upAndDown.s[i]! / 100))).toEqual([12, 15]);
});

test('a tour begins where it was dragged, though its stop lies farther off than the bend is long', () => {
  const band = { pts: [at(-40, 80), at(50)], r: 60, length: 50, oldStart: at(75, 58) };
  expect(bendPaint(corridor, [band]).ranges).toEqual([[0, sampleAt(50)]]);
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
