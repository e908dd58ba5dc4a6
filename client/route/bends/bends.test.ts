import { expect, test } from 'vitest';
import type { LonLat } from '../../geo/lon-lat.ts';
import { addLeg, addNode } from '../document/edit.ts';
import { newRoute } from '../document/new-route.ts';
import type { Mode, NodeKind, TourWaypoint } from '../document/types.ts';
import { distM } from '../line/distance.ts';
import { alignRoutes } from './align.ts';
import { bendBand, bendReach, bendSpan, bendWeight, displaceProfile } from './bend.ts';
import { projectOnRoute, type RouteProfile, routeAt, routeProfile } from './route-profile.ts';
import { despur } from './spurs.ts';
import { deriveSpan, strokeRadiusNear, tubeRadius } from './waypoint-span.ts';

/** Metres north and east of the start of the route. */
const at = (north: number, east = 0): LonLat => [
  11 + east / (111_320 * Math.cos((47 * Math.PI) / 180)),
  47 + north / 111_320,
];

/** A route to the north with a leg for each of these ends, in metres. */
function route(
  ends: readonly (readonly [metres: number, mode: Mode, kind?: NodeKind])[],
  heightAt?: (north: number) => number,
): RouteProfile {
  const document = newRoute();
  let from = 0;
  for (const [to, mode, kind = 'via'] of ends) {
    const [lon, lat] = at(to);
    const node = addNode(document, { lon, lat, kind });
    addLeg(document, { coords: [at(from), at(to)], mode, to: node });
    from = to;
  }
  return routeProfile(document, heightAt && ((_, lat) => heightAt((lat - 47) * 111_320)));
}

test('a profile shares the sample where legs meet, and knows what is no ground to bend', () => {
  const profile = route([
    [490, 'skin', 'summit'],
    [1480, 'lift'],
    [1975, 'ski'],
  ]);
  expect(profile.L).toBeCloseTo(1975, 1);
  expect(profile.legs.map(({ i0, i1, fixed }) => [i0, i1, fixed])).toEqual([
    [0, 20, false],
    [20, 60, true],
    [60, 80, false],
  ]);
  const stops = profile.stops.map(({ a, b, kind }) => [Math.round(a), Math.round(b), kind]);
  expect(stops).toEqual([
    [490, 490, 'summit'],
    [490, 1480, 'fixed'],
  ]);
  const place = projectOnRoute(profile, at(712, 30))!;
  expect([place.s, place.d, place.i]).toEqual([expect.closeTo(712, 1), expect.closeTo(30, 1), 28]);
  expect(routeAt(profile, 712)[1]).toBeCloseTo(at(712)[1], 7);
  expect(projectOnRoute(routeProfile(newRoute()), at(0))).toBeNull();
});

const plain = [[4000, 'ski']] as const;

test.each([
  { why: 'flat ground', heightAt: () => 2000, drag: 40, atLeast: 0, reach: 800 },
  {
    why: 'a slope of 100 m in 200 m',
    heightAt: (m: number) => m / 2,
    drag: 40,
    atLeast: 0,
    reach: 200,
  },
  {
    why: 'the same, dragged far',
    heightAt: (m: number) => m / 2,
    drag: 100,
    atLeast: 0,
    reach: 300,
  },
  { why: 'unknown heights', heightAt: undefined, drag: 40, atLeast: 0, reach: 150 },
  { why: 'a band that reached farther', heightAt: undefined, drag: 40, atLeast: 1000, reach: 1000 },
])('a bend reaches $reach m on $why', ({ heightAt, drag, atLeast, reach }) => {
  const profile = route(plain, heightAt);
  for (const direction of [1, -1] as const) {
    const found = bendReach(profile, 2000, direction, drag, [], atLeast);
    // Heights are compared where the profile has samples, 25 m apart.
    expect(found).toBeGreaterThan(reach - 0.1);
    expect(found).toBeLessThan(reach + 25);
  }
  const near = [{ a: 2060, b: 2090, kind: 'fixed' }] as const;
  expect(bendReach(profile, 2000, 1, drag, near, atLeast)).toBeCloseTo(60, 1);
  expect(bendReach(profile, 2070, -1, drag, near, atLeast)).toBe(0);
});

test('a band leaves the route like a bell and comes back to it', () => {
  const profile = route(plain);
  const target = at(2010, 100);
  expect(bendSpan(profile, 2010, at(2010, 24))).toBeNull();
  const span = bendSpan(profile, 2010, target)!;
  expect(bendWeight(span, 2010)).toBe(1);
  expect(bendWeight(span, 2010 + span.fwd / 2)).toBeCloseTo(0.5, 9);
  expect(bendWeight(span, 2010 + span.fwd)).toBe(0);
  const { band, back, fwd } = bendBand(profile, 2010, target)!;
  expect([back, fwd, band.length]).toEqual([300, 300, 25]);
  expect(distM(...band[0]!, ...at(1710))).toBeLessThan(0.2);
  expect(distM(...band[12]!, ...target)).toBeLessThan(0.2);

  const bent = displaceProfile(profile, span);
  expect(bent.n).toBe(profile.n + 1);
  expect(projectOnRoute(bent, target)!.d).toBeLessThan(0.01);
  expect([bent.s[81], bent.legs[0]!.i1]).toEqual([2010, profile.n]);
  expect(displaceProfile(profile, null)).toEqual(profile);
  const stopped = { stops: [{ a: 2010, b: 2010, kind: 'hut' }] } as const;
  expect(bendBand(profile, 2010, target, stopped)!.band).toHaveLength(1);
});

test('a spur is cut unless its tip is where the line must pass', () => {
  const spur = [at(0), at(100), at(200, 10), at(100, 5), at(0, 100)];
  expect(despur(spur, 30)).toEqual([at(0), at(100), at(100, 5), at(0, 100)]);
  expect(despur(spur, 30, 2)).toBe(spur);
  const wide = [at(0), at(300, 10), at(300, 90), at(0, 100)];
  expect(despur(wide, 60)).toBe(wide);
});

test('the old line eases into the new one only where they differ', () => {
  const line = (points: LonLat[]) => ({
    lon: points.map(([lon]) => lon),
    lat: points.map(([, lat]) => lat),
  });
  const from = line([at(0), at(500), at(1000)]);
  const to = line([at(0), at(200), at(500, 200), at(800), at(900), at(1000)]);
  const matched = alignRoutes(from, to).map(([, lat]) => Math.round((lat - 47) * 111_320));
  expect([matched[0], matched[4], matched[5]]).toEqual([0, 900, 1000]);
  expect(matched[2]).toBeCloseTo(500, -1);
  expect(alignRoutes(from, from)[1]![1]).toBeCloseTo(from.lat[1]!, 9);
});

test('a tube is as wide as half the drag, within the brush', () => {
  const widths = [
    tubeRadius(100, 60),
    tubeRadius(20, 60),
    tubeRadius(100, 20),
    tubeRadius(Number.NaN, 60),
  ];
  expect(widths).toEqual([50, 30, 30, 30]);
  const strokes = [{ path: [at(0)], radius: 40 }, { path: [at(100)], radius: 80 }]; // biome-ignore format: a line
  expect([strokeRadiusNear(strokes, at(70)), strokeRadiusNear([], at(0))]).toEqual([80, 60]);
});

test('a waypoint without a bend gets one from the route', () => {
  const waypoint: TourWaypoint = { id: 'w1', at: at(2000), to: at(2000, 100) };
  const profile = route([
    [2000, 'skin', 'summit'],
    [4000, 'ski'],
  ]);
  const span = deriveSpan(waypoint, profile, 60)!;
  expect(span).toMatchObject({ r: 50, back: 300, fwd: 300 });
  expect(deriveSpan({ ...waypoint, lift: { id: 1, name: '' } }, profile, 60)).toBeNull();
});
