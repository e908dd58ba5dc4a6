/*
 * These tests build a small larger world in a temporary folder and read the results back from
 * disk, in part with the client's own decoders. They call the stages' `plan`, `run` and `finish`
 * directly, so each test writes what it later reads. The folder, the world and a flat ground are
 * shared by the whole file, and the folder goes when the last test is done.
 */
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { indexRegions, regionAt } from '../../client/bulletins/danger/region-index.ts';
import type { AvalancheDayFile } from '../../client/bulletins/day-file.ts';
import { advanceDay } from '../../client/core/days/vienna-clock.ts';
import { decodeHuts } from '../../client/extras/huts/hut-tile.ts';
import { decodeWebcams } from '../../client/extras/webcams/webcam-record.ts';
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { mapPlaceRows, mapTileRows } from '../../client/places/files/place-table.ts';
import { bulletinFiles } from '../bulletins/bulletin-files.ts';
import { farRegions } from '../bulletins/far-regions.ts';
import { placeFiles } from '../places/place-files.ts';
import { signFiles } from '../signs/sign-files.ts';
import { dropRuns } from '../snow/drop-runs.ts';
import type { Ground, World } from '../stage.ts';
import { placeId } from '../tours/connections.ts';
import { copiesOf } from '../tours/made-tours.ts';
import {
  areaAround,
  MAPPED_TOURS,
  placesAlong,
  startOf,
  type TourPlace,
} from '../tours/tour-map.ts';
import { webcamFiles } from '../webcams/webcam-files.ts';
import { olderDays, olderForecasts } from './older-days.ts';
import { USUAL_SIZE } from './size.ts';

const folder = mkdtempSync(join(tmpdir(), 'larger-'));
/**
 * Sizes not named here stay at zero. The cells must not be zero while places are asked for,
 * because `spots` picks corners from the made-up cells and finds none in an empty list.
 */
const size = {
  ...USUAL_SIZE,
  cells: { alps: 120, pyrenees: 30 },
  days: 20,
  places: 200,
  densePlaces: 100,
  huts: 80,
  webcams: 50,
  warningRegions: 40,
  tours: 150,
  denseTours: 50,
};
/**
 * The day is fixed, so the last test can name dates outright.
 */
const world: World = { folder, today: '2027-01-20', nowMs: 0, size };
const ground: Ground = { heightM: () => 2500, isWater: () => false };
const read = (path: string) => JSON.parse(readFileSync(join(folder, path), 'utf8'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test("the page's own readers find made-up places and signs beside the sample's", () => {
  for (const stage of [placeFiles, signFiles, webcamFiles]) {
    // The stages differ in their task types, so no single type fits `run` for all three; each
    // still gets only tasks from its own `plan`.
    for (const task of stage.plan(world)) stage.run(task as never, world, ground);
  }
  const readTiles = (root: string) =>
    Object.keys(read(`${root}/index.json`).tiles).map((key) => read(`${root}/${key}.json`));
  const named = [
    ...mapPlaceRows(read('places/tirol_places.json'), 'alps'),
    ...readTiles('places/regions/alps').flatMap(mapTileRows),
    ...readTiles('places/regions/pyrenees').flatMap(mapTileRows),
  ];
  const huts = ['alps', 'pyrenees']
    .flatMap((range) => readTiles(`places/overlays/huts/${range}`))
    .flatMap((tile) => decodeHuts(tile, (_, lon, lat) => ({ lon, lat, x: 0, z: 0 }) as never));
  const webcams = ['alps', 'pyrenees'].flatMap((range) =>
    decodeWebcams(read(`places/webcams_${range}.json`), { toWorld: () => [0, 0] }),
  );
  const known = new Set(named.map(({ name }) => name));
  // `madeName` puts two stems before an ending, so it can't bring forth this name by chance.
  expect(known.has('Wildspitze')).toBe(true);
  // More than 200 + 100: the made-up places must come on top of the sample's own, not instead of
  // them.
  expect(named.length).toBeGreaterThan(size.places + size.densePlaces);
  expect(huts.length).toBeGreaterThan(size.huts);
  // Ids must differ across tiles and ranges alike; a hut listed in two tiles would fail here.
  expect(new Set(huts.map(({ id }) => id)).size).toBe(huts.length);
  expect(webcams.length).toBeGreaterThan(size.webcams);
});

test('made-up warning regions leave no gap, and today rates each of them', () => {
  bulletinFiles.finish?.([], world);
  const regions = indexRegions(read('avalanche/regions_v1.json'));
  const { regions: rated = {}, bulletins = [] }: AvalancheDayFile = read(
    `avalanche/${world.today}.json`,
  );
  expect(regions.regs.length).toBeGreaterThan(farRegions(USUAL_SIZE).length + 30);
  // A region passes only if its point lies in an indexed region whose id leads to an existing
  // bulletin. Looking up the bulletin itself lets an index of 0 count as rated.
  const unrated = farRegions(size).filter(({ at }) => {
    const id = regionAt(regions, ...at)?.id;
    return !id || !bulletins[rated[id]];
  });
  expect(unrated).toEqual([]);
});

test('a made-up tour leads from its start to its top, over places of its own', () => {
  // One line for each mapped tour, in the same order, with the start as point 0 and the top as
  // point 1. The checks below rely on that.
  const straight = MAPPED_TOURS.map((tour): { line: LonLat[] } => {
    const [start, { top }] = [startOf(tour), tour];
    return {
      line: [
        [start.lon, start.lat],
        [top.lon, top.lat],
      ],
    };
  });
  const tours = copiesOf(straight, size);
  expect(tours.length).toBeGreaterThan(150);
  const places = new Map<string, TourPlace>();
  for (const { tour, line } of tours) {
    const start = startOf(tour);
    expect(line[0][0]).toBeCloseTo(start.lon, 4);
    expect(line[1][1]).toBeCloseTo(tour.top.lat, 4);
    expect(placesAlong(tour.up).at(-1)).toBe(tour.top);
    for (const place of [start, tour.top, areaAround(start)]) {
      // The first place under an id is compared with itself and passes. Later ones must be the
      // very same object, so two different places can't share an id.
      expect(places.get(placeId(place)) ?? place).toBe(place);
      places.set(placeId(place), place);
    }
  }
});

test('older days repeat the last ones under their own dates, and stay when runs are dropped', () => {
  const put = (date: string) => {
    const run = `${date.replaceAll('-', '')}00`;
    const at = join(folder, 'data/coarse_120m', date, run);
    mkdirSync(join(at, 'cells'), { recursive: true });
    writeFileSync(join(at, 'index.json'), JSON.stringify({ date, run }));
    // The content names the day it was written for, which later shows where an older day's copy
    // came from.
    writeFileSync(join(at, 'cells/E0111_N0469.nq.gz'), date);
    return `coarse_120m/${date}/${run}`;
  };
  const kept = [1, 2, 3, 4].map((ago) => put(advanceDay(world.today, -ago)));
  // `olderForecasts` reads the folder of each kind for each day, and a missing one would throw.
  for (const kind of ['dezorozer_30m', 'overview']) {
    cpSync(join(folder, 'data/coarse_120m'), join(folder, 'data', kind), { recursive: true });
  }
  // Left from when it was a coming day.
  mkdirSync(join(folder, 'data/coarse_120m/2027-01-03/2027010100'), { recursive: true });
  // This has to come before the runs are dropped, as it copies from the last days. With 20 days,
  // 20 - 2 - 11 = 7 older ones are made, from 2027-01-09 back to 2027-01-03.
  olderForecasts.finish?.([], world);
  dropRuns(world, 'data', kept);
  const days = olderDays(world);
  expect(days.map(({ date }) => date)).toContain('2027-01-03');
  for (const { date, like } of days) {
    const run = `${date.replaceAll('-', '')}00`;
    const root = `data/coarse_120m/${date}/${run}`;
    expect(read(`${root}/index.json`)).toEqual({ date, run });
    // The list was rewritten to the new date, but other files are shared unedited and still hold
    // the day they repeat. For 2027-01-03 that is 2027-01-17.
    expect(readFileSync(join(folder, root, 'cells/E0111_N0469.nq.gz'), 'utf8')).toBe(like);
  }
});
