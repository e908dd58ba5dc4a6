import { expect, test } from 'vitest';
import type { TourLines } from '../../../route/document/route-lines.ts';
import type { PlanRoots } from '../../records.ts';
import { estimatePlan } from './estimate.ts';
import { type Parse, planTour } from './save-plan.ts';

const TIROL: TourLines = [[[11.05, 47.05]]];
const DAY = '2027-03-10';

/** The files of a made-up site; any other is a 404. */
async function plan(
  roots: PlanRoots,
  files: Readonly<Record<string, unknown>>,
  lines = TIROL,
  radius?: number,
) {
  const reader = {
    async fetchJSON(url: string, parse: Parse = JSON.parse) {
      if (!Object.hasOwn(files, url)) throw new Error('HTTP 404');
      return parse(JSON.stringify(files[url]));
    },
  };
  const { entries, notes, today } = await planTour(lines, roots, reader, radius);
  return { urls: entries.map(({ url }) => url), entries, notes, today };
}

test('without an index its files are left out, and a note says so', async () => {
  expect(await plan({}, {})).toMatchObject({ urls: [], notes: [], today: null });
  const { urls, notes } = await plan({ terrain: 'T', data: 'D', wasm: 'W' }, {});
  expect(urls).toEqual(['T/index.json', 'D/current.json', 'W']);
  expect(notes).toEqual([
    'terrain index: HTTP 404',
    'tree index: HTTP 404',
    'd10 index: HTTP 404',
    'land cover index: HTTP 404',
    'current.json: HTTP 404',
  ]);
  await expect(plan({}, {}, [])).rejects.toThrow('no points');
});

test('takes coarse ground from afar, and fine ground only near the tour', async () => {
  const near = 'E0110_N0470';
  const far = 'E0111_N0470';
  const levels = (names: readonly string[], keys: readonly string[]) => ({
    levels: Object.fromEntries(
      names.map((name) => [name, { keys: Object.fromEntries(keys.map((key) => [key, { b: 1 }])) }]),
    ),
  });
  const files = {
    'T/index.json': {
      coarse: { [near]: { v: 'a1' }, [far]: {}, E0200_N0470: {} },
      fine: { [near]: {}, [far]: {} },
      farfill: {
        E0120_N0460: { bbox: [11.1, 47, 12, 48] },
        E0200_N0470: { bbox: [20, 47, 21, 48] },
      },
      detail: { [`${near}_q0`]: {}, [`${far}_q0`]: {} },
    },
    'T/tree/index.json': levels(['up1', 'q60', 'd15'], ['E0110_N0470', `${near}_q1`]),
    'T/landcover/index.json': { cells: [far, 'E0200_N0470'] },
  };
  const { urls, entries } = await plan({ terrain: 'T' }, files);
  expect(urls).toEqual([
    'T/index.json',
    'T/tree/index.json',
    'T/landcover/index.json',
    `T/coarse/${near}.nq.gz?v=a1`,
    `T/coarse/${far}.nq.gz`,
    'T/farfill/E0120_N0460.nq.gz',
    `T/fine/${near}.nq.gz`,
    `T/detail/${near}_q0.nq.gz`,
    'T/tree/up1/E0110_N0470.nq.gz',
    `T/tree/q60/${near}_q1.nq.gz`,
    `T/landcover/${far}.png`,
  ]);
  expect(entries.filter(({ mut }) => mut).map(({ kind }) => kind)).toEqual(Array(3).fill('index'));
});

test('takes the pyramid’s heights as far as the release has them', async () => {
  const coverage = {
    regions: { all: [10, 46, 12, 48] },
    coverage: { z: 13, fine_maxz: 16, tiles: [] },
  };
  const files = {
    'M/manifest.json': { version: 'v-1' },
    'M/v-1/coverage.json': coverage,
  };
  const { urls } = await plan({ merc: 'M' }, files);
  const levels = new Set(urls.slice(2).map((url) => Number(url.split('/')[2])));
  expect([...levels].sort((a, b) => a - b)).toEqual(Array.from({ length: 14 }, (_, z) => z));
  // A tile is refined by all of its four parts.
  const parts = urls.filter((url) => /^M\/v-1\/13\//.test(url));
  const parents = new Set(
    parts.map((url) =>
      url
        .split('/')
        .slice(3)
        .map((n) => parseInt(n, 10) >> 1)
        .join(),
    ),
  );
  expect(parts).toHaveLength(4 * parents.size);
  const standIn = { ...files, 'M/manifest.json': { version: 'v-1', standinTiles: true } };
  expect((await plan({ merc: 'M' }, standIn)).urls).toContain('M/0/0/0.nq.gz');
});

test('takes aerial pictures down to level 16, and winter ones where there are any', async () => {
  const winter = {
    url: 'W/{z}/{x}/{y}',
    index: 'W/index.json',
    bbox: [11.05, 47, 12, 48],
  } as const;
  const { urls } = await plan({ bing: 'B/{q}', winter: { ...winter, maxZoom: 18 } }, {});
  const aerial = urls.filter((url) => url.startsWith('B/'));
  const finest = Math.max(...aerial.map((url) => url.length - 2));
  expect(finest).toBe(16);
  const winterTiles = urls.filter((url) => url.startsWith('W/') && url !== winter.index);
  expect(winterTiles.length).toBeGreaterThan(20);
  expect(winterTiles.length).toBeLessThan(aerial.length);
});

test('takes five days back and all to come, and the corrected snow beside the published', async () => {
  const near = 'E0110_N0470';
  const far = 'E0112_N0470';
  const day = { dezorozer_30m: { path: 'fine' }, coarse_120m: { path: 'coarse/index.json' } };
  const cells = { cells: [near, far, 'E0200_N0470'] };
  const { urls, entries, today } = await plan(
    { data: 'D', stations: 'S' },
    {
      'D/current.json': {
        today: DAY,
        accuracy: 'accuracy.json',
        dates: { '2027-03-04': { coarse_120m: { path: 'old' } }, '2027-03-05': day },
      },
      'D/fine/index.json': cells,
      'D/coarse/index.json': cells,
      'S/current.json': { dates: { '2027-03-11': { dezorozer_30m: { path: 'better' } } } },
      'S/better/index.json': cells,
    },
  );
  expect(today).toBe(DAY);
  expect(urls).toEqual([
    'D/current.json',
    'D/accuracy.json',
    'D/fine/index.json',
    `D/fine/cells/${near}.nq.gz`,
    'D/coarse/index.json',
    `D/coarse/cells/${near}.nq.gz`,
    `D/coarse/cells/${far}.nq.gz`,
    'S/ingest.json',
    'S/current.json',
    'S/better/index.json',
    `S/better/cells/${near}.nq.gz`,
  ]);
  expect(entries.filter(({ mut }) => mut)).toHaveLength(4);
});

test('reads at the same time what does not follow from one another', async () => {
  const day = { dezorozer_30m: { path: 'fine' }, coarse_120m: { path: 'coarse' } };
  const dates = Object.fromEntries(['10', '11', '12'].map((date) => [`2027-03-${date}`, day]));
  let waiting: (() => void)[] = [];
  const reader = {
    async fetchJSON() {
      await new Promise<void>((come) => waiting.push(come));
      return { today: DAY, dates, version: 'v-1' };
    },
  };
  const roots = { terrain: 'T', merc: 'M', data: 'D', stations: 'S', avalanche: 'A' };
  let isPlanned = false;
  const planned = planTour(TIROL, { ...roots, places: 'P', status: 'L' }, reader).then(() => {
    isPlanned = true;
  });
  let rounds = 0;
  while (!isPlanned) {
    const answers = waiting;
    waiting = [];
    if (answers.length) rounds++;
    for (const come of answers) come();
    await new Promise((go) => setImmediate(go));
  }
  await planned;
  // The days' manifest, that of the corrected snow, and its days.
  expect(rounds).toBe(3);
});

test('takes the bulletins around today, and the chosen day with the evening before', async () => {
  const index = {
    today: DAY,
    latest: '2027-03-12',
    regions_file: 'regions_v2.json',
    days: { '2027-03-07': {}, '2027-03-09': { file: 'ninth.json' } },
  };
  const { urls, entries } = await plan(
    { avalanche: 'A', avyDay: '2027-02-01' },
    { 'A/index.json': index },
  );
  // Each of them is renewed with the tours that it was kept for.
  expect(entries.filter(({ mut }) => !mut)).toEqual([]);
  expect(urls).toContain(`A/translations/${DAY}.json`);
  const ofBulletins = urls.filter((url) => !/^A\/(advice|translations|conditions)\//.test(url));
  expect(ofBulletins.map((url) => url.slice(2, -5))).toEqual([
    'index',
    'regions_v2',
    'ninth',
    '2027-03-08',
    '2027-03-10',
    '2027-03-11',
    '2027-03-12',
    '2027-02-01',
    '2027-01-31',
  ]);
});

test('older tours only where the network of tours does not reach', async () => {
  const tiles = { E0110_N0470: {}, E0105_N0470: {}, E0200_N0470: {} };
  const tours = 'P/overlays/tours/alps';
  const graph = 'P/overlays/tourgraph/tirol';
  const network = { conn_tiles: ['E0110_N0470', 'E0200_N0470'], unsorted_tiles: [] };
  const ask = async (index: object | null) => {
    const files = {
      [`${tours}/index.json`]: { tiles },
      ...(index && { [`${graph}/index.json`]: index }),
    };
    const { urls } = await plan({ places: 'P' }, files, [[[11.01, 47.05]]]);
    return urls.filter((url) => /tour.*\/E0\d+_N/.test(url));
  };
  const own = `${graph}/conn/E0110_N0470.json`;
  const [inside, west] = ['E0110_N0470', 'E0105_N0470'].map((key) => `${tours}/${key}.json`);
  expect(await ask(null)).toEqual([inside, west]);
  expect(await ask(network)).toEqual([own]);
  expect(await ask({ ...network, bbox: [11, 46, 12, 48] })).toEqual([own, west]);
});

test.each(['overlays/pistes/alps', 'overlays/huts/alps', 'regions/alps'])(
  'takes the tiles of %s that are near, and refreshes their index alone',
  async (folder) => {
    const index = { tiles: { E0110_N0470: {}, E0200_N0470: {} } };
    const { entries } = await plan({ places: 'P' }, { [`P/${folder}/index.json`]: index });
    const taken = entries.flatMap(({ url, mut }) => {
      const [, name] = url.split(`P/${folder}/`);
      return name && name !== 'search.json' ? [[name, mut]] : [];
    });
    expect(taken).toEqual([
      ['E0110_N0470.json', false],
      ['index.json', true],
    ]);
  },
);

test.each([
  [1, 43, 'pyrenees'],
  [11, 43, 'alps'],
])('at %d° E and %d° N it takes the names and roads of the %s', async (lon, lat, range) => {
  const { urls } = await plan({ places: 'P' }, {}, [[[lon, lat]]]);
  expect(urls).toContain(`P/regions/${range}/search.json`);
  expect(urls.filter((url) => url.startsWith(`P/overlays/roads/${range}/`))).not.toEqual([]);
});

test('tells about how much a plan weighs', () => {
  const files = (kind: 'terrain' | 'picture', count: number) =>
    Array.from({ length: count }, (_, i) => ({ url: `${kind}${i}`, kind, mut: false }));
  expect(estimatePlan([...files('terrain', 100), ...files('picture', 10)])).toEqual({
    bytes: 1_565_000,
    files: 110,
    perKind: { terrain: 100, picture: 10 },
  });
  // What is known goes before what is usual, and pictures weigh about as much as those that the phone has.
  const listed = { url: 'listed', kind: 'terrain', mut: false, bytes: 5000 } as const;
  const held = (url: string) => (url === 'picture0' ? 60_000 : undefined);
  expect(estimatePlan([listed, ...files('picture', 10)], held).bytes).toBe(605_000);
});
