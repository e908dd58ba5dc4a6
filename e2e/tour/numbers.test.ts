// One tour has one set of numbers, wherever it is told of.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { vi } from 'vitest';
import { fakeEditor } from '../../client/editor/fake-editor.ts';
import { readTourFile } from '../../client/editor/files/read-tour-file.ts';
import { createTourFiles } from '../../client/editor/files/tour-files.ts';
import { createLegs } from '../../client/editor/legs/legs.ts';
import type { EditorRooms } from '../../client/editor/rooms.ts';
import { createTourTitle } from '../../client/editor/title/tour-title.ts';
import { difficultyWord } from '../../client/extras/tour-sources.ts';
import type { FinderTour } from '../../client/finder/core/finder-tour.ts';
import { parseTable } from '../../client/finder/core/tables.ts';
import { graphRows } from '../../client/finder/places/graph-rows.ts';
import { decodeLine } from '../../client/geo/overlay-tiles.ts';
import { legs } from '../../client/route/document/read.ts';
import type { TourDocument } from '../../client/route/document/types.ts';
import type { RouteTerrainStore } from '../../client/route/terrain/route-terrain.ts';
import { classifyGraphParts } from '../../client/tour/parts/by-slope.ts';
import { FOLDER } from '../../sample/tours/graph-files.ts';
import { openMapGround } from '../../sample/tours/map-ground.ts';
import { networkTour } from '../../sample/tours/whole-tour.ts';
import { expect, siteUrl, test } from '../harness.ts';
import { TEST_SAMPLE } from '../test-world.ts';

/**
 * Holds `folder` and nothing else, and the cast gets it past the compiler. A helper that takes
 * this object can count on no other field here.
 */
const world = { folder: join(TEST_SAMPLE, 'world') } as Parameters<typeof networkTour>[0];
/**
 * Reads from disk at the moment of the call and throws when the file is absent, so both tests
 * await `siteUrl()` before their first `read`.
 */
const read = (path: string) => JSON.parse(readFileSync(join(world.folder, path), 'utf8'));
/**
 * Rounds to one decimal, so 12.34 becomes 123.4, then 123, then 12.3. Finder, search and panel
 * values all go through it, so they are compared at the same precision.
 */
const tenths = (value: number) => Math.round(10 * value) / 10;

/** As the panel on the map tells them. */
async function panelNumbers(doc: TourDocument, terrain: RouteTerrainStore) {
  // Goes into the fake editor empty and is filled below, because the legs and the title are
  // themselves built from that editor. `Object.assign` adds to this same object, where a new one
  // would not reach whoever holds the old.
  const rooms: Partial<EditorRooms> = {};
  const editor = { ...fakeEditor({ rooms }), terrain };
  const title = createTourTitle(editor);
  Object.assign(rooms, { legs: createLegs(editor), title });
  Object.assign(editor.state, { doc, viewing: true });
  const files = createTourFiles(editor);
  // The result is dropped. What counts is the lines that are in `editor.state.samples` afterwards,
  // since the next step loads the ground beneath them.
  files.summary();
  await terrain.ensureUnder([...editor.state.samples.values()]);
  // Lines sampled before the ground was loaded must not be counted again. With the map emptied,
  // the summary below has to measure afresh.
  editor.state.samples.clear();
  title.apply();
  const { sum, generated } = files.summary();
  return {
    up: Math.round(sum!.up),
    km: tenths(sum!.length / 1000),
    hours: tenths(sum!.seconds / 3600),
    steepest: Math.round(sum!.steepest),
    grade: generated!.level!.word,
  };
}

/**
 * Taken from what the panel returns, so a number added there must also be given by
 * `finderNumbers`, or the types no longer fit.
 */
type Numbers = Awaited<ReturnType<typeof panelNumbers>>;

/** Of some tours nobody has told how long they take. */
const finderNumbers = (tour: FinderTour, { hours }: Numbers): Numbers => ({
  up: tour.asc!,
  km: tenths(tour.len! / 1000),
  hours: tour.effort_h ?? hours,
  steepest: tour.smax!,
  grade: difficultyWord({ d: tour.d!, dl: tour.dl ?? '' }),
});

test('the finder, the search and the map tell the same numbers of each tour of the network', async () => {
  await siteUrl(); // by then the world is written
  const terrain = await openMapGround(world, 'alps');
  const found = graphRows(read(`${FOLDER}/search.json`)).tours;
  const tours = parseTable(read(`${FOLDER}/finder.json`), 'alps');
  // An empty or nearly empty table would let the loop below pass without comparing much at all.
  expect(tours.length).toBeGreaterThan(50);
  for (const tour of tours) {
    const id = String(tour.tid);
    const doc = await networkTour(world, FOLDER, id);
    // The ground under the whole tour has to be there first, as the next line reads heights from
    // it to sort the parts by slope.
    await terrain.ensure(legs(doc).flatMap(({ geometry }) => geometry.coordinates));
    const panel = await panelNumbers(classifyGraphParts(doc, terrain.heightAt), terrain);
    // Where the finder has no `effort_h`, its hours are copied from the panel, so for such a tour
    // this compares the other four numbers only.
    expect(finderNumbers(tour, panel), tour.title).toEqual(panel);
    const { asc, len } = found.get(id)!;
    // The search keeps its length in metres: 12,340 becomes 12.34 km and then 12.3. Its ascent is
    // compared as it stands, so it must already be the whole number the panel rounds to.
    expect([asc, tenths(len / 1000)], tour.title).toEqual([panel.up, panel.km]);
  }
});

test.for(['alps', 'pyrenees'] as const)(
  'so do the finder and the map of the tours of the %s that are lines alone',
  async (range) => {
    await siteUrl();
    vi.spyOn(console, 'warn').mockReturnValue(); // of each track, that no worker reads it here
    const folder = `places/overlays/tours/${range}`;
    // Read from the network's one finder table whichever range is tested, because it serves only
    // to leave tours out.
    const network = parseTable(read(`${FOLDER}/finder.json`), 'alps').map(({ tid }) => tid);
    const terrain = await openMapGround(world, range);
    const { host } = fakeEditor();
    const { fields, items } = read(`${folder}/search.json`);
    // Rows are plain arrays and `fields` names their columns. With fields `['id', 'tile']`, the
    // row `[7, 'a']` makes the entry 7 → 'a', and the order of columns may change freely.
    const tiles = new Map<unknown, string>(
      items.map((row: unknown[]) => [row[fields.indexOf('id')], row[fields.indexOf('tile')]]),
    );
    const tours = parseTable(read(`${folder}/finder.json`), range);
    // The network lists such a tour with `t-` before its id: if it has `t-12`, tour 12 is passed
    // over here.
    for (const tour of tours.filter(({ tid }) => !network.includes(`t-${tid}`))) {
      const { runs } = read(`${folder}/${tiles.get(tour.tid)}.json`);
      const { line, d, dl } = runs.find(({ id }: { id: unknown }) => id === tour.tid);
      const { lon, lat } = decodeLine(line);
      // `Array.from` yields a plain array of strings even if `lon` is a typed array, whose own
      // `map` could hold nothing but numbers.
      const points = Array.from(lon, (x, i) => `<trkpt lon="${x.toFixed(6)}" lat="${lat[i]}"/>`);
      const text = `<gpx><trk><trkseg>${points.join('')}</trkseg></trk></gpx>`;
      // Just the name and the text of a file, so the line takes the same way in as a track that a
      // reader opens.
      const file = { name: 'tour.gpx', text: async () => text };
      const panel = await panelNumbers(await readTourFile(file, { host, terrain }), terrain);
      // The panel tells the sources' grade beside the ground's own.
      const grade = difficultyWord({ d, dl }) || panel.grade;
      // Only the grade is replaced on the panel's side. An empty word from the sources falls back
      // to the panel's grade, and then the two sides must agree on that.
      expect(finderNumbers(tour, panel), tour.title).toEqual({ ...panel, grade });
    }
  },
);
