/*
 * Checks what the ski area panel tells, section by section, without a browser. The wording and
 * picking functions get plain values and are compared by their results. The snow and stations
 * sections are built for real over a stubbed `document`, a fake clock and a fake api. Their tests
 * change the values behind that api, call `refresh` or advance the clock, and then read the
 * recorded texts, children or mock calls. The order of these steps matters, since a section keeps
 * what it told before.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { cm, FREEDOM, METRIC, setRef } from '../../core/language/units.ts';
import type { StationRecord } from '../../map/ports/stations.ts';
import type { WeatherPoint } from '../../weather/panel/weather-panel.ts';
import type { LineFeature } from '../lines/line-feature.ts';
import { createPass } from '../passes/pass.ts';
import { samplePoints } from './area-points.ts';
import { sizeWords } from './panel.ts';
import { type NearApi, stationsSection } from './panel-near.ts';
import { covering, openWords } from './panel-reports.ts';
import {
  areaSnow,
  depthPoints,
  heightChips,
  pointsNear,
  type SnowApi,
  snowSection,
} from './panel-snow.ts';
import { decodeArea } from './ski-area.ts';

/** About two kilometres wide. */
const area = decodeArea({
  sid: 'a1',
  name: 'Hochtal',
  c: [11, 47],
  bb: [10.99, 46.99, 11.01, 47.01],
  rings: [[109_900, 469_900, 200, 0, 0, 200, -200, 0]],
  ends: [110_000, 469_950, 110_000, 470_050],
});

// In the first case 0.3 km rounds to 0, so no length is told. In the second the ungraded runs
// under the empty key count too: 8 + 4 = 12 pistes and 30.2 + 14.6 = 44.8, told as 45 km.
test.each([
  [{ runs: { easy: [1, 0.3] }, lifts: { gondola: 2 } }, 'Ski area · 1 piste · 2 lifts'],
  [
    { runs: { easy: [8, 30.2], '': [4, 14.6] }, lifts: { gondola: 1 } },
    'Ski area · 12 pistes · 45 km · 1 lift',
  ],
] as const)('%j reads "%s"', (size, words) => {
  expect(sizeWords(size)).toBe(words);
});

test('the snow of an area is told once a quarter of it is loaded', () => {
  let left = 0;
  // Answers for the first `left` calls and with null after that, as if only so many points were
  // loaded. The decrement comes before `left` is read again, so the depths differ from point to
  // point.
  const snowAt = () => (left-- > 0 ? { depth: left / 10, change: 0 } : null);
  const count = (loaded: number) => {
    left = loaded;
    return areaSnow(samplePoints(area), snowAt)?.count;
  };
  const all = count(1000) as number;
  // If the area gave 90 points, 23 would be enough and 22 too few. Below the quarter `areaSnow`
  // has no result, which `?.count` turns into undefined.
  const enough = Math.ceil(all / 4);
  expect([count(enough - 1), count(enough)]).toEqual([undefined, enough]);
  left = 1000;
  // A depth of NaN counts as not loaded, even though each point got an answer.
  expect(areaSnow(samplePoints(area), () => ({ depth: Number.NaN, change: 0 }))).toBeNull();
});

test('depths are read along the area’s own runs, and all over it until these are there', () => {
  // A run about 76 m long, wholly inside the area at the default longitude. `more` overrides what
  // it names, and `lon` moves it east.
  const run = (more: Partial<LineFeature>, lon = 11) => {
    const line = { lon: Float64Array.of(lon, lon + 0.001), lat: Float64Array.of(47, 47) };
    return { sid: 'a1', area: '', difficulty: 'easy', ...line, ...more } as LineFeature;
  };
  const count = (...runs: LineFeature[]) => depthPoints(area, runs).points.length;
  const alone = count(run({}));
  // None of these may give points: a run of another area, a freeride one, one that names no area
  // and lies outside the box ending at 11.01°, and one with the right id that lies just as far
  // out.
  const foreign = [
    run({ sid: 'b2' }, 11.001),
    run({ difficulty: 'freeride' }, 11.002),
    run({ sid: '' }, 11.1),
    run({}, 11.1), // the neighbour of the same id
  ];
  expect(alone).toBeLessThan(5);
  expect(count(run({}), ...foreign)).toBe(alone);
  // A run that names no area counts by where it lies. At 11.005° it is inside and well apart from
  // the first, so the points double.
  expect(count(run({}), run({ sid: '' }, 11.005))).toBe(2 * alone);
  // With no run of its own the area falls back to points spread all over it, far more than a short
  // run gives.
  expect(count(...foreign)).toBeGreaterThan(40);
});

// One run climbs 1000 m over 0.01° of latitude, so the height of a picked point tells where on the
// run it lies. The points for 1000 m must stay within 80 m of that height, and so must those for
// 2000 m. At 2500 m there is no piste, and the list is empty rather than filled with the nearest
// points.
test('the depth under a height is that of the pistes around it', () => {
  const slope = { sid: 'a1', area: '', difficulty: 'easy' };
  const [lon, lat] = [Float64Array.of(11, 11), Float64Array.of(47, 47.01)];
  const runs = [{ ...slope, lon, lat } as unknown as LineFeature];
  /** 1000 m at the lower end, 2000 m at the upper. */
  const heightAt = (_: number, north: number) => 1000 + 100_000 * (north - 47);
  const heightsNear = (ele: number) =>
    pointsNear(ele, area, runs, heightAt).points.map((point) => heightAt(...point));
  expect(heightsNear(1000).length).toBeGreaterThan(2);
  expect(Math.max(...heightsNear(1000))).toBeLessThan(1080);
  expect(Math.min(...heightsNear(2000))).toBeGreaterThan(1920);
  expect(heightsNear(2500)).toEqual([]);
});

// A relief of 150 m gives no chips. From 1480.4 to 2359.6 the middle is (1480.4 + 2359.6) / 2 =
// 1920, and it is the one switched on at first. The others leave `on` undefined, not false.
test('only areas with some relief have weather at three heights', () => {
  expect(heightChips([1500, 1650])).toEqual([]);
  expect(heightChips([1480.4, 2359.6]).map(({ label, ele, on }) => [label, ele, on])).toEqual([
    ['Top', 2360, undefined],
    ['Middle', 1920, true],
    ['Base', 1480, undefined],
  ]);
});

/** The panel's snow and weather over flat ground, until `ground` is another. */
function openSnow(more: Partial<SnowApi> = {}) {
  // Keeps each element ever created, attached or not. A text therefore leaves `texts()` only when
  // its own element is rewritten.
  const made: { readonly textContent?: string }[] = [];
  // `push` returns the new length, so the index less one is the element just added.
  const createElement = () => made[made.push({ append() {} } as object) - 1];
  vi.stubGlobal('document', { createElement });
  const clock = fakeRuntime();
  const show = vi.fn<(point: WeatherPoint) => void>();
  const runs: LineFeature[] = [];
  // The api below reads this object at each call, so a test can change the ground or the forecast
  // run between two refreshes.
  const ground = { topM: 2000, stepM: 100, run: 'morning' };
  const { refresh } = snowSection(
    {
      clock,
      // Only points north of 47° follow `topM`. Raising it gives the area relief, while the
      // southern half stays at 2000 m.
      heightAt: (_, lat) => (lat > 47 ? ground.topM : 2000),
      spacingAt: () => ground.stepM,
      snowAt: () => ({ depth: 1.2, change: -0.04 }),
      isSnowComing: () => false,
      since: () => 3,
      dayName: () => '–',
      fmtSnow: String,
      runs: () => runs,
      depthsKey: () => ground.run,
      depthSeries: async () => [],
      // The weather panel arrives through a promise, so `show` can't have been called when
      // `openSnow` returns. Tests that count its calls first await the clock.
      weatherPanel: async () => ({ show, clear() {}, repaint() {}, key: '', dispose() {} }),
      ...more,
    },
    area,
    new AbortController().signal,
  );
  const texts = () => made.map(({ textContent }) => textContent);
  return { clock, show, runs, ground, refresh, texts };
}

// The change of −0.04 m over the 3 days of `since` is told as a loss, with its sign.
test('what has melted is never called new', () => {
  expect(openSnow().texts()).toContain('−4 cm in 3 days');
});

test('while the snow is still being read, nobody is sent to look for it', () => {
  // `snowAt` gives null both times, so `isSnowComing` alone decides between the two notes. Joining
  // the texts lets a part of a note match.
  const noteWhile = (isComing: boolean) =>
    openSnow({ snowAt: () => null, isSnowComing: () => isComing })
      .texts()
      .join();
  expect(noteWhile(true)).toContain('Reading the snow…');
  expect(noteWhile(false)).toContain('zoom in with Snow on');
});

// The depth told for one day and one forecast run outlives the loss of its source, but not a
// change of either. Each case changes just one of the two.
test.each([{ day: '21 Jan' }, { run: 'evening' }])(
  'the snow of a day stays told while the map is moved away from the area, until %j',
  (news) => {
    let snow: ReturnType<SnowApi['snowAt']> = { depth: 1.2, change: 0 };
    const now = { day: '20 Jan', run: 'morning' };
    const { refresh, texts } = openSnow({
      snowAt: () => snow,
      dayName: () => now.day,
      depthsKey: () => now.run,
      fmtSnow: (metres) => cm(100 * metres),
    });
    // From here on the map has no reading for the area. The refresh must keep the 1.2 m it read
    // before.
    snow = null;
    refresh();
    expect(texts()).toContain('120 cm deep');
    // The unit is shared by the whole module, so its reset is registered before the change and
    // runs even if an expectation below fails.
    onTestFinished(() => setRef(METRIC));
    setRef(FREEDOM);
    refresh();
    // The kept value is the depth in metres, not its text: the same 1.2 m is worded anew in the
    // other unit while `snowAt` still gives null.
    expect(texts()).toContain('47 d deep');
    Object.assign(now, news);
    refresh();
    expect(texts()).not.toContain('47 d deep');
  },
);

// A refresh reaches `show` only when something it depends on has changed. The first one changes
// nothing, so the count stays at 1. A run of the area's own moves the points, and a new forecast
// run changes the key. Each adds one call, however many refreshes follow.
test('a weather service in trouble is not asked again with every move of the map', async () => {
  const { clock, show, runs, ground, refresh } = openSnow();
  await clock.advance(20_000);
  refresh();
  expect(show).toHaveBeenCalledTimes(1);
  const line = { lon: Float64Array.of(11, 11.001), lat: Float64Array.of(47, 47) };
  runs.push({ sid: 'a1', area: '', difficulty: 'easy', ...line } as LineFeature);
  refresh();
  refresh();
  expect(show).toHaveBeenCalledTimes(2);
  ground.run = 'evening';
  refresh();
  refresh();
  expect(show).toHaveBeenCalledTimes(3);
});

test('the weather’s heights follow finer ground, and not the coarse one of a view from afar', async () => {
  const { clock, show, ground, refresh } = openSnow();
  await clock.advance(0);
  // Returns the top height of the latest `show` call. If the refresh made no new call, that is
  // still the earlier one.
  const see = (topM: number, stepM: number) => {
    Object.assign(ground, { topM, stepM });
    refresh();
    return show.mock.lastCall?.[0].heights?.[0]?.ele;
  };
  // The entries run from left to right and each builds on the state left by the one before. Ground
  // with a step of 200 gives no heights, and a step of 25 gives 3000. A top only 40 m higher
  // doesn't move them, though the step is finer, and neither does the coarse view at 800.
  expect([see(2500, 200), see(3000, 25), see(3040, 10), see(2700, 800)]).toEqual([
    undefined,
    3000,
    3000,
    3000,
  ]);
});

// Unknown lifts come off the total: 5 − 2 leaves 3. If all are unknown nothing is told, and a
// missing `unknown` takes nothing off.
test.each([
  [{ open: 1, total: 5, unknown: 2 }, '1 / 3 open'],
  [{ open: 0, total: 5, unknown: 5 }, ''],
  [{ open: 1, total: 5 }, '1 / 5 open'],
])('lifts of which a resort says nothing do not count as closed: %j', (count, words) => {
  expect(openWords('{n} / {total} open (lifts)', count)).toBe(words);
});

test('passes are listed from what covers all to what covers a part', () => {
  const pass = (name: string, access: string) =>
    createPass({ id: name, name, areas: [{ sids: ['a1'], access }] });
  const passes = [
    pass('Part', 'partial'),
    pass('Zwei Tage', 'limited'),
    pass('Alpen', 'limited'),
    pass('None', 'not_included'),
    pass('All', 'included'),
    createPass({ id: 'lifts', name: 'Lifts without scanners', lifts: [] }),
  ];
  // Passes with the same access are sorted by name, so Alpen moves ahead of Zwei Tage. A pass that
  // excludes the area, or names no areas at all, drops out.
  expect(covering(passes, area).map((cover) => cover.pass.name)).toEqual([
    'All',
    'Alpen',
    'Zwei Tage',
    'Part',
  ]);
});

test('the stations nearby are told once their list is there, however late', async () => {
  const createElement = () => {
    const children: unknown[] = [];
    return {
      children,
      // Children are recorded here, unlike in `openSnow`, because the test counts what the section
      // holds.
      append: (...more: unknown[]) => children.push(...more),
      addEventListener() {},
    };
  };
  vi.stubGlobal('document', { createElement });
  const clock = fakeRuntime();
  // An empty list at first stands for stations that aren't loaded yet. The section has to stay
  // hidden and ask again later.
  const stations = vi.fn<NearApi['stations']>(async () => []);
  const api = { clock, stations, stationName: ({ id }) => id } as Partial<NearApi> as NearApi;
  const section = stationsSection(api, area, new AbortController().signal);
  await clock.advance(30_000);
  expect(section.hidden).toBe(true);
  // The station lies 0.01° north of the area's box, a little over a kilometre away.
  stations.mockResolvedValue([{ id: 'near', lon: 11, lat: 47.02, z: 2100 } as StationRecord]);
  await clock.advance(300_000);
  expect([section.hidden, section.children.length]).toEqual([false, 2]);
  // Over the whole five and a half minutes the list is asked for three times, not at a steady beat
  // without end.
  expect(stations).toHaveBeenCalledTimes(3);
});
