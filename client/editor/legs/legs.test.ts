import { expect, test, vi } from 'vitest';
import type { LineFeature } from '../../extras/lines/line-feature.ts';
import { Frame } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { REGIONS } from '../../geo/regions.ts';
import { addLeg, addVariant } from '../../route/document/edit.ts';
import { newRoute } from '../../route/document/new-route.ts';
import { addStroke } from '../../route/document/paint.ts';
import { byId, legs, nodes, variant } from '../../route/document/read.ts';
import type { TourLeg } from '../../route/document/types.ts';
import { distM } from '../../route/line/distance.ts';
import { metresApart } from '../../route/line/polyline.ts';
import { qAt } from '../../route/terrain/lattice.ts';
import type { HeightAt } from '../../route/terrain/made-up-tiles.ts';
import { beside, fakeEditor, SUMMIT } from '../fake-editor.ts';
import type { EditorPanel, TourTitle } from '../rooms.ts';
import { type EditorState, replaceTour } from '../state.ts';
import { createTourTitle } from '../title/tour-title.ts';
import { STALE } from './leg-desk.ts';
import { append, endPoint } from './leg-writer.ts';
import { byCover } from './map-legs.ts';
import { switchRuns } from './switch-runs.ts';

const line = (type: 'lift' | 'run', coords: readonly LonLat[]) =>
  ({
    id: 'x1',
    type,
    name: 'Karbahn',
    lift: 'chair_lift',
    difficulty: 'easy',
    sid: 'abc',
    area: 'Kar',
    k: 'k1',
    ref: '',
    tunnel: false,
    lon: Float64Array.from(coords, ([lon]) => lon),
    lat: Float64Array.from(coords, ([, lat]) => lat),
  }) satisfies LineFeature;

const modes = (all: readonly TourLeg[]) => all.map(({ properties }) => properties.mode);

test('a tour over a summit is skinned up and skied down, and may be bent in between', async () => {
  const { rooms, state } = fakeEditor();
  const { addTerrain, desk, sample } = rooms.legs;
  state.start = beside(-2000);
  expect(await addTerrain(desk, beside(2000), { via: [SUMMIT] })).toBe(true);
  const tour = legs(state.doc);
  expect(modes(tour)).toEqual(['skin', 'ski']);
  const [up, down] = tour;
  expect(up.properties.to).toBe(down.properties.from);
  expect(metresApart(up.geometry.coordinates.at(-1) as LonLat, SUMMIT)).toBeLessThan(20);
  expect(up.properties.router).toEqual({ profile: 'skin', risk: 1, v: 1 });
  expect(down.properties.router?.profile).toBe('ski');
  expect(sample(up).stats.up).toBeGreaterThan(850);
  expect(sample(up)).toBe(sample(up));
  const middle = up.geometry.coordinates.length >> 1;
  up.geometry.coordinates[middle] = beside(-1000, 300);
  const { length } = sample(down).stats;
  expect(sample(up).stats.length).toBeGreaterThan(length);
});

test('a tour keeps its numbers while another range is on the map', async () => {
  let range = REGIONS.alps;
  const { rooms, state } = fakeEditor({
    host: {
      frame: () => new Frame(range.frame),
      snowAt: () => (range === REGIONS.alps ? { depth: 1, change: 0 } : null),
    },
  });
  state.start = beside(-2000);
  await rooms.legs.addTerrain(rooms.legs.desk, SUMMIT);
  const [up] = legs(state.doc);
  const { stats } = rooms.legs.sample(up);
  range = REGIONS.pyrenees;
  state.gen++;
  expect(rooms.legs.sample(up).stats).toBe(stats);
  range = REGIONS.alps;
  expect(rooms.legs.sample(up).stats).not.toBe(stats);
});

test('a first visit ends with the grade of later ones, though the finest ground comes after a lost signal', async () => {
  /** Difficult by a hair: a tour that was moderate before would stay so. */
  const steeper: HeightAt = (...at) => 3000 - 0.65 * distM(...at, ...SUMMIT);
  function visit(finer: () => Promise<HeightAt>) {
    const rooms: { title?: TourTitle } = {};
    const editor = fakeEditor({ finer, rooms });
    const { doc } = editor.state;
    const title = createTourTitle(editor);
    rooms.title = title;
    editor.state.active = true;
    addLeg(doc, { coords: [beside(-2500, 400), beside(-200, 400)], mode: 'skin' });
    void title.renew();
    return async (grade: string) => {
      const isTold = async () => {
        await editor.runtime.advance(1000);
        expect(doc.velmora.title).toContain(grade);
      };
      await vi.waitFor(isTold, 20_000);
    };
  }
  let isSignal = false;
  const told = visit(async () => {
    if (!isSignal) throw new Error('no signal');
    return steeper;
  });
  await told('moderate');
  isSignal = true;
  await told('difficult');
  await visit(async () => steeper)('difficult');
});

test('a leg that is read while the finest ground comes is told from it too', async () => {
  let come = (_: HeightAt) => {};
  const ground = new Promise<HeightAt>((resolve) => {
    come = resolve;
  });
  const { rooms, runtime, state } = fakeEditor({ heightAt: () => 2000, finer: () => ground });
  state.active = true;
  for (const to of [beside(-200, 400), beside(200, 400)]) {
    addLeg(state.doc, { coords: [beside(0, 400), to], mode: 'skin', brk: true });
  }
  const [first, second] = legs(state.doc);
  rooms.legs.sample(first);
  await runtime.advance(1);
  rooms.legs.sample(second);
  come(() => 2000);
  const isRough = ({ id }: TourLeg) => state.samples.get(id)?.isRough;
  await vi.waitFor(() => expect(isRough(first)).toBe(false));
  await runtime.advance(60_000);
  await vi.waitFor(() => expect(isRough(second)).toBe(false));
});

test.each<[string, tours: readonly (readonly LonLat[])[], finished: number]>([
  [
    "a winter's tours",
    Array.from({ length: 60 }, (_, i) => [
      [6.51 + (i % 10) / 10, 45.01 + Math.floor(i / 10) / 10],
      [6.52 + (i % 10) / 10, 45.02 + Math.floor(i / 10) / 10],
      [6.53 + (i % 10) / 10, 45.01 + Math.floor(i / 10) / 10],
    ]),
    120,
  ],
  // More ground than is held at a time: its numbers stay rough, but not those of the short one.
  [
    'a tour of 270 km before a short one',
    [
      [
        [6.51, 45.01],
        [9.99, 45.03],
      ],
      [
        [6.51, 46.01],
        [6.52, 46.02],
      ],
    ],
    1,
  ],
])('the ground under %s is read once, and then costs nothing', async (_, tours, finished) => {
  let reads = 0;
  let renders = 0;
  const render = () => {
    renders++;
    for (const leg of legs(editor.state.doc)) editor.rooms.legs.sample(leg);
  };
  const editor = fakeEditor({
    heightAt: () => 2000,
    finer: async () => {
      reads++;
      return () => 2000;
    },
    rooms: { panel: { render } as EditorPanel },
  });
  const { runtime, state } = editor;
  state.active = true;
  for (const [from, ...line] of tours) {
    let last = from;
    for (const at of line) {
      addLeg(state.doc, { coords: [last, at], mode: 'skin', brk: last === from });
      last = at;
    }
  }
  render();
  const isDone = async () => {
    await runtime.advance(1000);
    expect([...state.samples.values()].filter(({ isRough }) => !isRough)).toHaveLength(finished);
  };
  await vi.waitFor(isDone, 50_000);
  const quarters = new Set(
    [...state.samples.values()].flatMap(({ lon, lat }) =>
      Array.from(lon, (x, i) => qAt(x, lat[i]).key),
    ),
  );
  for (let minute = 0; minute < 10; minute++) await runtime.advance(60_000);
  expect(reads).toBeLessThanOrEqual(quarters.size);
  expect(renders).toBeLessThan(5);
});

test('where the search fails, the way is drawn straight, and says why', async () => {
  const { rooms, state, toasts } = fakeEditor({ heightAt: () => Number.NaN });
  state.start = beside(-2000);
  await rooms.legs.addTerrain(rooms.legs.desk, beside(-1000));
  const [leg] = legs(state.doc);
  expect(leg.properties.router).toBeUndefined();
  expect(toasts).toHaveLength(1);
});

test.each<[string, (state: EditorState) => void]>([
  ['the tour has gone', (state) => replaceTour(state, { doc: newRoute() })],
  [
    'a stroke was painted, which is read without it',
    ({ doc }) => addStroke(doc, { path: [beside(-2000), beside(-900)], radius: 80 }),
  ],
])('a way is laid nowhere when, before it was found, %s', async (_, change) => {
  const { rooms, state } = fakeEditor();
  state.start = beside(-2000);
  const search = rooms.legs.addTerrain(rooms.legs.desk, beside(-1000));
  change(state);
  await expect(search).rejects.toBe(STALE);
  expect(legs(state.doc)).toEqual([]);
});

test('a lift is ridden from its lower station, to which the route leads', async () => {
  const { rooms, state } = fakeEditor();
  state.start = beside(-2500);
  const cable = line('lift', [beside(-500), beside(-2000)]);
  await rooms.legs.addLift(rooms.legs.desk, cable);
  const tour = legs(state.doc);
  expect(modes(tour)).toEqual(['skin', 'lift']);
  expect(tour[1].properties.ref).toMatchObject({ kind: 'lift', type: 'chair_lift', k: 'k1' });
  expect(metresApart(endPoint(rooms.legs.desk)!.at, beside(-500))).toBeLessThan(1);
});

test('a run is skied down and skinned up, and got onto without a climb', async () => {
  const { rooms, state } = fakeEditor();
  const { addRun, desk } = rooms.legs;
  const run = line('run', [beside(-200), beside(-800), beside(-1400), beside(-2000)]);
  state.start = beside(-1000, 250);
  await addRun(desk, run, { to: beside(-2000), from: beside(-400) });
  const [onto, piste] = legs(state.doc);
  expect(piste.properties.mode).toBe('piste');
  const { heightAt } = fakeEditor().terrain;
  expect(heightAt(...piste.geometry.coordinates[0])).toBeNaN();
  expect(piste.geometry.coordinates[0][1]).toBeLessThan(beside(-900)[1]);
  expect(onto.properties.mode).not.toBe('skin');
  expect(await addRun(desk, run, { to: beside(-1995) })).toBe(false);
});

test('a road changes with the snow on it, but not for a few metres', () => {
  const road = [beside(0), beside(1600)];
  const covered = (bareFrom: number, bareTo: number) =>
    byCover(road, ([, lat]) => {
      const metres = (lat - SUMMIT[1]) * 111_320;
      return metres >= bareFrom && metres < bareTo ? 0.04 : 0.06;
    }).map(({ isBare, coords }) => [isBare, Math.round(metresApart(coords[0], coords[1]) / 100)]);
  expect(covered(600, 740)).toEqual([[false, 16]]);
  expect(covered(0, 800)).toEqual([
    [true, 8],
    [false, 8],
  ]);
});

test("a variant drawn by hand ends in the main line's node beside it, and leaves it again", () => {
  const { rooms, state } = fakeEditor();
  const { doc } = state;
  const up = addLeg(doc, { coords: [beside(-2000), SUMMIT], mode: 'skin' });
  const { from, to } = (byId(doc, up) as TourLeg).properties;
  state.vid = addVariant(doc, { from });
  append(rooms.legs.desk, [beside(-2000), beside(-1000, 500)], 'skin');
  append(rooms.legs.desk, [beside(-1000, 500), beside(-60)], 'skin');
  expect(variant(doc, state.vid)).toMatchObject({ from, to });
  expect(nodes(doc)).toHaveLength(3);
  append(rooms.legs.desk, [beside(-60), beside(-500, -500)], 'ski');
  expect(variant(doc, state.vid)?.to).toBeNull();
});

test('steep climbs go up in turns, and short gentle parts between them too', () => {
  const s = Array.from({ length: 31 }, (_, i) => 10 * i);
  const steep = (m: number) => (m < 100 ? 0.1 : m < 190 || m >= 220 ? 0.5 : 0.1);
  const h = s.map((_, i) => s.slice(0, i).reduce((sum, m) => sum + 10 * steep(m), 2000));
  const runs = switchRuns({ s, h });
  expect(runs.map(({ sw }) => sw)).toContain(true);
  expect(runs[0]).toMatchObject({ a: 0, sw: false });
  expect(runs.at(-1)).toMatchObject({ b: 30, sw: true });
  expect(runs.slice(1).every(({ sw }) => sw)).toBe(true);
});
