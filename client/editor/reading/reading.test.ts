import { expect, test, vi } from 'vitest';
import type { LineFeature } from '../../extras/lines/line-feature.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import { addLeg } from '../../route/document/edit.ts';
import { addWaypoint, removeWaypoint } from '../../route/document/paint.ts';
import { path } from '../../route/document/path.ts';
import { rounded } from '../../route/document/position.ts';
import {
  brushVariant,
  legs,
  nodes,
  pointsAlong,
  strokes,
  variant,
  waypoints,
} from '../../route/document/read.ts';
import type { Mode, TourDocument, TourWaypoint } from '../../route/document/types.ts';
import { validate } from '../../route/document/validate.ts';
import { metresAlong } from '../../route/line/distance.ts';
import { lonsAndLats, metresApart, project } from '../../route/line/polyline.ts';
import type { NamedPlace } from '../../tour/name/labels.ts';
import { createHistory } from '../document/history.ts';
import { beside, fakeEditor, SUMMIT } from '../fake-editor.ts';
import { legsThrough, runsThrough } from '../hand/touched-legs.ts';
import type { NearRoad } from '../legs/roads-near.ts';
import type { EditorRooms } from '../rooms.ts';
import { replaceTour } from '../state.ts';
import { drawingEditor, mapped, type Place } from './fake-drawing.ts';
import { createReading } from './reading.ts';

const peak: PlaceRow = {
  name: 'Karspitze',
  kind: 'peak',
  lon: SUMMIT[0],
  lat: SUMMIT[1],
  ele: 3000,
};

const openEditor = (
  feats: readonly LineFeature[] = [],
  huts: readonly NamedPlace[] = [],
  stops: readonly NamedPlace[] = [],
) => drawingEditor({ feats, huts, stops, places: [peak] });

/** A hand that wavers: metres north and east of the summit. */
const stroke = (from: readonly [number, number], to: readonly [number, number], wobble = 60) =>
  Array.from({ length: 21 }, (_, i): LonLat => {
    const t = i / 20;
    const side = wobble * Math.sin(2.3 * i);
    return beside(from[0] + t * (to[0] - from[0]) + side, from[1] + t * (to[1] - from[1]) + side);
  });

const told = (doc: TourDocument, vid = 'main') =>
  legs(doc, vid).map(({ properties: { mode, ref } }) => (ref ? `${mode} ${ref.name}` : mode));

/** How far the tour stays from a place. */
const missedM = (doc: TourDocument, place: LonLat) =>
  Math.min(...legs(doc).map(({ geometry }) => project(geometry.coordinates, place)!.d));

test('one stroke up a slope is skinned to the summit that it means, another goes down from there', async () => {
  const { reading, state } = openEditor();
  await reading.paintDone(stroke([-2500, 0], [-60, 40]), 150);
  expect(told(state.doc)).toEqual(['skin']);
  const [up] = legs(state.doc);
  expect(metresApart(up.geometry.coordinates.at(-1) as LonLat, SUMMIT)).toBeLessThan(2);
  const top = nodes(state.doc).find(({ id }) => id === up.properties.to);
  expect(top?.properties).toMatchObject({ kind: 'summit', name: 'Karspitze 3000 m' });
  expect(strokes(state.doc)[0]).toMatchObject({ legs: [up.id], pieces: [{ kind: 'terrain' }] });

  await reading.paintDone(stroke([100, 0], [2200, 300]), 150);
  expect(told(state.doc)).toEqual(['skin', 'ski']);
  expect(validate(state.doc)).toEqual([]);
  expect(state.doc.velmora.rebuilt).toMatchObject({ strokes: 2, live: 2 });
});

test('paint in another range than the tour begins a new one', async () => {
  const { reading, state } = openEditor();
  const old = state.doc;
  const coords: LonLat[] = [
    [0.76, 42.79],
    [0.77, 42.8],
  ];
  addLeg(old, { coords, mode: 'skin' });
  await reading.paintDone(stroke([-2500, 0], [-60, 40]), 150);
  expect([told(state.doc), legs(old).length]).toEqual([['skin'], 1]);
});

test('a lift and a piste under the paint are taken as they are', async () => {
  const lift = mapped('lift', 'Karbahn', [beside(-2000), beside(-400)]);
  const run = mapped('run', 'Karabfahrt', [
    beside(-400, 5),
    beside(-1200, 500),
    beside(-2000, 600),
  ]);
  const { reading, state } = openEditor([lift, run]);
  await reading.paintDone(stroke([-2050, 0], [-405, 0], 3), 90);
  await reading.paintDone([beside(-402, 12), beside(-1190, 510), beside(-1950, 590)], 90);
  expect(told(state.doc)).toEqual(['lift Karbahn', 'piste Karabfahrt']);
});

test('on a link that hangs, a stroke that goes on waits hardly longer for lifts and runs than the first', async () => {
  const { host, reading } = openEditor();
  let waitedMs = 0;
  const pistes = host.pistes();
  const linesAt: typeof pistes.linesAt = async (_, waitMs) => {
    waitedMs += waitMs;
    return [];
  };
  Object.assign(host, { pistes: () => ({ ...pistes, linesAt }) });
  await reading.paintDone([beside(-2500), beside(-1500)], 90);
  const firstMs = waitedMs;
  await reading.paintDone([beside(-1500), beside(-500)], 90);
  expect(waitedMs - firstMs).toBeLessThan(firstMs + 2000);
});

test('a lift is ridden up also where the way down is beside it, and again for another run', async () => {
  const lift = mapped('lift', 'Karbahn', [beside(-2000), beside(-400)]);
  const { reading, state } = openEditor([lift]);
  const [up, down] = [stroke([-2050, 0], [-405, 0], 3), stroke([-420, 30], [-1980, 40], 3)];
  await reading.paintDone(up, 90);
  await reading.paintDone(down, 90);
  expect(told(state.doc)).toEqual(['lift Karbahn', 'ski']);
  await reading.paintDone(up, 90);
  expect(told(state.doc).filter((leg) => leg === 'lift Karbahn')).toHaveLength(2);
});

test.each<[string, readonly (readonly [number, number])[], string[]]>([
  [
    'up a summit twice',
    [
      [-2500, 0],
      [0, 0],
      [-1500, 300],
      [0, 0],
    ],
    ['skin', 'ski', 'skin'],
  ],
  [
    'up a lift twice',
    [
      [2050, 0],
      [450, 0],
      [2050, 60],
      [405, 0],
    ],
    ['lift', 'ski', 'lift'],
  ],
  [
    'on skins from a lift, over the summit, and up by the lift',
    [
      [2080, 0],
      [900, -800],
      [0, 0],
      [2050, 20],
      [420, 0],
    ],
    ['skin', 'ski', 'lift'],
  ],
])('one stroke %s leaves nothing out', async (_, turns, modes) => {
  const { reading, state } = openEditor([mapped('lift', 'Karbahn', [beside(2000), beside(400)])]);
  const line = turns.slice(1).flatMap((to, k) => stroke(turns[k], to, 15));
  await reading.paintDone(line, 100);
  expect(legs(state.doc).map(({ properties }) => properties.mode)).toEqual(modes);
  const tops = nodes(state.doc).filter(({ properties }) => properties.kind === 'summit');
  expect(tops).toHaveLength(turns.filter(([north, east]) => !north && !east).length);
});

test('a wide brush leaves out no descent between two climbs, though its strokes touch', async () => {
  const { reading, state } = drawingEditor();
  const low = beside(-1000, 1000);
  await reading.paintDone([beside(-3000), beside(-700), low, beside(-300, 300)], 400);
  expect(missedM(state.doc, low)).toBeLessThan(400);
});

test.each([
  {
    what: 'only bends where the tour has ridden it up already',
    strokes: [stroke([-2050, 0], [-405, 0], 3), stroke([-420, 200], [-1980, 300], 3)],
    way: ['lift Karbahn', 'ski'],
    toasts: [],
  },
  {
    what: 'takes the tour up again by it',
    strokes: [
      stroke([-2000, 900], [-400, 600], 3),
      stroke([-420, 200], [-1980, 300], 3),
      stroke([-1980, 250], [-420, 150], 3),
    ],
    way: ['skin', 'ski', 'lift Karbahn'],
    toasts: ['Rides Karbahn'],
  },
])('a way down that is dragged onto a lift $what', async ({ strokes: painted, way, toasts }) => {
  const lift = mapped('lift', 'Karbahn', [beside(-2000), beside(-400)]);
  const editor = openEditor([lift]);
  const { doc } = editor.state;
  for (const each of painted) await editor.reading.paintDone(each, 90);
  await editor.drag(legs(doc)[1], [-1200, 250], [-1200, 5]);
  expect([told(doc), editor.toasts]).toEqual([way, toasts]);
  const last = legs(doc).at(-1)!;
  expect(project(last.geometry.coordinates, waypoints(doc)[0].to)!.d).toBeLessThan(20);
});

test('a lift is not ridden past the place where the paint ends', async () => {
  const lift = mapped('lift', 'Karbahn', [beside(-2000), beside(-400)]);
  const { reading, state } = openEditor([lift]);
  await reading.paintDone(stroke([-2050, 0], [-1050, 0], 3), 90);
  expect(told(state.doc)).toEqual(['skin']);
  await reading.paintDone(stroke([-1050, 0], [-420, 0], 3), 90);
  expect(told(state.doc)).toEqual(['lift Karbahn']);
});

test.each([
  { what: 'is ridden by paint that leads to its top', to: [-1950, 650], way: ['lift Karbahn'] },
  { what: 'is left beside a way that parts from it', to: [-1200, 0], way: ['skin'] },
] as const)('a lift that the brush covers whole, from far away, $what', async ({ to, way }) => {
  const { reading, state } = openEditor([
    mapped('lift', 'Karbahn', [beside(-2900), beside(-1900, 600)]),
  ]);
  await reading.paintDone(stroke([-2950, 30], to, 20), 600);
  expect(told(state.doc)).toEqual(way);
});

test('a lift is reached at its lower station, also where its upper one lies on ground not read yet', async () => {
  const [top, bottom] = [beside(0, 3600), beside(0, 4600)];
  const { reading, state } = openEditor([mapped('lift', 'Karbahn', [top, bottom])]);
  await reading.paintDone([beside(-600, 4900), beside(0, 4650), beside(0, 3830)], 60);
  const [way, ride] = legs(state.doc);
  expect(told(state.doc)).toEqual(['skin', 'lift Karbahn']);
  expect(metresApart(way.geometry.coordinates.at(-1) as LonLat, bottom)).toBeLessThan(2);
  expect(metresApart(ride.geometry.coordinates.at(-1) as LonLat, top)).toBeLessThan(2);
});

test('a newer stroke ends the reading before it, and nothing is half there', async () => {
  const { reading, state } = openEditor();
  const first = reading.paintDone(stroke([-2500, 0], [-60, 40]), 150);
  expect(legs(state.doc)).toHaveLength(0);
  const second = reading.paintDone(stroke([100, 0], [1500, 0]), 150);
  await Promise.all([first, second]);
  expect(told(state.doc)).toEqual(['skin', 'ski']);
  reading.cancel();
  await reading.rebuildStale();
  expect(reading.isRunning).toBe(false);
});

test('paint is kept for whoever leaves before its way is found', async () => {
  const rooms: Partial<EditorRooms> = {};
  const editor = fakeEditor({ rooms });
  const reading = createReading(editor);
  Object.assign(rooms, { reading, history: createHistory(editor) });
  const search = reading.paintDone(stroke([-2500, 0], [-60, 40]), 150);
  const kept = () => editor.host.drafts.last()?.doc;
  await vi.waitFor(() => expect(kept() && strokes(kept()!)).toHaveLength(1));
  expect(legs(kept()!)).toEqual([]);
  await search;
});

test('another brush paints a variant that leaves the main line and comes back to it', async () => {
  const { reading, state } = openEditor();
  await reading.paintDone(stroke([-2500, 0], [-60, 40]), 100);
  state.brush = 'B';
  const aside = [beside(-2200), beside(-1700, 700), beside(-1000, 700), beside(-500, 20)];
  await reading.paintDone(aside, 100, 0, 'B');
  const vid = state.vid;
  expect(vid).not.toBe('main');
  expect(told(state.doc, vid)).toEqual(['skin']);
  const { from, to, kind } = variant(state.doc, vid)!;
  expect([typeof from, typeof to, kind]).toEqual(['string', 'string', 'approach']);
  expect(told(state.doc).every((mode) => mode === 'skin')).toBe(true);
  expect(validate(state.doc)).toEqual([]);
});

test('a tour that is painted from a hut begins there, however the hand has trembled', async () => {
  const [lon, lat] = beside(-2460, 20);
  const hut = { kind: 'hut', name: 'Karhütte', lon, lat, ele: 1890 };
  const { reading, state } = openEditor([], [hut]);
  await reading.paintDone(stroke([-2500, 0], [-60, 40]), 300);
  expect(told(state.doc)).toEqual(['skin']);
  const [up] = legs(state.doc);
  expect(nodes(state.doc).find(({ id }) => id === up.properties.from)?.properties).toMatchObject({
    kind: 'hut',
    name: 'Karhütte 1890 m',
  });
});

test('a variant painted from a hut of the main line does not turn back to it', async () => {
  const [lon, lat] = beside(-1500, 40);
  const { reading, state } = openEditor([], [{ kind: 'hut', name: 'Karhütte', lon, lat }]);
  await reading.paintDone(stroke([-2500, 0], [-60, 40]), 150);
  expect(nodes(state.doc).filter(({ properties }) => properties.kind === 'hut')).toHaveLength(1);
  const aside = [beside(-1500), beside(-1300, 20), beside(-1100, 700), beside(-300, 20)];
  await reading.paintDone(aside, 300, 0, 'B');
  const own = legs(state.doc, brushVariant(state.doc, 'B')?.id);
  const [begin] = own[0].geometry.coordinates;
  const backM = own.flatMap(({ geometry }) =>
    geometry.coordinates.map((at) => metresApart(at, [lon, lat])),
  );
  expect(Math.min(...backM)).toBeGreaterThanOrEqual(metresApart(begin, [lon, lat]) - 30);
});

test('a variant that begins past a hut climbs on, where the main line is one leg that only passes the hut', async () => {
  const [lon, lat] = beside(-1500, 40);
  const { reading, state } = openEditor([], [{ kind: 'hut', name: 'Karhütte', lon, lat }]);
  addLeg(state.doc, { coords: [beside(-2500), beside(0)], mode: 'skin' });
  const aside = [beside(-1250), beside(-1100, 300), beside(-900, 700), beside(-300, 20)];
  await reading.paintDone(aside, 300, 0, 'B');
  const vid = brushVariant(state.doc, 'B')?.id;
  expect(told(state.doc, vid)).toEqual(['skin']);
  const [{ geometry }] = legs(state.doc, vid);
  expect(project(geometry.coordinates, [lon, lat])!.d).toBeGreaterThan(150);
});

test.each([
  { what: 'not at a hut beyond it', hut: [1900, 175], brushM: 100, way: ['ski'] },
  { what: 'also past a hut', hut: [1500, -150], brushM: 250, way: ['ski', 'ski'] },
] as const)(
  'another way down ends where its paint comes back to the main line, $what',
  async ({ hut: [north, east], brushM, way }) => {
    const [lon, lat] = beside(north, east);
    const { reading, state } = openEditor([], [{ kind: 'hut', name: 'Karhütte', lon, lat }]);
    addLeg(state.doc, { coords: [beside(-2500), beside(0)], mode: 'skin' });
    const { to: from } = legs(state.doc)[0].properties;
    addLeg(state.doc, {
      coords: [beside(0), beside(300, 100), beside(2500, 100)],
      mode: 'ski',
      from,
    });
    const aside = [beside(300, 80), beside(700, -500), beside(1100, -500), beside(1500, -150)];
    await reading.paintDone([...aside, beside(1900, 60)], brushM, 0, 'B');
    const vid = brushVariant(state.doc, 'B')?.id;
    expect(told(state.doc, vid)).toEqual(way);
    const end = pointsAlong(legs(state.doc, vid)).at(-1)!;
    expect(metresApart(end, beside(1900, 100))).toBeLessThan(brushM);
  },
);

test('a variant that comes back beside a summit names no place that the tour does not go to', async () => {
  const { reading, state } = openEditor();
  addLeg(state.doc, { coords: [beside(-2500), beside(0, 9), beside(2200)], mode: 'skin' });
  const aside = [beside(-2200), beside(-1700, 700), beside(-1000, 700), beside(-10, 20)];
  await reading.paintDone(aside, 100, 0, 'B');
  const ends = new Set(legs(state.doc).flatMap(({ properties: { from, to } }) => [from, to]));
  expect(legs(state.doc, brushVariant(state.doc, 'B')?.id)).not.toEqual([]);
  expect(nodes(state.doc).filter(({ id }) => !ends.has(id))).toEqual([]);
});

test('a variant keeps its lift when the map cannot tell of it any more', async () => {
  const lift = mapped('lift', 'Karbahn', [beside(-2000, 900), beside(-400, 900)]);
  const feats = [lift];
  const { reading, state } = openEditor(feats);
  await reading.paintDone(stroke([-2500, 0], [-60, 40]), 100);
  await reading.paintDone([beside(-2300), beside(-2010, 900), beside(-410, 900)], 60, 0, 'B');
  const vid = brushVariant(state.doc, 'B')?.id;
  expect(told(state.doc, vid)).toEqual(['skin', 'lift Karbahn']);
  feats.length = 0;
  await reading.paintDone([beside(-400, 900), beside(-1500, 1500)], 60, 0, 'B');
  expect(told(state.doc, vid)).toEqual(['skin', 'lift Karbahn', 'ski']);
});

test('a variant that is painted while the main line is chosen is read at once', async () => {
  const { reading, state } = openEditor();
  await reading.paintDone(stroke([-2500, 0], [-60, 40]), 100);
  const aside = [beside(-2200), beside(-1700, 700), beside(-1000, 700), beside(-500, 20)];
  await reading.paintDone(aside, 100, 0, 'B');
  expect(state.vid).toBe('main');
  expect(told(state.doc, brushVariant(state.doc, 'B')?.id)).toEqual(['skin']);
  expect(reading.isBehind).toBe(false);
});

test('a bend whose reading was given up is read when the tour is taken up again', async () => {
  const { reading, state } = openEditor();
  await reading.paintDone(stroke([-2500, 0], [-60, 40]), 150);
  addWaypoint(state.doc, { at: beside(-1500), to: beside(-1500, 300) });
  void reading.rebuild('main', [legs(state.doc)[0].id]);
  reading.cancel();
  replaceTour(state, { doc: structuredClone(state.doc) });
  expect(reading.isBehind).toBe(true);
  await reading.rebuildStale();
  const awayM = legs(state.doc)[0].geometry.coordinates.map((at) =>
    metresApart(at, beside(-1500, 300)),
  );
  expect(Math.min(...awayM)).toBeLessThan(20);
  expect(reading.isBehind).toBe(false);
});

test('a bend comes and goes with its waypoint, and the way down from the summit stays', async () => {
  const { reading, state } = openEditor();
  await reading.paintDone(stroke([-2500, 0], [-60, 40]), 150);
  await reading.paintDone(stroke([100, 0], [2200, 300]), 150);
  const lines = () => legs(state.doc).map(({ geometry }) => geometry.coordinates);
  const [, down] = lines();
  const waypoint = addWaypoint(state.doc, { at: beside(-1500), to: beside(-1500, 300) });
  const awayM = () => Math.min(...lines()[0].map((at) => metresApart(at, waypoint.to)));
  await reading.rebuild('main', [legs(state.doc)[0].id]);
  expect(awayM()).toBeLessThan(20);
  const touched = legsThrough(state.doc, waypoint);
  removeWaypoint(state.doc, waypoint.id);
  await reading.rebuild('main', touched);
  expect(awayM()).toBeGreaterThan(200);
  expect(lines().slice(1)).toEqual([down]);
});

test.each([
  ['with nothing beside it', []],
  ['beside the way up', [stroke([-2400, -80], [-50, -80], 0)]],
])('the way between two strokes is bent like the painted one, %s', async (_, before) => {
  const { reading, state } = openEditor();
  const down = [stroke([-60, 0], [-900, 0], 0), stroke([-1500, 0], [-2300, 0], 0)];
  for (const path of [...before, ...down]) await reading.paintDone(path, 60);
  const waypoint = addWaypoint(state.doc, { at: beside(-1200), to: beside(-1200, 240) });
  await reading.rebuild('main', [legs(state.doc).at(-1)!.id]);
  expect(missedM(state.doc, waypoint.to)).toBeLessThan(20);
  expect(waypoints(state.doc)).toEqual([waypoint]);
});

test('a way that was bent far from its paint is bent again there', async () => {
  const { reading, state } = openEditor();
  await reading.paintDone(stroke([-2500, 0], [-60, 0], 0), 80);
  const bends = [
    { at: beside(-1300), to: beside(-1300, 250) },
    { at: beside(-1150, 145), to: beside(-1100, 400) },
  ];
  for (const bend of bends) {
    addWaypoint(state.doc, bend);
    await reading.rebuild('main', [legs(state.doc)[0].id]);
  }
  expect(waypoints(state.doc)).toHaveLength(2);
  for (const { to } of bends) expect(missedM(state.doc, to)).toBeLessThan(20);
});

test.each<[string, ...Record<'from' | 'to', Place>[]]>([
  [
    'to both sides',
    { from: [-1300, 0], to: [-1300, 300] },
    { from: [-2000, 100], to: [-2000, -100] },
  ],
  [
    'aslant, and again within that bend',
    { from: [-1287, 38], to: [-1550, 200] },
    { from: [-1399, 146], to: [-1400, 320] },
  ],
  [
    'twice, and again between the two',
    { from: [-700, 0], to: [-700, 250] },
    { from: [-1600, 0], to: [-1600, 250] },
    { from: [-1200, 100], to: [-1200, 300] },
  ],
])('a way up that is bent %s does not turn back for its circles', async (_, ...bends) => {
  const { drag, reading, state } = openEditor();
  await reading.paintDone([beside(-2500), beside(-60)], 60);
  for (const { from, to } of bends) await drag(legs(state.doc)[0], from, to);
  expect(told(state.doc)).toEqual(['skin']);
  for (const { to } of waypoints(state.doc)) expect(missedM(state.doc, to)).toBeLessThan(20);
  expect(metresAlong(legs(state.doc)[0].geometry.coordinates).at(-1)).toBeLessThan(2900);
});

test('a bend on one side of a turn leaves what an older one has made of both', async () => {
  const { drag, reading, state } = openEditor();
  await reading.paintDone([beside(-200), beside(-2200)], 60);
  await reading.paintDone([beside(-2200), beside(-300, 900)], 60);
  await drag(legs(state.doc)[0], [-2100, 0], [-2150, -200]);
  await drag(legs(state.doc)[0], [-1000, 0], [-1000, -150]);
  expect(told(state.doc)).toEqual(['ski', 'skin']);
  for (const { to } of waypoints(state.doc)) expect(missedM(state.doc, to)).toBeLessThan(20);
});

test('a tour keeps its top where a bend below it is moved on, and stopped by a newer circle', async () => {
  const { drag, reading, state } = drawingEditor();
  await reading.paintDone([beside(-2500, -20), beside(-100, -20)], 60);
  await reading.paintDone([beside(-100, 20), beside(-2500, 20)], 60);
  await drag(legs(state.doc)[0], [-600, -20], [-600, -280]);
  await drag(legs(state.doc)[0], [-490, -240], [-470, -300]);
  const [bend] = waypoints(state.doc);
  await drag(legs(state.doc)[0], [-600, -280], [-600, -320], bend);
  expect(missedM(state.doc, beside(-100, -20))).toBeLessThan(100); // the first bend cuts its corner
});

test('a bend stays one when the bend that it was made from goes', async () => {
  const { drag, reading, state } = openEditor();
  await reading.paintDone([beside(-2500), beside(-10)], 60);
  const down = [beside(-10, 20), beside(-700, 500), beside(-1500, 600), beside(-2400, 500)];
  await reading.paintDone(down, 60);
  const lengthM = () =>
    legs(state.doc).reduce((m, leg) => m + metresAlong(leg.geometry.coordinates).at(-1)!, 0);
  const before = lengthM();
  await drag(legs(state.doc)[1], [-770, 461], [-770, 348]);
  await drag(legs(state.doc)[1], [-1472, 391], [-1472, 297]);
  while (waypoints(state.doc).length) {
    const [oldest] = waypoints(state.doc);
    const touched = legsThrough(state.doc, oldest);
    removeWaypoint(state.doc, oldest.id);
    await reading.rebuild('main', touched);
    expect(told(state.doc)).toEqual(['skin', 'ski']);
    expect(Math.abs(lengthM() - before)).toBeLessThan(150);
  }
});

test('a circle that was set on a bend is reached without a detour when the bend goes', async () => {
  const { drag, reading, state } = openEditor();
  await reading.paintDone([beside(-2500), beside(-60)], 60);
  await drag(legs(state.doc)[0], [-1300, 0], [-1300, 300]);
  const [bend] = waypoints(state.doc);
  const line = legs(state.doc)[0].geometry.coordinates;
  addWaypoint(state.doc, { at: project(line, beside(-1150, 300))!.at });
  const touched = legsThrough(state.doc, bend);
  removeWaypoint(state.doc, bend.id);
  await reading.rebuild('main', touched);
  expect(told(state.doc)).toEqual(['skin']);
  expect(metresAlong(legs(state.doc)[0].geometry.coordinates).at(-1)).toBeLessThan(3100);
});

test('a way up that is dropped on the way down shares no more than that place with it', async () => {
  const { drag, reading, state } = openEditor();
  await reading.paintDone([beside(-2500), beside(-60)], 60);
  const down = [beside(-60, 60), beside(-700, 400), beside(-1500, 400), beside(-2400, 300)];
  await reading.paintDone(down, 60);
  await drag(legs(state.doc)[0], [-1287, 38], [-1300, 348]);
  const [shared] = waypoints(state.doc);
  const isThere = () => legs(state.doc).map((leg) => runsThrough(leg, shared));
  expect(isThere()).toEqual([true, true]);
  await drag(legs(state.doc)[1], [-1300, 348], [-1300, 600]);
  expect(isThere()).toEqual([true, false]);
  await drag(legs(state.doc)[1], [-1300, 600], [-1300, 348]);
  const touched = legsThrough(state.doc, shared);
  removeWaypoint(state.doc, shared.id);
  await reading.rebuild('main', touched);
  expect(isThere()).toEqual([false, true]);
});

test.each<[string, Mode]>([
  ['that may be read again', 'skin'],
  ['that a person has settled', 'boot'],
])('the way down does not go back for a circle beside a way up %s', async (_, mode) => {
  const { reading, state } = openEditor();
  await reading.paintDone(stroke([-2500, 0], [-60, 0], 0), 80);
  addWaypoint(state.doc, { at: beside(-2000), to: beside(-2000, 100) });
  legs(state.doc)[0].properties.mode = mode;
  await reading.paintDone(stroke([0, 60], [0, 2400], 0), 80);
  expect(told(state.doc)).toEqual([mode, 'ski']);
});

test('a tour begins where its start was dragged, as long as the circle is there', async () => {
  const { reading, state } = openEditor();
  await reading.paintDone(stroke([-2500, 0], [-60, 0], 0), 80);
  const waypoint = addWaypoint(state.doc, { at: beside(-2500) });
  const begins = async (at: LonLat) => {
    await reading.rebuild('main', [legs(state.doc)[0].id]);
    expect(told(state.doc)).toEqual(['skin']);
    expect(metresApart(legs(state.doc)[0].geometry.coordinates[0], at)).toBeLessThan(2);
  };
  for (const to of [beside(-2500, 250), beside(-2500, -100), beside(-2900)]) {
    waypoint.to = to;
    delete waypoint.span;
    await begins(to);
  }
  removeWaypoint(state.doc, waypoint.id);
  await begins(beside(-2500));
});

test('a tour whose start was dragged to another valley does not go back when it is moved on', async () => {
  const { drag, reading, state } = openEditor();
  await reading.paintDone([beside(-4000), beside(-60)], 60);
  await drag(legs(state.doc)[0], [-4000, 0], [-4000, 1500]);
  await drag(legs(state.doc)[0], [-4000, 1500], [-4000, 1700], waypoints(state.doc)[0]);
  expect(missedM(state.doc, beside(-4000, 1700))).toBeLessThan(2);
  expect(missedM(state.doc, beside(-4000))).toBeGreaterThan(500);
});

test.each([
  ['begins', [beside(-2500), beside(-100)], 'skin', 0],
  ['ends', [beside(-100), beside(-2500)], 'ski', -1],
] as const)('a tour %s where its bus stop was dragged', async (_, line, mode, end) => {
  const [lon, lat] = beside(-2460, 40);
  const { drag, reading, state } = openEditor([], [], [{ kind: 'bus', name: 'Kar', lon, lat }]);
  await reading.paintDone(line, 60);
  const tip = () => legs(state.doc).at(end)!.geometry.coordinates.at(end)!;
  expect(metresApart(tip(), [lon, lat])).toBeLessThan(2);
  await drag(legs(state.doc).at(end)!, [-2445, 40], [-2400, 300]);
  expect(told(state.doc)).toEqual([mode]);
  expect(metresApart(tip(), beside(-2400, 300))).toBeLessThan(20);
});

const track = (line: readonly LonLat[]) =>
  ({
    ...lonsAndLats(line),
    id: 1,
    name: '',
    cls: 'track',
    group: 'track',
    sac: 0,
  }) as unknown as NearRoad;
const VALLEY_ROAD = track([beside(-3500, 5), beside(-600, 8)]);

test.each([
  ['up its road', [-1400, 10], 'start', 1370],
  ['to a car park aside', [-2460, -600], 'start', 2700],
  ['past the next stop', [-2300, 0], 'start', 2280],
  ['onto another stop', [-2450, 700], 'bus', 2760],
] as const)(
  'a tour whose start is dragged %s begins there, and at its stop once it is back or its circle gone',
  async (_, [north, east], kind, lengthM) => {
    const [first, ...others] = [beside(-2460, 40), beside(-2350, -40), beside(-2450, 700)];
    const stops = [first, ...others].map(([lon, lat]) => ({ kind: 'bus', name: 'Kar', lon, lat }));
    const { drag, reading, state } = drawingEditor({ roads: [VALLEY_ROAD], stops });
    await reading.paintDone([beside(-2500), beside(-100)], 60);
    const begins = () => {
      const way = legs(state.doc);
      const node = nodes(state.doc).find(({ id }) => id === way[0].properties.from)!;
      const { coordinates } = node.geometry;
      const lengthM = Math.round(metresAlong(pointsAlong(way)).at(-1)!);
      return [node.properties.kind, coordinates, lengthM, told(state.doc)] as const;
    };
    const before = begins();
    expect(before.slice(0, 2)).toEqual(['bus', rounded(first)]);
    await drag(legs(state.doc)[0], [-2460, 40], [north, east]);
    const [now, at, nowM] = begins();
    expect([now, metresApart(at, beside(north, east)) < 15]).toEqual([kind, true]);
    expect(Math.abs(nowM - lengthM)).toBeLessThan(60);
    const [circle] = waypoints(state.doc);
    await drag(legs(state.doc)[0], [north, east], [-2460, 40], circle);
    expect(begins()).toEqual(before);
    await drag(legs(state.doc)[0], [-2460, 40], [north, east], circle);
    const touched = legsThrough(state.doc, circle);
    removeWaypoint(state.doc, circle.id);
    await reading.rebuild('main', touched);
    expect(begins()).toEqual(before);
  },
);

test('a round tour still ends at the stop that its start was dragged away from', async () => {
  const [lon, lat] = beside(-2500, 10);
  const { drag, reading, state } = openEditor([], [], [{ kind: 'bus', name: 'Kar', lon, lat }]);
  await reading.paintDone([beside(-2500), beside(-1300, -300), beside(-60)], 60);
  await reading.paintDone([beside(-60), beside(-1300, 500), beside(-2500)], 60);
  await drag(legs(state.doc)[0], [-2500, 10], [-2300, -400]);
  const way = legs(state.doc);
  const kinds = [way[0].properties.from, way.at(-1)!.properties.to].map((end) => {
    return nodes(state.doc).find(({ id }) => id === end)!.properties.kind;
  });
  expect(kinds).toEqual(['start', 'bus']);
  await drag(way[0], [-1200, -280], [-1200, -500]);
  expect(legs(state.doc).at(-1)!.properties.to).toBe(way.at(-1)!.properties.to);
});

const named = (kind: string, [lon, lat]: LonLat) => ({ kind, name: 'Kar', lon, lat });
const CAR_PARK = beside(-2500);
const HOME_RUN = mapped('run', 'Karabfahrt', [beside(-1300, 600), beside(-2410, 53)]);
const HOMEWARD = beside(-2390, 60);

test.each<[string, Parameters<typeof drawingEditor>[0], LonLat, string]>([
  ['past a hut', { huts: [named('hut', HOMEWARD)] }, CAR_PARK, 'start'],
  ['past a bus stop', { stops: [named('bus', HOMEWARD)] }, CAR_PARK, 'start'],
  [
    'to a stop on its way out',
    { stops: [named('bus', beside(-2390, -40))] },
    beside(-2390, -40),
    'bus',
  ],
  [
    'to its stop, and not to the hut behind it',
    { stops: [named('bus', beside(-2460, 10))], huts: [named('hut', beside(-2525, -20))] },
    beside(-2460, 10),
    'bus',
  ],
  ['from the end of a piste', { feats: [HOME_RUN] }, CAR_PARK, 'start'],
])('a round tour comes home %s', async (_, world, at, kind) => {
  const { reading, state } = drawingEditor(world);
  await reading.paintDone([CAR_PARK, beside(-1300, -400), beside(-100)], 60);
  await reading.paintDone([beside(-100), beside(-1300, 600), beside(-2500, 15)], 60);
  const way = legs(state.doc);
  const begin = nodes(state.doc).find(({ id }) => id === way[0].properties.from)!;
  expect(begin.properties.kind).toBe(kind);
  for (const end of [begin.geometry.coordinates, pointsAlong(way).at(-1)!]) {
    expect(metresApart(end, at)).toBeLessThan(20);
  }
});

test.each<[string, LonLat, [Place, Place] | null]>([
  ['behind the stop of a round tour', beside(-2525, -20), null],
  [
    'beyond the place to which its end was dragged',
    beside(-2000, 850),
    [
      [-2500, 15],
      [-2000, 800],
    ],
  ],
])('a tour makes no detour to a hut %s', async (_, hut, dragged) => {
  const { drag, reading, state } = drawingEditor({
    stops: [named('bus', beside(-2460, 10))],
    huts: [named('hut', hut)],
  });
  await reading.paintDone([CAR_PARK, beside(-1300, -400), beside(-100)], 60);
  await reading.paintDone([beside(-100), beside(-1300, 600), beside(-2500, 15)], 60);
  if (dragged) await drag(legs(state.doc).at(-1)!, ...dragged);
  expect(missedM(state.doc, hut)).toBeGreaterThan(40);
});

test.each<[string, LineFeature, LonLat[], LonLat]>([
  [
    'down a piste to a bus stop below it ends there',
    mapped('run', 'Karabfahrt', [beside(-1000), beside(-2400)]),
    [beside(-500), beside(-2500)],
    beside(-2500, 10),
  ],
  [
    'by a lift from a bus stop does not go back to it',
    mapped('lift', 'Karbahn', [beside(-2500), beside(-2000)]),
    [beside(-2510), beside(-2000), beside(-1900)],
    beside(-1900),
  ],
])('a tour %s', async (_, line, paint, end) => {
  const { reading, state } = openEditor([line], [], [named('bus', beside(-2500, 10))]);
  await reading.paintDone(paint, 400);
  expect(metresApart(pointsAlong(legs(state.doc)).at(-1)!, end)).toBeLessThan(2);
});

test.each([
  ['over open ground', []],
  ['beside a road', [track([beside(-1100), beside(-800, 1000)])]],
])(
  'a tour that is painted on %s keeps its end, though the wide strokes touch',
  async (_, roads) => {
    const { reading, state } = drawingEditor({ roads });
    const end = beside(-900, 900);
    await reading.paintDone([beside(-2500, -900), beside(-1300, -600), end], 300);
    const drawn = pointsAlong(legs(state.doc));
    await reading.paintDone([beside(-890, 910), beside(-600, 900), beside(-700)], 300);
    const way = pointsAlong(legs(state.doc));
    expect(Math.max(...drawn.map((at) => project(way, at)!.d))).toBeLessThan(20);
  },
);

test('paint that goes on from a summit does not go back to where the hand had come to rest', async () => {
  const { reading, state } = openEditor();
  await reading.paintDone([beside(-2500), beside(90)], 300);
  await reading.paintDone([beside(5, 5), beside(-300, 1800)], 300);
  expect(metresAlong(pointsAlong(legs(state.doc))).at(-1)).toBeLessThan(4700);
});

test('paint goes on from where the end was dragged to, and no longer to where it was', async () => {
  const { drag, reading, state } = openEditor();
  await reading.paintDone([beside(-2500), beside(-100)], 60);
  await drag(legs(state.doc)[0], [-100, 0], [-1000, 300]);
  await reading.paintDone([beside(-1000, 300), beside(-1000, 1300)], 60);
  expect(metresAlong(pointsAlong(legs(state.doc))).at(-1)).toBeLessThan(2700);
});

test('a route that was dragged back beside its road does not take that twice after the next drag', async () => {
  const { drag, reading, state } = drawingEditor({ roads: [VALLEY_ROAD] });
  await reading.paintDone([beside(-2500), beside(-100)], 60);
  await drag(legs(state.doc).at(-1)!, [-600, 8], [-2000, 400]);
  const before = legs(state.doc).map(({ properties }) => properties.mode);
  await drag(legs(state.doc).at(-1)!, [-100, 0], [-100, -200]);
  expect(legs(state.doc).map(({ properties }) => properties.mode)).toEqual(before);
});

test('a tour still goes to its nameless top after its way down was dragged aside below it', async () => {
  const { drag, reading, state } = openEditor();
  await reading.paintDone([beside(-2500, -30), beside(-300, -20)], 60);
  await reading.paintDone([beside(-300, 20), beside(-2500, 30)], 60);
  await drag(legs(state.doc).at(-1)!, [-480, 25], [-560, 90]);
  const line = pointsAlong(legs(state.doc));
  expect(project(line, beside(-300))!.d).toBeLessThan(30);
});

test.each([-1350, -2200])(
  'a route that is put back on its road at %i m still leaves it where it was dragged off',
  async (north) => {
    const { drag, reading, state } = drawingEditor({ roads: [VALLEY_ROAD] });
    await reading.paintDone([beside(-2500), beside(-100)], 60);
    await drag(legs(state.doc)[0], [-1800, 6], [-1800, 250]);
    await drag(legs(state.doc)[0], [north, 60], [north, 8]);
    const line = pointsAlong(legs(state.doc));
    const awayM = waypoints(state.doc).map(({ to }) => project(line, to)!.d);
    expect(Math.max(...awayM)).toBeLessThan(15);
  },
);

const OLD_START = beside(-3500, 1200);
test.each<[string, Partial<TourWaypoint>]>([
  ['onto a road', { road: { id: 1, name: '' } }],
  ['twice', { span: { r: 60, back: 0, fwd: 1600, bands: [[OLD_START, beside(-2500, 6)]] } }],
])(
  'an older tour whose start was dragged %s stays as it is when another part is dragged',
  async (_, kept) => {
    const { drag, reading, state } = openEditor();
    await reading.paintDone([beside(-2500), beside(-1300, -300), beside(-60)], 60);
    await reading.paintDone([beside(-60), beside(-1300, 500), beside(-2500)], 60);
    await drag(legs(state.doc)[0], [-2500, 0], [-3500, 1200]);
    const [circle] = waypoints(state.doc);
    delete circle.span;
    Object.assign(circle, kept);
    const metres = () => metresAlong(pointsAlong(legs(state.doc))).at(-1)!;
    const before = metres();
    await drag(legs(state.doc)[0], [-700, -150], [-700, -250]);
    expect(metresApart(pointsAlong(legs(state.doc))[0], OLD_START)).toBeLessThan(5);
    expect(Math.abs(metres() - before)).toBeLessThan(300);
  },
);

test('a start that is dropped farther along the tour takes the circles before it away', async () => {
  const { drag, reading, state } = openEditor();
  await reading.paintDone([beside(-2500), beside(-60)], 60);
  await drag(legs(state.doc)[0], [-2000, 0], [-2000, 150]);
  await drag(legs(state.doc)[0], [-700, 0], [-700, 100]);
  await drag(legs(state.doc)[0], [-2500, 0], [-1300, 0]);
  expect(waypoints(state.doc).map(({ id }) => id)).toEqual(['w2', 'w1']);
  expect(told(state.doc)).toEqual(['skin']);
  expect(metresAlong(legs(state.doc)[0].geometry.coordinates).at(-1)).toBeLessThan(1400);
});

test.each<[string, (editor: ReturnType<typeof openEditor>) => Promise<void>, boolean]>([
  [
    'moves along with the main line',
    async ({ reading, state }) => {
      addWaypoint(state.doc, { at: beside(-2200), to: beside(-2200, -200) });
      await reading.rebuild('main', [legs(state.doc, 'main')[0].id]);
    },
    false,
  ],
  [
    'stays while only the end of the main line is another',
    ({ reading }) => reading.paintDone(stroke([2300, 300], [3500, 300]), 100),
    true,
  ],
])('a variant %s', async (_, change, stays) => {
  const editor = openEditor();
  const { reading, state } = editor;
  await reading.paintDone(stroke([-2500, 0], [-60, 40]), 100);
  await reading.paintDone(stroke([100, 0], [2200, 300]), 100);
  state.brush = 'B';
  const aside = [beside(-1200), beside(-1000, 700), beside(-600, 700), beside(-300, 20)];
  await reading.paintDone(aside, 100, 0, 'B');
  const own = () => legs(state.doc, state.vid);
  const before = own();
  await change(editor);
  expect(JSON.stringify(own()) === JSON.stringify(before)).toBe(stays);
  const { from } = variant(state.doc, state.vid)!;
  const node = nodes(state.doc).find(({ id }) => id === from)!;
  expect(own()[0].geometry.coordinates[0]).toEqual(node.geometry.coordinates);
  expect(validate(state.doc)).toEqual([]);
});

test('a variant keeps both ends where the main line is dragged away from under them', async () => {
  const { drag, reading, state } = openEditor();
  await reading.paintDone([beside(-2500), beside(-60)], 60);
  const aside = [beside(-1450), beside(-1300, 500), beside(-600, 500), beside(-300, 10)];
  await reading.paintDone(aside, 60, 0, 'B');
  const { id } = brushVariant(state.doc, 'B')!;
  for (const north of [-1450, -300]) {
    await drag(legs(state.doc, 'main')[0], [north, 0], [north, -90]);
    await reading.rebuild(id);
  }
  const { from, to } = variant(state.doc, id)!;
  expect([from, to]).toEqual([expect.any(String), expect.any(String)]);
  expect(path(state.doc, id)[0].properties.from).toBe(legs(state.doc, 'main')[0].properties.from);

  variant(state.doc, id)!.returns = false;
  await reading.rebuild(id);
  expect(variant(state.doc, id)).toMatchObject({ from: expect.any(String), to: null });
});

test('a way found on the drawn ground is searched anew once the terrain itself has come', async () => {
  const { state, ...editor } = openEditor();
  let standIns = 1;
  const terrain = { ...editor.terrain, standIns: () => standIns };
  const reading = createReading({ ...editor, state, terrain });
  state.active = true;
  await reading.paintDone(stroke([-2500, 0], [-60, 40]), 150);
  const { rebuilt } = state.doc.velmora;
  await editor.runtime.advance(60_000);
  expect(state.doc.velmora.rebuilt).toBe(rebuilt);
  standIns = 0;
  await editor.runtime.advance(60_000);
  await vi.waitFor(() => expect(state.doc.velmora.rebuilt).not.toBe(rebuilt));
  expect(editor.toasts).toHaveLength(1);
});

test.each<[string, Place, boolean]>([
  ['at the hut where it turns back', [-1400, 20], true],
  ['at its end', [-2960, 30], false],
  ['far from it', [-1400, 900], false],
])(
  'paint that sets out %s goes on from the end of a mapped tour up and down',
  async (_, begin, isTold) => {
    const { reading, rooms, state } = openEditor();
    const told: string[] = [];
    const announce = (key: string) => void told.push(key);
    Object.assign(rooms, { panel: { announce, busy() {} } });
    const up = [beside(-3000), beside(-1400)];
    addLeg(state.doc, { coords: up, mode: 'skin' });
    const { to: from } = legs(state.doc)[0].properties;
    addLeg(state.doc, { coords: up.toReversed(), mode: 'ski', from });

    const line = [beside(...begin), beside(-500, 300)];
    await reading.paintDone(line, 60);
    expect(metresApart(legs(state.doc)[2].geometry.coordinates[0], up[0])).toBeLessThan(1);
    expect(told.includes('up again')).toBe(isTold);
    if (!isTold) return;

    // As the page then advises.
    rooms.history.undo();
    await reading.paintDone(line, 60, 0, 'B');
    expect(
      path(state.doc, brushVariant(state.doc, 'B')!.id).map(({ properties }) => properties.mode),
    ).toEqual(['skin', 'skin']);
  },
);

test('the mode that a person chose stays, and the strokes before it are settled', async () => {
  const { reading, state } = openEditor();
  await reading.paintDone(stroke([-2500, 0], [-60, 40]), 150);
  legs(state.doc)[0].properties.mode = 'boot';
  await reading.paintDone(stroke([100, 0], [2200, 300]), 150);
  expect(told(state.doc)).toEqual(['boot', 'ski']);
});
