import { afterEach, expect, test, vi } from 'vitest';
import { randomFrom } from '../core/fake-runtime.ts';
import { fetchJSON } from '../core/net/fetches.ts';
import { createPassFiles } from '../extras/passes/pass-files.ts';
import { passesSection } from '../extras/ski-areas/panel-reports.ts';
import { decodeArea } from '../extras/ski-areas/ski-area.ts';
import { createSkiStatus } from '../extras/status/ski-status.ts';
import { createPlaceData } from '../finder/places/place-data.ts';
import { connectionModel } from '../finder/places/place-model.ts';
import { depthSeries } from '../forecast/snow-at.ts';
import { dayIndex } from '../map/plan/fake-plan-map.ts';
import type { StationFile } from '../map/ports/stations.ts';
import { createRangeFiles } from '../places/files/range-files.ts';
import { createSearchIndex } from '../places/files/search-index.ts';
import { createSpotChanges } from '../spot/spot-change.ts';
import { createSpotFacts } from '../spot/spot-facts.ts';
import { createSpotSnow } from '../spot/spot-snow.ts';
import { spotLines } from '../spot/spot-words.ts';
import { createSeasonReads, seasonOf } from '../stations/season.ts';
import { pageBucket } from '../tour/pages/tour-page.ts';
import { createPointWeather } from '../weather/panel/point-weather.ts';
import { createWeatherSource } from '../weather/weather-source.ts';
import { CELL, dayRow, fakeForecast } from './days/fake-forecast.ts';

afterEach(() => vi.unstubAllGlobals());

/** As much of an element as holds words. */
class FakeElement {
  readonly dataset = {};
  #children: readonly (FakeElement | string)[] = [];
  append(...children: readonly (FakeElement | string)[]): void {
    this.#children = [...this.#children, ...children];
  }
  replaceChildren(...children: readonly (FakeElement | string)[]): void {
    this.#children = children;
  }
  get textContent(): string {
    return this.#children
      .map((child) => (typeof child === 'string' ? child : child.textContent))
      .join(' ');
  }
}

const DAYS = ['2027-01-18', '2027-01-19', '2027-01-20'];
const [LON, LAT] = [11.15, 46.95];
const NETWORK = 'places/overlays/tourgraph/tirol';
const MAST = { id: 'net:1', name: 'Mast', network: 'net', lon: LON, lat: LAT, obs_cm: 90 };
const AREA = decodeArea({
  sid: 'a1',
  name: 'Hochtal',
  c: [11, 47],
  bb: [10.9, 46.9, 11.1, 47.1],
  rings: [],
});
const PLACES = { fields: ['name', 'kind', 'lon', 'lat'], items: [['Habicht', 'peak', 11.2, 47]] };
const HOURS = {
  time: DAYS.map((day) => `${day}T12:00`),
  cloud_cover_icon_seamless: [1, 2, 3],
  temperature_2m_member01_icon_seamless_eps: [1, 2, 3],
};
const pass = (id: string) => ({ id, name: id, areas: [{ sids: ['a1'], access: 'included' }] });

/** The last that fits counts. */
const FILES: readonly (readonly [address: string, file: unknown])[] = [
  ['', PLACES],
  [
    'passes/index.json',
    { passes: ['tirol', 'dolomiti'].map((id) => ({ id, file: `${id}.json` })) },
  ],
  ['passes/tirol.json', pass('Tirol')],
  ['passes/dolomiti.json', pass('Dolomiti')],
  ['stations/', { stations: [MAST] }],
  [`${NETWORK}/search.json`, { items: [] }],
  [`${NETWORK}/conn_tours/${pageBucket(17)}.json`, { 17: { fwd: ['tour:1'] } }],
  ['status/index.json', { resorts: [{ slug: 'talberg', name: 'Talberg', sids: ['a1'] }] }],
  ['status/talberg.json', { name: 'Talberg', updated: '2027-01-20T07:00:00', f: { gondola: 'o' } }],
  ['weather:', { hourly: HOURS }],
];
const fileAt = (url: string) => FILES.findLast(([part]) => url.includes(part))?.[1];

/** Said of what there is, people would believe it. */
const NONE = /no station file|no data here|not published|none in the file|none of the|none mapped/i;

/** Panels that stay open, over a network that answers by chance for so long. */
async function readAll(seed: number, badMinutes: number) {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.stubGlobal('document', { createElement: () => new FakeElement() });
  const random = randomFrom(seed);
  const { S, ctx, env, ts, runtime, asked, answer } = fakeForecast([CELL]);
  let isBad = badMinutes > 0;
  const isLost = () => isBad && random() < 0.6;
  const waitMs = () => (isBad ? 25_000 * random() : 0);

  async function site(url: string): Promise<Response> {
    const hasFailed = isLost();
    const kind = random();
    await new Promise<void>((done) => void runtime.after(waitMs(), done));
    const text = JSON.stringify(fileAt(url));
    if (!hasFailed) return new Response(text);
    if (kind < 0.3) throw new TypeError('Failed to fetch');
    if (kind < 0.6) return new Response('', { status: 503 });
    return new Response(kind < 0.8 ? text.slice(0, text.length / 2) : '');
  }
  vi.stubGlobal('fetch', site);

  const words: Record<string, string> = {};
  const lies = new Set<string>();
  function tell(panel: string, text: unknown): void {
    words[panel] = String(text).replaceAll('\u00a0', ' ');
    if (NONE.test(words[panel])) lies.add(`${panel}: ${words[panel]}`);
  }

  // The spot.
  S.rows = DAYS.map((date, i) => dayRow(date, { stations: `stations/${date}.json`, rel: i - 2 }));
  S.dateIdx = 2;
  S.since = 1;
  const [x, z] = ts.centre(CELL);
  const loadStations = ({ stations }: { readonly stations?: string | undefined }) =>
    fetchJSON(`${stations}`) as Promise<StationFile>;
  const facts = createSpotFacts({
    places: () => null,
    stationRow: () => env.row(),
    loadStations,
    clock: runtime,
    onReady: () => showSpot(),
  });
  const host = { ...ctx, map: { ovShowing: () => true } } as never;
  const snow = createSpotSnow(host, () => showSpot());
  const changes = createSpotChanges(host, () => showSpot());
  function showSpot(): void {
    const at = snow.at({ x, z });
    const [reading, waiting] = typeof at === 'string' ? [null, at] : [at, null];
    const change = changes.spotChange(reading);
    const shown = { row: env.row(), base: env.prevRowOf(), layer: 'snow', heightM: 2000 } as const;
    const lines = spotLines({ ...shown, reading, waiting, change, slope: null, isCoarse: false });
    tell('snow', lines.map(({ value }) => value).join());
    tell('nearest station', facts.cells(LON, LAT, 2000, false).at(-1)?.textContent);
  }
  showSpot();

  // Its weather.
  const weather = createPointWeather({
    source: createWeatherSource({ clock: runtime, forecast: 'weather:', ensemble: 'weather:' }),
    clock: runtime,
    page: { hidden: false, addEventListener() {} } as unknown as Document,
    isSeen: () => true,
    changed() {
      const { now } = weather;
      const ranges = now.kind === 'ok' && now.ranges && 'ens' in now.ranges && now.ranges.ens;
      const ours = now.kind === 'ok' ? now.ours : now.kind;
      tell('weather', `${ranges ? 'likely ranges' : 'main runs'}, ${ours}`);
    },
  });
  const depthFor = (days: readonly string[]) => depthSeries(env, [[LON, LAT]], days);
  weather.load({ lat: LAT, lon: LON, ele: 2000 }, () => ({ key: '', what: '', depthFor }));

  // A ski area, and a mast.
  const { signal } = new AbortController();
  const passes = createPassFiles('.', fetchJSON);
  const covers = passesSection({ clock: runtime, passes }, AREA, signal);
  const season = createSeasonReads(
    loadStations,
    () => {
      const days = seasonOf(S.rows, season, MAST.id);
      tell(
        'season',
        days.map(({ obs, missing }) => obs ?? missing ?? 'no station file'),
      );
    },
    runtime,
  );
  season.want(S.rows);
  const status = createSkiStatus({
    clock: runtime,
    local: runtime.local,
    page: { hidden: false, addEventListener() {} },
    root: '.',
  });
  status.follow(() => ['a1']);
  status.want('a1');

  // Places, which somebody asks for again and again.
  const files = createRangeFiles(fetchJSON);
  const search = () => ({ setRegion() {}, setRegionIndex() {} });
  const index = createSearchIndex({
    files,
    read: fetchJSON,
    root: '.',
    search,
    region: () => 'alps',
  });
  const read = (path: string) => fetchJSON(path);
  const bulletin = () => Promise.reject(new Error('none'));
  const network = createPlaceData({ read, readNew: read, nowMs: runtime.nowMs, bulletin });

  async function openConnection(): Promise<void> {
    network.retry();
    const idx = await network.needGraphRows('tirol');
    const connTours = await network.loadConnTours('tirol', 17);
    const ends = { aEntry: null, bEntry: null };
    const conn = { id: 17, a: 'fork:1', b: 'fork:2' };
    const { sections } = connectionModel(conn, { ...ends, idx: idx!, connTours });
    const tours = sections.find(({ key }) => key === 'tours');
    tell('connection', (tours && 'rows' in tours && tours.rows.length) || 'None mapped yet.');
  }
  function ask(): void {
    openConnection().catch(() => tell('connection', 'could not be read'));
    void index.loadSearchIndex({ all: true, region: 'alps' }).then((rows) => {
      tell('search', index.isComplete() ? rows.length : 'some places are missing');
    });
  }

  const late: { readonly url: string; readonly atMs: number }[] = [];
  const snowAt = (url: string) =>
    url.endsWith('.json')
      ? { ...dayIndex('dezorozer_30m', [CELL], 100), date: DAYS.find((day) => url.includes(day)) }
      : 0x3800;

  async function letPass(minutes: number): Promise<void> {
    for (let step = 0; step < 6 * minutes; step++) {
      if (step % 6 === 0) ask();
      for (const url of asked.splice(0)) late.push({ url, atMs: runtime.ticksMs() + waitMs() });
      for (const each of late.filter(({ atMs }) => atMs <= runtime.ticksMs())) {
        late.splice(late.indexOf(each), 1);
        await answer(each.url, isLost() ? new Error('503') : snowAt(each.url));
      }
      await runtime.advance(10_000);
      for (let turn = 0; turn < 8; turn++) await new Promise((done) => setImmediate(done));
      tell('passes', covers.textContent);
      const { mapped, fail } = status.state('a1');
      const isOpen = status.of({ sid: 'a1', k: 'gondola' })?.open;
      tell('lifts', mapped === false ? 'none mapped' : (fail ?? isOpen));
    }
  }
  await letPass(badMinutes);
  isBad = false;
  await letPass(12);
  return { words, lies: [...lies] };
}

test('answers that were lost, late, empty or cut short leave no panel with another word', async () => {
  const well = await readAll(0, 0);
  expect(well).toEqual({
    words: {
      connection: '1',
      lifts: 'true',
      'nearest station': 'nearest station Mast  · here  · no model value Wed',
      passes: 'Ski passes  Dolomiti Included  Tirol Included',
      search: '5',
      season: '90,90,90',
      snow: '50 cm,0 cm,2,000 m,–',
      weather: 'likely ranges, 50,50,50',
    },
    lies: [],
  });
  for (let seed = 1; seed <= 40; seed++) {
    expect(await readAll(seed, 4), `seed ${seed}`).toEqual(well);
  }
});
