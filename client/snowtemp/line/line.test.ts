import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { createFiledGround } from './filed-ground.ts';
import { horizonProfile, skyViewFactor } from './horizon.ts';
import { type LineSegment, orderPieces } from './pieces.ts';
import { type Candidate, clusterSamples, geometryKey, selectSamples } from './samples.ts';
import { axisToTrackM, buildTrack } from './track.ts';

/** Along a meridian, falling to the south: 47.01 is the top. */
const line = (...lats: number[]): LineSegment => ({ lon: lats.map(() => 11), lat: lats });
const height = (_: number, lat: number) => (lat - 46) * 10_000;

test('the pieces of a run are skied from the top, whichever way each was drawn', () => {
  const pieces = [line(47.0, 46.995), line(47.0, 47.005), line(47.01, 47.005)];
  expect(orderPieces(pieces, height)).toEqual({
    segments: [line(47.01, 47.005, 47.0, 46.995)],
    ambiguous: 0,
  });
});

test('a fork is not guessed, and a ring starts at its top', () => {
  const left = { lon: [11, 10.99], lat: [47, 46.99] };
  const right = { lon: [11, 11.01], lat: [47, 46.99] };
  const fork = orderPieces([left, right, line(47.01, 47)], height);
  expect(fork).toEqual({ segments: [line(47.01, 47), left, right], ambiguous: 1 });

  const over = { lon: [11, 11.01, 11.02], lat: [47, 47.005, 47] };
  const under = { lon: [11.02, 11.01, 11], lat: [47, 46.995, 47] };
  const ring = { lon: [11.01, 11.02, 11.01, 11, 11.01], lat: [47.005, 47, 46.995, 47, 47.005] };
  expect(orderPieces([over, under], height)).toEqual({ segments: [ring], ambiguous: 0 });
});

test('segments that do not meet leave a gap on the axis', () => {
  const track = buildTrack([line(47.01, 47), line(46.99, 46.98)]);
  const [gap] = track.gaps;
  expect(track.gapPad).toBeCloseTo(0.025 * track.total, 0);
  expect(track.xTotal).toBeCloseTo(track.total + track.gapPad, 6);
  expect(axisToTrackM(track, (gap!.x0 + gap!.x1) / 2)).toBe(gap!.s);
  expect(axisToTrackM(track, gap!.x1 + 100)).toBeCloseTo(gap!.s + 100, 6);
  expect(axisToTrackM(track, 1e9)).toBe(track.total);
  expect(buildTrack([line(47.01, 47)]).pts.every(({ s, x }) => s === x)).toBe(true);
});

test('the horizon is the steepest ground on each bearing', () => {
  // A wall of 500 m, a kilometre to the east.
  const wall = horizonProfile((east) => (east > 1000 ? 2500 : 2000), 2000);
  expect(wall[0]).toBe(0);
  expect(wall[6]).toBeGreaterThan(0.42);
  expect(wall[6]).toBeLessThanOrEqual(Math.atan(0.5));
  expect(skyViewFactor(wall)).toBeLessThan(1);
  expect(skyViewFactor(horizonProfile(() => Number.NaN, 2000))).toBe(1);
});

test('places are chosen where the line changes, and never too many', () => {
  const plain = (s: number): Candidate => ({ s, ele: 2000, aspect: 0, slope: 0 });
  const even = Array.from({ length: 41 }, (_, i) => plain(25 * i));
  expect(selectSamples(even)).toEqual([0, 10, 20, 30, 40]);
  const step = even.map((place, i) => (i < 15 ? place : { ...place, ele: 2030 }));
  expect(selectSamples(step)).toEqual([0, 10, 15, 25, 35, 40]);
  const long = Array.from({ length: 4000 }, (_, i) => ({ ...plain(25 * i), ele: 25 * i }));
  expect(selectSamples(long, { maxN: 40 }).length).toBeLessThanOrEqual(40);
  expect(selectSamples([plain(0), plain(5)])).toEqual([0, 1]);
});

test('neighbours share their weather, and a line its key', () => {
  const place = { lat: 47.001, lon: 11.001, ele: 2000 };
  const near = { lat: 47.003, lon: 11.003, ele: 2080 };
  expect(clusterSamples([place, near, { ...near, ele: 2110 }]).of).toEqual([0, 0, 1]);
  // Finer ground tells other heights of the same places.
  const weatherAt = (each: typeof place) => clusterSamples([each]).clusters;
  expect(weatherAt({ ...place, ele: 2024 })).toEqual(weatherAt(place));
  const spread = Array.from({ length: 40 }, (_, i) => ({ lat: 47 + i / 10, lon: 11, ele: 2000 }));
  const { clusters, of } = clusterSamples(spread);
  expect(clusters.length).toBeLessThanOrEqual(12);
  expect([of.length, clusters.reduce((sum, { n }) => sum + n, 0)]).toEqual([40, 40]);
  expect(geometryKey([])).toBe('0:0:811c9dc5');
  expect(geometryKey([line(47, 47.1)])).not.toBe(geometryKey([line(47.1, 47)]));
});

test('a line is read from its files whatever the map draws, and again once late files are there', async () => {
  const clock = fakeRuntime();
  let isThere = false;
  let land = () => {};
  const filed = (value: number) => () => (isThere ? value : Number.NaN);
  const terrain = {
    heightAt: filed(2000),
    slopeAt: filed(30),
    aspectAt: filed(180),
    ensure: async () => true,
    ensureUnder: () =>
      new Promise<boolean>((resolve) => {
        land = () => {
          isThere = true;
          resolve(true);
        };
      }),
    forget() {
      isThere = false;
    },
  };
  const drawn = { heightAt: () => 1000, slopeAt: () => 5, aspectAt: () => 90 };
  const ground = createFiledGround(terrain, drawn, clock);
  const told = () =>
    [ground.heightAt(11, 47), ground.slopeAt!(11, 47), ground.aspectAt!(11, 47)].map(Math.round);

  const slow = ground.load!([line(47, 47.01)]);
  await clock.advance(5000);
  await slow;
  expect([told(), ground.hasMore!()]).toEqual([[1000, 5, 90], false]);
  land();
  await clock.advance(0);
  expect(ground.hasMore!()).toBe(true);

  const quick = ground.load!([line(47, 47.01)]);
  land();
  await quick;
  expect([told(), ground.hasMore!()]).toEqual([[2000, 30, 180], false]);
});
