import { Scene } from 'three';
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { Frame } from '../../geo/frame.ts';
import { REGIONS, type RegionId } from '../../geo/regions.ts';
import type { PositionFix } from '../../map/follow/position-fix.ts';
import { noLabels } from '../../map/map-alone.ts';
import type { LabelItem } from '../../map/ports/labels.ts';
import type { ShellContext } from '../shell-context.ts';
import { shellNews } from '../shell-news.ts';
import { createCoverage, kmToCell } from './coverage.ts';
import { watchLeave } from './leave.ts';
import { createLocate } from './locate.ts';
import { createMeMarker } from './me-marker.ts';
import { createPosition } from './position.ts';

/** One forecast cell in each range. */
const terrainIndex = { coarse: { E0111_N0469: { bytes: 1 }, W0001_N0427: { bytes: 1 } } };
const ALPS = { lon: 11.15, lat: 46.95, acc: 12 } as PositionFix;
const PYRENEES = { lon: -0.05, lat: 42.75, acc: 12 } as PositionFix;

function setUp(region: RegionId = 'alps', address = '') {
  const asked: string[] = [];
  const note =
    (name: string) =>
    (...values: unknown[]) =>
      void asked.push([name, ...values].join(' '));
  const S = {
    terrainIndex,
    region: REGIONS[region],
    frame: new Frame(REGIONS[region].frame),
    ts: {},
    cells: [{}],
    ovLandGen: 0,
    exag: 1,
  };
  let viewD = 40_000;
  let departures = 0;
  const classes = new Set<string>();
  const classList = {
    add: (name: string) => classes.add(name),
    remove: (name: string) => classes.delete(name),
  };
  const ctx = {
    S,
    q: new URLSearchParams(address),
    $: () => ({ classList, addEventListener: () => {} }),
    env: { toast: note('toast'), labels: noLabels(), reportingMap: () => false },
    map: {
      scene: new Scene(),
      departures: () => departures,
      viewDistance: () => viewD,
      flyTo: (lon: number, lat: number, { dist }: { dist: number }) =>
        asked.push(`fly ${lon} ${lat} from ${dist}`),
      cameraPose: () => ({ lon: 11.1, lat: 46.95, d: viewD }),
      poke: () => {},
      pokeLabels: () => {},
      // East is up, and the map leans by 60 degrees.
      projectPoint: (x: number, _: number, z: number) => ({ x: z, y: x / 2, z: 0 }),
    },
    news: shellNews(),
    switchRegion: vi.fn(async (id: RegionId) => {
      asked.push(`switch ${id}`);
      S.region = REGIONS[id];
      S.frame = new Frame(REGIONS[id].frame);
    }),
  };
  const fixes: { resolve(fix: PositionFix): void; reject(error: object): void }[] = [];
  const locate = createLocate(ctx as unknown as ShellContext, {
    coverage: createCoverage(S),
    marker: { dropMeMarker: () => void asked.push('dot') },
    landAt: async (_lon, _lat, { region }) => void asked.push(`land in ${region}`),
    onFix: () => {},
    getFix: () => new Promise((resolve, reject) => fixes.push({ resolve, reject })),
  });
  return {
    ctx,
    S,
    asked,
    classes,
    fixes,
    locate,
    look: (d: number) => void (viewD = d),
    depart: () => void departures++,
  };
}

beforeEach(() => {
  for (const name of ['innerWidth', 'innerHeight']) vi.stubGlobal(name, 500);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

test('a cell belongs to the range that it lies in, and nothing is known before the index', () => {
  expect(createCoverage({ terrainIndex: null })(11, 47)).toBeUndefined();
  const coverage = createCoverage({ terrainIndex });
  expect(coverage(-0.05, 42.75)).toMatchObject({ region: 'pyrenees', covered: true });
  expect(coverage(9, 46)).toMatchObject({ region: 'alps', covered: false });
});

test.each([
  [1100, '1.1 km'],
  [3456, '3.5 km'],
  [12_460, '12 km'],
])('%d m from the forecast reads %s', (m, text) => {
  expect(kmToCell(m)).toBe(text);
});

test.each([
  [500, 2000],
  [5000, 5000],
  [40_000, 10_000],
])('from %d m away, the user is flown to within %d m', async (viewD, dist) => {
  const { asked, fixes, locate, look } = setUp();
  look(viewD);
  const flies = locate(true);
  fixes[0].resolve(ALPS);
  expect(await flies).toBe(true);
  expect(asked).toEqual(['dot', `fly 11.15 46.95 from ${dist}`]);
});

const SOUTH_EDGE = 46.9 - 0.5 / 3600;
const southOf = (m: number) => ({ ...ALPS, lat: SOUTH_EDGE - m / 110_570 });

test.each([
  ['900 m outside', southOf(900), true, null],
  ['1.1 km outside', southOf(1100), false, 'You are outside the forecast area (1.1 km from'],
  ['refused', { code: 1 }, false, 'location permission was denied'],
  ['too slow', { code: 3 }, false, 'finding your position took too long'],
  ['broken', new Error('?'), false, 'finding your position failed'],
])('somebody who asked is told when it fails: %s', async (_, answer, flies, text) => {
  const { asked, classes, fixes, locate } = setUp();
  const asking = locate(true);
  expect([...classes]).toEqual(['busy']);
  if ('lon' in answer) fixes[0].resolve(answer);
  else fixes[0].reject(answer);
  expect(await asking).toBe(flies);
  expect(classes.size).toBe(0);
  const told = asked.filter((what) => what.startsWith('toast'));
  expect(told).toEqual(text ? [expect.stringContaining(text)] : []);

  // A page that has only just opened says nothing.
  asked.length = 0;
  const quiet = locate(false);
  if ('lon' in answer) fixes[1].resolve(answer);
  else fixes[1].reject(answer);
  expect(await quiet).toBe(false);
  expect(asked).toEqual(text ? [] : ['dot']);
});

test('only somebody who asked is taken to the other range', async () => {
  const { asked, fixes, locate } = setUp('pyrenees');
  const quiet = locate(false);
  fixes[0].resolve(ALPS);
  await quiet;
  expect(asked).toEqual([]);
  const flies = locate(true);
  fixes[1].resolve(ALPS);
  expect(await flies).toBe(true);
  expect(asked).toEqual(['switch alps', 'dot', 'fly 11.15 46.95 from 10000']);
});

test.each([
  ['over a range', 'overview', 'pyrenees', '', ['land in alps']],
  ['over the range that its address names', 'overview', 'pyrenees', 'region=pyrenees', []],
  ['over their range', 'overview', 'alps', 'region=alps', ['dot', 'land in alps']],
  ['at a range in the phone app', 'home', 'pyrenees', '', ['switch alps', 'dot', 'fly']],
  ['at the range that its address names', 'home', 'pyrenees', 'region=pyrenees', []],
  ['at a range that somebody has touched', 'touched', 'pyrenees', '', []],
  ['on a view of its own', null, 'alps', 'd=9000', ['dot']],
] as const)(
  'unasked, a page that opened %s goes to its user only as far as its address lets it',
  async (...row) => {
    const [, opened, region, address, moves] = row;
    const { S, asked, fixes, locate } = setUp(region, address);
    const at = opened === 'touched' ? 'home' : opened;
    const search = locate(false, at && { at, camGen: S.ovLandGen });
    if (opened === 'touched') S.ovLandGen++;
    fixes[0].resolve(ALPS);
    expect(await search).toBe(false);
    expect(asked.map((what) => what.replace(/^fly .*/, 'fly'))).toEqual(moves);
  },
);

test('of two searches the later one counts, also while the range is switched for the first', async () => {
  const { ctx, asked, classes, fixes, locate } = setUp();
  let arrive = () => {};
  ctx.switchRegion.mockImplementationOnce(() => new Promise<void>((done) => (arrive = done)));
  const first = locate(true);
  fixes[0].resolve(PYRENEES);
  await vi.waitFor(() => expect(ctx.switchRegion).toHaveBeenCalled());
  const second = locate(true);
  arrive();
  expect([await first, asked, classes.size]).toEqual([false, [], 1]);
  const third = locate(true);
  fixes[1].reject({ code: 2 });
  fixes[2].resolve(ALPS);
  expect([await second, await third]).toEqual([false, true]);
  expect(asked).toEqual(['dot', 'fly 11.15 46.95 from 10000']);
});

test.each([
  ['in their range', ALPS, ['dot']],
  ['in the other one', PYRENEES, []],
  ['off the forecast', southOf(1100), []],
])('who goes elsewhere before they are found %s stays there', async (_, fix, moves) => {
  const { asked, classes, depart, fixes, locate } = setUp();
  const search = locate(true);
  depart();
  fixes[0].resolve(fix);
  expect([await search, asked, classes.size]).toEqual([false, moves, 0]);
});

/** A dot over labels that are only kept. */
function markerOverLabels() {
  const { ctx, S } = setUp();
  const cone = { hidden: true };
  const style = { setProperty: vi.fn() };
  const marks = new Set<string>();
  const toggleAttribute = (name: string, on: boolean) => marks[on ? 'add' : 'delete'](name);
  const node = { querySelector: () => cone, style, toggleAttribute } as unknown as HTMLElement;
  const items: LabelItem[] = [];
  const classes: string[] = [];
  Object.assign(ctx.env.labels, {
    items,
    add(x: number, z: number, _html: string, cls: string) {
      const item = { x, y: 1000, z, node, shown: true, force: false };
      items.push(item);
      classes.push(cls);
      return item;
    },
    remove: (item: LabelItem) => void items.splice(items.indexOf(item), 1),
  });
  let isLive = true;
  let isPresent = true;
  const disc: number[] = [];
  Object.assign(ctx.map, {
    setPositionDisc: (...at: number[]) => void disc.splice(0, disc.length, ...at),
  });
  const poke = vi.spyOn(ctx.map, 'poke');
  const marker = createMeMarker(ctx as unknown as ShellContext, {
    isPresent: () => isPresent,
    headingLive: () => isLive,
  });
  return {
    marker,
    S,
    items,
    classes,
    marks,
    cone,
    style,
    disc,
    poke,
    rest: () => void (isLive = false),
    age: () => void (isPresent = false),
  };
}

test('one dot moves with its disc, outlives new names, and stays behind in its range', () => {
  const { marker, S, items, classes, disc } = markerOverLabels();
  marker.dropMeMarker(10, 20, 50);
  marker.paintMe();
  marker.dropMeMarker(11, 20, 50);
  const [dot] = items;
  marker.move(30, 40, 80);
  marker.paintMe();
  expect(items).toEqual([dot]);
  expect(dot).toMatchObject({ x: 30, z: 40, force: true });
  expect(disc).toEqual([30, 40, 80]);

  items.length = 0;
  marker.paintMe();
  expect(items).toMatchObject([{ x: 30, z: 40, force: true }]);
  expect(classes).toHaveLength(3);

  items.length = 0;
  S.frame = new Frame(REGIONS.pyrenees.frame);
  marker.paintMe();
  expect([marker.isThere, items, disc]).toEqual([false, [], [0, 0, 0]]);
});

test('the beam points at the ground that lies there, and the map is not drawn for it', () => {
  const { marker, cone, style, poke, rest } = markerOverLabels();
  marker.onHeading(0.4);
  marker.dropMeMarker(10, 20, 50);
  marker.paintMe();
  expect([cone.hidden, style.setProperty.mock.lastCall]).toEqual([false, ['--hd', '-90deg']]);

  const angles = [45, 90, 180, 315].map((heading) => {
    marker.onHeading(heading);
    return style.setProperty.mock.lastCall?.[1];
  });
  expect(angles).toEqual(['-63deg', '0deg', '90deg', '-117deg']);
  expect(poke).not.toHaveBeenCalled();
  rest();
  marker.paintMe();
  expect(cone.hidden).toBe(true);
});

test('where somebody was some time ago is told without beam and disc', () => {
  const { marker, marks, cone, disc, age } = markerOverLabels();
  marker.dropMeMarker(10, 20, 50);
  marker.onHeading(90);
  marker.paintMe();
  expect([cone.hidden, disc, marks.size]).toEqual([false, [10, 20, 50], 0]);
  age();
  marker.paintMe();
  expect([cone.hidden, disc, marks.size]).toEqual([true, [0, 0, 0], 1]);
});

test('where a phone remembers its user is not where they are, but a clock may be wrong', () => {
  for (const name of ['window', 'document']) vi.stubGlobal(name, new EventTarget());
  vi.stubGlobal('navigator', {});
  const { ctx, S } = setUp();
  const runtime = fakeRuntime();
  Object.assign(ctx, { runtime, neighbours: {} });
  Object.assign(ctx.map, { controls: {} });
  const classList = { add() {}, remove() {}, toggle() {} };
  const element = { classList, addEventListener() {} };
  const position = createPosition({ ...ctx, $: () => element } as unknown as ShellContext, {
    coverage: createCoverage(S),
    landAt: async () => {},
  });
  const tell = (ageMs: number) => {
    position.moveMe({ ...ALPS, fixAt: runtime.nowMs() - ageMs });
    return position.presentFix !== null;
  };
  expect([tell(10_800_000), tell(10_800_000), tell(0)]).toEqual([false, false, true]);
  runtime.sleep(3_600_000);
  expect([tell(1_200_000), tell(1_100_000)]).toEqual([false, true]);
});

test.each([
  ['granted', 'granted', false],
  ['granted', 'prompt', true],
  ['granted', 'denied', true],
  ['prompt', 'prompt', false], // as some browsers say whatever their user has allowed
] as const)(
  'where leave was %s and now is %s, asking again may bother its user: %s',
  async (...row) => {
    const [then, now, isOver] = row;
    const status = { state: then as PermissionState };
    const leave = watchLeave({ query: async () => status } as unknown as Permissions);
    await leave.noteFix();
    status.state = now;
    expect(leave.isOver()).toBe(isOver);
  },
);
