import { MathUtils } from 'three';
import { expect, test } from 'vitest';
import { addLeg, addNode, joinLegs, removeLeg, splitLeg } from './edit.ts';
import { exampleTour } from './example-tour.ts';
import { toGpx } from './gpx.ts';
import { newRoute, touch } from './new-route.ts';
import { addNote, noteAnchor, notes } from './notes.ts';
import { addStroke, addWaypoint } from './paint.ts';
import { path } from './path.ts';
import { legs } from './read.ts';
import { parse, serialize } from './text.ts';
import { fileName, setTitle, titleIsAuto } from './title.ts';
import { validate } from './validate.ts';
import { normView } from './view.ts';

// biome-ignore lint/suspicious/noExplicitAny: faults are put in where the types allow none
type Loose = any;

test.each<[fault: string, (tour: Loose) => void]>([
  ['the route has no id', ({ velmora }) => (velmora.id = velmora.id.toUpperCase().padEnd(36, 'A'))],
  ['the route has no id', ({ velmora }) => (velmora.id = velmora.id.slice(1))],
  ['titleAuto must be true or false', ({ velmora }) => (velmora.titleAuto = 'no')],
  ['the title is not a text', ({ velmora }) => (velmora.title = 7)],
  ['the description is not a text', ({ velmora }) => (velmora.description = [])],
  ['two features share the id l1', ({ features }) => (features.at(-1).id = 'l1')],
  ['a note has no id', ({ features }) => delete features.at(-1).id],
  ['node n1 has no valid position', ({ features }) => (features[0].geometry.coordinates[1] = 91)],
  ['the name of node n1 is not a text', ({ features }) => (features[0].properties.name = {})],
  ['leg l1 has no valid line', ({ features }) => features[2].geometry.coordinates.splice(1)],
  ['leg l1 has the unknown mode "fly"', ({ features }) => (features[2].properties.mode = 'fly')],
  [
    'leg l1 does not start and end at a node',
    ({ features }) => (features[2].properties.from = 'l2'),
  ],
  ['leg l1 belongs to no variant', ({ features }) => delete features[2].properties.variant],
  ['leg l2 has 2 times for 3 points', ({ features }) => features[4].properties.times.pop()],
  ['leg l2 has 0 times for 3 points', ({ features }) => (features[4].properties.times = 'abc')],
  [
    'leg l2 has a time that is not a number',
    ({ features }) => (features[4].properties.times[1] = '9'),
  ],
  ['"A" is broken between its legs 2 and 3', ({ features }) => delete features[7].properties.break],
  ['stroke 2 has the unknown brush "D"', ({ velmora }) => (velmora.strokes[1].brush = 'D')],
  ['stroke 1 has no valid path', ({ velmora }) => (velmora.strokes[0].path = [[500, 0]])],
  ['stroke 1 has no valid path', ({ velmora }) => (velmora.strokes[0] = null)],
  ['waypoints must be a list', ({ velmora }) => (velmora.waypoints = {})],
  ['a waypoint has no id', ({ velmora }) => velmora.waypoints.unshift(null)],
  ['two waypoints share the id w1', ({ velmora }) => (velmora.waypoints[1].id = 'w1')],
  ['waypoint w2 has no valid position', ({ velmora }) => (velmora.waypoints[1].to = [11])],
  ['waypoint w1 names no lift', ({ velmora }) => (velmora.waypoints[0].lift = { name: 'x' })],
  ['waypoint w1 names no road', ({ velmora }) => (velmora.waypoints[0].road = null)],
  ['waypoint w2 has a broken span', ({ velmora }) => (velmora.waypoints[1].span.r = 0)],
  ['variant "B" leaves from an unknown node', ({ velmora }) => (velmora.variants[1].from = 'n99')],
  ['variant "B" rejoins at an unknown node', ({ velmora }) => (velmora.variants[1].to = 'l1')],
  ['variant "B" has the unknown brush "A"', ({ velmora }) => (velmora.variants[1].brush = 'A')],
  ['variant "C" has the unknown kind "lap"', ({ velmora }) => (velmora.variants[2].kind = 'lap')],
  ['the name of variant 1 is not a text', ({ velmora }) => (velmora.variants[0].name = 1)],
])('%s', (fault, putIn) => {
  const tour = exampleTour();
  putIn(tour);
  expect(validate(tour)).toEqual([fault]);
});

test.each([
  [[], 'not a GeoJSON feature collection'],
  [{ ...exampleTour(), features: null }, 'not a GeoJSON feature collection'],
  [
    { ...exampleTour(), velmora: { schema: 'velmora.route.v2' } },
    'not a velmora.route.v1 document',
  ],
])('what is no tour at all gets one sentence', (document, fault) => {
  expect(validate(document)).toEqual([fault]);
});

test('each leg is read a few times, however many variants there are', () => {
  const readsFor = (count: number) => {
    const tour: Loose = exampleTour();
    let reads = 0;
    for (const feature of tour.features) {
      const get = (members: Loose, name: string) => {
        reads++;
        return members[name];
      };
      feature.properties = new Proxy(feature.properties, { get });
    }
    tour.velmora.variants.push(...Array.from({ length: count }, () => ({ id: 'main', name: 'A' })));
    expect(validate(tour)).toEqual([]);
    return reads;
  };
  expect(readsFor(500)).toBe(readsFor(0));
});

test('a text that is no tour is refused in words for the person', () => {
  expect(() => parse('{')).toThrow('that file is not a Velmora route');
  expect(() => parse('{}')).toThrow('not a GeoJSON feature collection');
});

test('a tour is the same after writing and reading, with all that other programs added', () => {
  const tour = exampleTour();
  const added = { vendor: [1, { deep: null }] };
  Object.assign(tour, { bbox: [11, 46, 12, 47] });
  Object.assign(tour.velmora, added, { title: null });
  Object.assign(tour.velmora.variants[1], added);
  Object.assign(tour.features[2], added);
  Object.assign(tour.features[2].properties!, added);
  for (let i = 0; i < 2; i++) {
    tour.features.unshift({ type: 'Feature', geometry: null, properties: null });
  }
  const text = serialize(tour);
  expect(parse(text)).toEqual(tour);
  expect(serialize(parse(text))).toBe(text);
});

/** Every operation once; what it leaves must still be a tour. */
function useAll(tour: ReturnType<typeof exampleTour>): void {
  toGpx(tour, () => 2000);
  for (const note of notes(tour)) expect(noteAnchor(note)).toHaveLength(2);
  for (const { id } of tour.velmora.variants) path(tour, id);
  fileName(tour);
  titleIsAuto(tour);
  normView(tour.velmora.view);
  touch(tour);
  for (const { id, geometry } of legs(tour)) {
    const [[lonA, latA], [lonB, latB]] = geometry.coordinates;
    const halves = splitLeg(tour, id, 0, [(lonA + lonB) / 2, (latA + latB) / 2]);
    if (id !== 'l2') joinLegs(tour, id, halves!.leg);
  }
  addNode(tour, { lon: 11, lat: 47 });
  addStroke(tour, { path: [[11, 47]], radius: 50 });
  addWaypoint(tour, { at: [11, 47] });
  addNote(tour, {
    coords: [
      [11, 47],
      [11.1, 47],
    ],
  });
  addLeg(tour, {
    coords: [
      [11, 47],
      [11.1, 47],
    ],
    brk: true,
  });
  removeLeg(tour, legs(tour).at(-1)!.id);
  setTitle(tour, 'Piz Palü');
  expect(validate(JSON.parse(serialize(tour)))).toEqual([]);
}

test('2,000 damaged files each end in a sentence or in a tour that can be worked with', () => {
  const whole = serialize(exampleTour())
    .replace(/[\da-f-]{36}/, 'a'.repeat(36))
    .replaceAll(/[\d-]{10}T[\d:]{8}Z/g, '2027-01-20T09:00:00Z');
  let seed = 1;
  const below = (count: number) => Math.floor(MathUtils.seededRandom(seed++) * count);
  const odd: unknown[] = [null, 0, -1e9, '', 'x', [], {}, [[]], true, { toString: 0, valueOf: 0 }];

  /** One character more, less or other, or the end missing. */
  function damageText(): string {
    const at = below(whole.length);
    const sign = whole[below(whole.length)];
    return [
      whole.slice(0, at),
      whole.slice(0, at) + whole.slice(at + 1),
      whole.slice(0, at) + sign + whole.slice(at),
      whole.slice(0, at) + sign + whole.slice(at + 1),
    ][below(4)];
  }

  /** One member anywhere gone, given twice, or of another kind. */
  function damageMember(): string {
    const holders: Loose[] = [];
    const file = JSON.parse(whole, (_, value) => {
      if (typeof value === 'object' && value) holders.push(value);
      return value;
    });
    const holder = holders[below(holders.length)];
    const keys = Object.keys(holder);
    const key = keys[below(keys.length)];
    const action = below(4);
    if (action === 0) delete holder[key];
    else if (action === 1 && Array.isArray(holder)) holder.push(holder[Number(key)]);
    else holder[key] = odd[below(odd.length)];
    return JSON.stringify(file);
  }

  let usable = 0;
  for (let i = 0; i < 2000; i++) {
    const text = i % 4 ? damageMember() : damageText();
    let tour: ReturnType<typeof exampleTour>;
    try {
      tour = parse(text);
    } catch (error) {
      expect(error, text).toMatchObject({
        name: 'Error',
        message: expect.stringMatching(/\w+ \w+/),
      });
      continue;
    }
    usable++;
    expect(tour).toEqual(JSON.parse(text));
    try {
      useAll(tour);
    } catch (error) {
      throw new Error(`${text} broke`, { cause: error });
    }
  }
  expect(usable).toBeGreaterThan(200);
  expect(usable).toBeLessThan(1800);
});

test('a new tour is sound and waits to be named', () => {
  const tour = newRoute();
  expect([validate(tour), titleIsAuto(tour)]).toEqual([[], true]);
  expect(tour.velmora).toMatchObject({ rev: 1, updated: tour.velmora.created });
});
