/*
 * Bakes four neighbouring squares of one region into a temporary folder and finds them again
 * through the index that the stage writes. The squares are chosen so that one has a neighbour to
 * the south, to the east and to the north, which lets shared edges be compared sample by sample.
 * One of them reaches into water and the northern one does not.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { afterAll, expect, test } from 'vitest';
import { decodeNq1 } from '../../client/core/raster/nq1.ts';
import { USUAL_SIZE } from '../made-up/size.ts';
import type { Ground, World } from '../stage.ts';
import { overviewRelief } from './overview-relief.ts';

/** Rises to the north and the east from a sea in the south. */
const ground: Ground = {
  heightM: (lon, lat) => Math.max(0, 1000 * (lat - 44) + 100 * lon),
  // Water goes by latitude alone: at 10.4 east, 43.9 north it lies at 940 m, so it cannot be told
  // from the height.
  isWater: (_, lat) => lat < 44,
};
const folder = mkdtempSync(join(tmpdir(), 'relief-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('the relief covers both ranges without a seam, and tells water from land', () => {
  const world: World = { folder, today: '2027-01-20', nowMs: 0, size: USUAL_SIZE };
  const tasks = overviewRelief.plan(world);
  const wanted = ['E0104_N0432', 'E0104_N0440', 'E0112_N0440', 'E0104_N0448'];
  const files = tasks
    .filter(({ region, key }) => region === 'alps' && wanted.includes(key))
    .map((task) => overviewRelief.run(task, world, ground));
  overviewRelief.finish?.(files, world);

  const read = (path: string) => readFileSync(join(folder, 'terrain/overview', path));
  const { regions } = JSON.parse(read('index.json').toString());
  // Order counts: rows from the south, and from west to east within a row, as the plan lists them.
  expect(Object.keys(regions.alps.nodes)).toEqual(wanted);
  const [south, middle, east, north] = wanted.map((key) => {
    const file = read(`alps/${key}.nq.gz`);
    expect(file).toHaveLength(regions.alps.nodes[key].b);
    return decodeNq1(gunzipSync(file), 'codes').frames;
  });
  expect([...south[0].subarray(0, 91)]).toEqual([...middle[0].subarray(-91)]);
  const column = (codes: ArrayLike<number>, col: number) =>
    Array.from({ length: 91 }, (_, row) => codes[row * 91 + col]);
  expect(column(middle[0], 90)).toEqual(column(east[0], 0));
  // Row 45 of 0 to 90 is half way down the west edge. Its 1440 m are stored as code 14401, and a
  // precision of -1 allows just under 5 m of difference, which leaves room for the coarse steps.
  expect(middle[0][45 * 91] / 10).toBeCloseTo(ground.heightM(10.4, 44.4), -1);
  expect([south[1].some(Boolean), north.length]).toEqual([true, 1]);
});
