/*
 * Bakes the station files and one cell of snow fields into a temporary folder, then reads the
 * results back from disk and works the figures out again. The stations run first and in full, the
 * snow fields follow for a single cell, and the manifests come last, before anything is read. The
 * checks go from the summary of all errors to one grid sample under the first mast, and then to
 * the raw error of each station that has a depth.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { afterAll, expect, test } from 'vitest';
import { decodeNq1 } from '../../client/core/raster/nq1.ts';
import type { StationFile } from '../../client/map/ports/stations.ts';
import { USUAL_SIZE } from '../made-up/size.ts';
import { snowFields } from '../snow/fields.ts';
import { forecastManifests } from '../snow/manifests.ts';
import type { Ground, World } from '../stage.ts';
import { stationFiles } from './station-files.ts';

const ground: Ground = {
  heightM: (lon, lat) => 2300 + 400 * Math.sin(lon * 300) * Math.cos(lat * 400),
  isWater: () => false,
};
const folder = mkdtempSync(join(tmpdir(), 'stations-'));
const world: World = {
  folder,
  today: '2027-01-20',
  nowMs: Date.UTC(2027, 0, 20, 9),
  size: USUAL_SIZE,
};
const read = <T>(path: string) => JSON.parse(readFileSync(join(folder, path), 'utf8')) as T;
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('masts are measured against the forecast, and the summary is that of their files', () => {
  for (const task of stationFiles.plan(world)) stationFiles.run(task, world, ground);
  stationFiles.finish?.([], world);
  const cells = snowFields.plan(world).filter(({ cell }) => cell === 'E0111_N0469');
  snowFields.finish?.(
    cells.map((task) => snowFields.run(task, world, ground)),
    world,
  );
  forecastManifests.finish?.([], world);

  const { dates } = read<{ dates: Record<string, { stations?: string }> }>('data/current.json');
  const { stations } = read<StationFile>(`data/${dates['2027-01-19'].stations}`);
  const { today } = read<{ today: { n_stations: number; mae_cm: number } }>('data/accuracy.json');
  // A missing error drops out while an error of 0 stays: 3, null and -1 leave two errors with a
  // mean of 2.0.
  const errors = stations.flatMap(({ err_converted_cm: error }) => error ?? []);
  const mae = errors.reduce((sum, error) => sum + Math.abs(error), 0) / errors.length;
  expect(today).toMatchObject({ n_stations: errors.length, mae_cm: Number(mae.toFixed(1)) });
  const [mast] = stations; // lies in that cell
  const file = gunzipSync(
    readFileSync(join(folder, 'data/dezorozer_30m/2027-01-19/2027011900/cells/E0111_N0469.nq.gz')),
  );
  // Rows count arc seconds southwards and columns eastwards: a mast at 46.98 north, 11.12 east is
  // in row 71 and column 72, so at sample 360 * 71 + 72 = 25632.
  const [row, col] = [46.999722 - mast.lat, mast.lon - 11.1].map((deg) => Math.round(deg * 3600));
  const code = decodeNq1(file, 'codes').frames[0][360 * row + col];
  // Codes count tenths of a centimetre and start at 1, so 80 cm is code 801.
  expect(code).toBe(1 + 10 * Number(mast.student_cm));
  for (const each of stations.filter(({ obs_cm: depth }) => depth != null)) {
    expect(each.err_raw_cm).toBe(Number(each.student_cm) - Number(each.obs_cm));
  }
});
