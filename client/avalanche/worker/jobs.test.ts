/*
 * Runs the jobs of `createAvyJobs` in the test's own process, with a table of files for the
 * network and a list for the replies. Each test sends messages as the page would and then compares
 * what was posted and, where it matters, which files were asked for. Outlines have to be read
 * before a cell can be answered, so the order of the `run` calls is part of what is tested.
 */
import { expect, test } from 'vitest';
import { createAvyJobs } from './jobs.ts';
import type { AvyWorkerReply, CellRequest } from './protocol.ts';

const box = (w: number, s: number, e: number, n: number) => ({
  type: 'Polygon',
  coordinates: [
    [
      [w, s],
      [e, s],
      [e, n],
      [w, n],
      [w, s],
    ],
  ],
});
/**
 * Listed out of order on purpose of the numbering: ids are sorted, so AT-07-01 gets number 1 and
 * AT-07-02 number 2. The first box starts only at latitude 47.05, which leaves the south-west
 * corner of the test cell in no region.
 */
const OUTLINES = {
  features: [
    {
      id: 'AT-07-02',
      properties: { n: { de: 'Sellrain' } },
      geometry: box(10.05, 46, 11, 48),
    },
    { id: 'AT-07-01', geometry: box(9, 47.05, 10.05, 48) },
  ],
};
// One tile of two operators with 4G, whose northern neighbour is published too, but not read here.
const COVERAGE = { dir: 'b1', tiles: { 470: [[100, 100]], 471: [[100, 100]] } };

/**
 * A name missing from `files` is answered with 404, bytes go out as they are and anything else as
 * JSON. `asked` notes a name before its file is looked up, so failed reads count too.
 */
function makeJobs(files: Record<string, unknown>) {
  const posted: AvyWorkerReply[] = [];
  const asked: string[] = [];
  const request = async (url: string | URL | Request) => {
    const name = String(url).replace('https://here/', '');
    asked.push(name);
    const file = files[name];
    if (file === undefined) return new Response(null, { status: 404 });
    return new Response(file instanceof Uint8Array ? file.slice() : JSON.stringify(file));
  };
  const run = createAvyJobs({ post: (message) => posted.push(message), request });
  return { run, posted, asked, request };
}

/**
 * With three samples a side they lie at longitudes 10, 10.05 and 10.1 and at latitudes 47.1, 47.05
 * and 47.
 */
const CELL: CellRequest = {
  op: 'cell',
  w: 10,
  s: 47,
  e: 10.1,
  n: 47.1,
  size: 3,
  cov: 'https://here/coverage/',
};
/**
 * Pairs the low byte of the region number with the coverage byte; the high byte is left out, as
 * two regions never need it.
 */
const samples = (reg: Uint8Array) =>
  Array.from({ length: reg.length / 4 }, (_, i) => [reg[4 * i], reg[4 * i + 2]]);

test('tells region and coverage of each sample, edges included', async () => {
  const { run, posted, asked } = makeJobs({
    'regions_v1.json': OUTLINES,
    'coverage/index.json': COVERAGE,
    'coverage/b1/E0100_N0470.bin': Uint8Array.of(22, 0),
  });
  // Sent without waiting in between: the cells find the read of the outlines already begun and
  // wait for it.
  await Promise.all([
    run({ id: 1, op: 'regions', url: 'https://here/regions_v1.json' }),
    run({ id: 2, ...CELL }),
    run({ id: 3, ...CELL, row0: 2, row1: 9, low: true }),
  ]);
  expect(posted[0]).toEqual({
    id: 1,
    ids: [null, 'AT-07-01', 'AT-07-02'],
    names: [{}, {}, { de: 'Sellrain' }],
    treelines: [1900, 1900, 1900],
  });
  const whole = posted.find(({ id }) => id === 2) as { reg: Uint8Array };
  // By rows from the north; region 1 ends at half the cell's height.
  expect(samples(whole.reg)).toEqual([
    [1, 22],
    [2, 22],
    [2, 22],
    [1, 22],
    [2, 22],
    [2, 22],
    [0, 22],
    [2, 22],
    [2, 22],
  ]);
  // Row 9 is beyond the raster, so the end is cut to 3 and only the southernmost row comes back.
  const south = posted.find(({ id }) => id === 3) as { reg: Uint8Array };
  expect(south).toMatchObject({ row0: 2, row1: 3 });
  expect(samples(south.reg)).toEqual(samples(whole.reg).slice(6));
  // Both cells share one read of the index.
  expect(asked.filter((name) => name.endsWith('index.json'))).toHaveLength(1);
});

test('coverage that cannot be read is no data; outlines that cannot fail the job', async () => {
  const { run, posted } = makeJobs({ 'regions_v1.json': OUTLINES, 'portal.json': { login: 1 } });
  await run({ id: 1, ...CELL });
  await run({ id: 2, op: 'regions', url: 'https://here/regions_v1.json' });
  await run({ id: 3, ...CELL });
  // The newest read counts: after it fails, job 5 gets the same error, although job 2 had read
  // good outlines.
  await run({ id: 4, op: 'regions', url: 'https://here/gone.json' });
  await run({ id: 5, ...CELL });
  await run({ id: 6, op: 'regions', url: 'https://here/portal.json' });
  expect(posted[0]).toEqual({ id: 1, error: 'regions not loaded' });
  expect(samples((posted[2] as { reg: Uint8Array }).reg)[0]).toEqual([1, 0]);
  expect(posted.slice(3)).toEqual([
    { id: 4, error: 'HTTP 404', words: 'not published' },
    { id: 5, error: 'HTTP 404', words: 'not published' },
    { id: 6, error: 'no regions in the outlines', words: 'it could not be read' },
  ]);
});

test('coverage that keeps one cell waiting in vain is left out of the next ones', async () => {
  const { posted, asked, request } = makeJobs({
    'regions_v1.json': OUTLINES,
    'coverage/index.json': COVERAGE,
  });
  const run = createAvyJobs({
    post: (message) => posted.push(message),
    request: async (url) => {
      const answer = await request(url);
      // Thrown after the inner `request` has noted the name, so the count of asked tiles below
      // includes it.
      if (String(url).endsWith('.bin')) throw new DOMException('', 'TimeoutError');
      return answer;
    },
  });
  await run({ id: 1, op: 'regions', url: 'https://here/regions_v1.json' });
  await run({ id: 2, ...CELL });
  await run({ id: 3, ...CELL });
  // The second cell follows well within the minute of rest after a timeout, so it does not ask for
  // the tile.
  expect(asked.filter((name) => name.endsWith('.bin'))).toHaveLength(1);
  expect(samples((posted[2] as { reg: Uint8Array }).reg)[0]).toEqual([1, 0]);
});

test('a job that was cancelled before its turn costs nothing', async () => {
  const { run, posted } = makeJobs({});
  await run({ cancel: 7 });
  await run({ id: 7, op: 'assemble', tiles: [null], m: 1, outSize: 129 });
  expect(posted).toEqual([{ id: 7, cancelled: true }]);
});

test('a tile without neighbours is computed on its own ground', async () => {
  const { run, posted } = makeJobs({});
  // Heights are decimetres: each column rises by 130, that is 13 m over a spacing of 13 m, hence
  // 45 degrees.
  const u16 = Uint16Array.from({ length: 129 * 129 }, (_, i) => 20_000 + 10 * 13 * (i % 129));
  await run({ id: 1, op: 'terrain', u16, N: 128, dx: 13, dz: 13, mode: 'native' });
  const { n, ter } = posted[0] as { n: number; ter: Uint8Array };
  expect(n).toBe(129);
  // A slope of 45 degrees that faces west; along the edge the next samples stand in.
  expect([...ter.slice(2 * (64 * 129 + 64)).slice(0, 2)]).toEqual([181, 64]);
  // Same row 64, but column 0, on the tile's western edge.
  expect(ter[2 * 64 * 129]).toBe(181);
});
