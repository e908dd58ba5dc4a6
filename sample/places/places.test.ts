/*
 * Runs the stage for places once into a temporary folder and reads its files back through the
 * client's own row mappers, so that writer and reader are held to the same format. The single test
 * goes on from that one run: first the plan and the sizes in the index, then the names across the
 * lists. The folder is shared by the whole file and removed at the end.
 */
import { mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { mapPlaceRows, mapSearchRows, mapTileRows } from '../../client/places/files/place-table.ts';
import { USUAL_SIZE } from '../made-up/size.ts';
import { HUTS_ON_MAP } from '../signs/huts.ts';
import type { World } from '../stage.ts';
import { OTHER_NAMES } from './other-names.ts';
import { placeFiles } from './place-files.ts';

const folder = mkdtempSync(join(tmpdir(), 'places-'));
const world: World = { folder, today: '2027-01-20', nowMs: 0, size: USUAL_SIZE };
const read = (path: string) => JSON.parse(readFileSync(join(folder, 'places', path), 'utf8'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('each place of a range is in its own list or in one square, never in both', () => {
  const [task] = placeFiles.plan(world);
  // The ground is level, so heights tell nothing here; the checks below go by names, kinds and
  // sizes.
  placeFiles.run(task, world, { heightM: () => 2500, isWater: () => false });
  // With its last file written, the stage must find nothing left to do.
  expect(placeFiles.plan(world)).toEqual([]);

  const { tiles } = read('regions/alps/index.json') as { tiles: Record<string, { bytes: number }> };
  const sizes = Object.keys(tiles).map((key) => [
    key,
    { bytes: statSync(join(folder, `places/regions/alps/${key}.json`)).size },
  ]);
  // The sizes in the index must be those on disk, also for the empty square.
  expect(tiles).toEqual(Object.fromEntries(sizes));

  const core = mapPlaceRows(read('tirol_places.json'), 'alps');
  const rest = Object.keys(tiles).flatMap((key) => mapTileRows(read(`regions/alps/${key}.json`)));
  const names = [...core, ...rest].map(({ kind, name }) => `${kind} ${name}`);
  // Kind and name together make the key, so a village and a pass may share a name. What remains
  // after the filter are second mentions.
  expect(names.filter((name, at) => names.indexOf(name) !== at)).toEqual([]);
  const pyrenees = mapSearchRows(read('regions/pyrenees/search.json'), 'pyrenees');
  const all = new Set([...core, ...rest, ...pyrenees].map(({ name }) => name));
  // A translation whose place is missing or spelt otherwise would never be looked up, so any such
  // key is listed here.
  expect([...OTHER_NAMES.keys()].filter((name) => !all.has(name))).toEqual([]);
  const huts = HUTS_ON_MAP.flatMap(({ record }) => record.n ?? []) as string[];
  expect(huts.filter((name) => !all.has(name))).toEqual([]);
  expect(core.map(({ name }) => name)).toEqual(expect.arrayContaining(['Wildspitze', 'Ötztal']));
  expect(rest.map(({ name }) => name)).toEqual(expect.arrayContaining(['Meran', 'Mont Blanc']));
});
