/*
 * Checks how raw network records become table rows and page models, without drawing anything.
 * Small builders make rows in the column order of the tour table, and `graphRows` turns them into
 * `ROWS`, which the tests below share and so must not change. Place entries and connections then
 * go through `placeModel` and `connectionModel`, and the expectations look at names, order,
 * direction and folding. The made-up records are partly broken on purpose, since outside data may
 * lack fields.
 */
import { expect, test } from 'vitest';
import { graphRows, TOUR_FIELDS } from './graph-rows.ts';
import {
  connectionModel,
  type PageModel,
  placeModel,
  type ReachRow,
  type Section,
} from './place-model.ts';

/**
 * Cells left out become null, except the position: an explicit `lon: null` overrides the 11 here,
 * which is how the row `nowhere` gets no place on the map.
 */
const row = (cells: Partial<Record<(typeof TOUR_FIELDS)[number], unknown>>) => {
  const known: Readonly<Record<string, unknown>> = { lon: 11, lat: 47, ...cells };
  return TOUR_FIELDS.map((name) => known[name] ?? null);
};
const place = (id: string, name: string, ele = 0) =>
  row({ id, kind: id.split(':')[0], name, ele, terms: name.toLowerCase() });
const tour = (id: string, start: string, via: unknown, dest: string) =>
  row({ id, kind: 'tour', name: `Tour ${id}`, start, via, dest, asc: 900, len: 5000 });

/**
 * Besides good rows it holds a `via` that is no list, a tour with no name, a row without longitude
 * and an item that is no row.
 */
const ROWS = graphRows({
  items: [
    place('hut:n1', 'Low hut', 2000),
    place('summit:n2', 'High top', 3100),
    place('parking:n3', 'Road end'),
    tour('a', 'parking:n3', ['hut:n1'], 'summit:n2'),
    tour('b', 'summit:n2', 'none', 'hut:n1'),
    row({ id: 'unnamed', kind: 'tour', start: 'parking:n3', dest: 'summit:n2' }),
    row({ id: 'nowhere', lon: null }),
    'cut off',
  ],
});

/**
 * The cast hides a missing section: with a key the model lacks, the result is undefined and the
 * test fails where it is read.
 */
const sectionOf = <Key extends Section['key']>({ sections }: PageModel, key: Key) =>
  sections.find((section) => section.key === key) as Extract<Section, { key: Key }>;

test('reads the table of a region, with or without the names of its columns', () => {
  expect([...ROWS.places.keys()]).toEqual(['hut:n1', 'summit:n2', 'parking:n3']);
  expect(ROWS.tours.get('a')).toMatchObject({ from: 'Road end', to: 'High top', asc: 900 });
  expect(ROWS.tours.get('b')?.via).toEqual([]);
  expect(ROWS.tours.get('unnamed')?.name).toBe('Road end – High top');
  const short = graphRows({ fields: ['lat', 'lon', 'id'], items: [[47, 11, 'pass:x']] });
  expect(short.placeRows).toMatchObject([{ id: 'pass:x', kind: 'place', name: '', ele: 0 }]);
  expect(graphRows(null).placeRows).toEqual([]);
});

test('a hut tells its ways up, where one goes on to, and what the table lacks', () => {
  const way = (id: string, kind: string) => ({ tour: id, kind, len: 4000, asc: 700, nsrc: 2 });
  const ways = [way('a', 'skin'), way('b', 'lift_descent'), way('lost', 'skin')];
  const model = placeModel(
    {
      id: 'hut:n1',
      kind: 'hut',
      reach: [{ id: 'area:1', name: 'Valley', points: [{ id: 'parking:n3', ways }] }, null],
      onward: [
        { dest: 'summit:n2', tours: ['a'] },
        { dest: 'pass:9', name: 'Gap', tours: ['a', 'b'] },
      ],
      passes: [],
    },
    ROWS,
  );
  expect(model).toMatchObject({ name: 'Low hut', ele: 2000, lon: 11 });
  // `passes` is an empty list in the entry, so its section is left out altogether, while the
  // others stay even without rows.
  expect(model.sections.map(({ key, collapsed }) => [key, collapsed])).toEqual([
    ['reach', false],
    ['onward', false],
    ['photos', false],
    ['traverses', true],
  ]);
  // The file lists a, b, lost; ways on skins come first and keep their order, so b moves behind
  // lost.
  const reach = sectionOf(model, 'reach').rows as readonly ReachRow[];
  expect(reach.map(({ tour: { id, missing }, point }) => [id, missing, point.name])).toEqual([
    ['a', undefined, 'Road end'],
    ['lost', true, 'Road end'],
    ['b', undefined, 'Road end'],
  ]);
  // Gap has two tours and High top one, so Gap moves up although the file names it second.
  expect(sectionOf(model, 'onward').rows).toMatchObject([{ name: 'Gap' }, { name: 'High top' }]);
});

// The cases go down the fallbacks: the entry's own name, the table's name, the label of the kind,
// and last the bare id.
test.each([
  [{ id: 'fork:u1', name: 'Hochmoos' }, 'Hochmoos'],
  [{ id: 'hut:n1' }, 'Low hut'],
  [{ id: 'depot:u1' }, 'Ski depot'],
  [{ id: 'u1' }, 'u1'],
])(
  '%j is called %s on its page, on a stretch that begins there and beside others',
  (entry, name) => {
    const { id } = entry;
    const facts = { id: 7, a: id, b: 'pass:9' };
    const stretch = connectionModel(facts, {
      aEntry: entry,
      bEntry: null,
      idx: ROWS,
      connTours: null,
    });
    const beside = placeModel({ id: 'parking:n3', also_here: [entry] }, ROWS);
    const names = [placeModel(entry, ROWS), ...sectionOf(beside, 'also').rows].map(
      (each) => each.name,
    );
    expect([...names, stretch.name]).toEqual([name, name, `${name} → Pass`]);
  },
);

const connection = (a: string, b: string, connTours: unknown = null, flags: unknown = 0) =>
  connectionModel({ id: 7, a, b, flags }, { aEntry: null, bEntry: null, idx: ROWS, connTours });

test('a connection tells the tours over it with their direction, and its ends without ids', () => {
  // Tour a is listed both ways: it keeps its place from `back`, but counts as forward.
  const listed = connection('hut:n1', 'fork:u1', { back: ['a'], fwd: ['b', 'a'] });
  expect(listed.name).toBe('Low hut → junction');
  expect(sectionOf(listed, 'tours').rows.map(({ id, dir }) => [id, dir])).toEqual([
    ['a', 'a-b'],
    ['b', 'a-b'],
  ]);
  // With no lists, the chains of the tours decide: a goes parking, hut, summit and so runs from b
  // to a, while b goes summit to hut.
  const byChain = connection('summit:n2', 'hut:n1');
  expect(sectionOf(byChain, 'tours').rows.map(({ id, dir }) => [id, dir])).toEqual([
    ['a', 'b-a'],
    ['b', 'a-b'],
  ]);
  expect(connection('bus:n9', 'fork:u1').name).toBe('Bus stop → junction');
});

test.each<[unknown, string[]]>([
  [3, ['Network caution on this stretch: see the tour page.']],
  [{ caution: 'Cornices' }, ['Cornices']],
  [2, []],
])('flags %j warn of %j', (flags, texts) => {
  const caution = sectionOf(connection('a', 'b', null, flags), 'caution');
  expect(caution.rows.map(({ text }) => text)).toEqual(texts);
  expect(caution.collapsed).toBe(texts.length === 0);
});

test('photos stand by how well their place is known; unknown references are left out', () => {
  // The key joins `src` and `src_id`. Reference 5 finds a photo and a video, of which the photo
  // counts; 6 finds nothing.
  const photos = { 'camptocamp|5': [{ kind: 'photo', name: 'x.jpg' }, { kind: 'video' }] };
  const media = [
    { src: 'camptocamp', src_id: 5, placement: 'along' },
    { src: 'camptocamp', src_id: 6 },
    { url: 'https://pictures.example/1.jpg', placement: 'own_position' },
    { url: 'https://pictures.example/2.jpg' },
  ];
  const rows = { ...ROWS, photos };
  const { groups } = sectionOf(
    placeModel({ id: 'summit:n2', kind: 'summit', media }, rows),
    'photos',
  );
  expect(groups.map(({ key, photos }) => [key, photos.length])).toEqual([
    ['own_position', 1],
    ['along', 1],
    ['reachable', 1],
  ]);
});
