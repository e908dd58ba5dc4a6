/*
 * Runs the search index and the range files together on tables in memory, through one `read` that
 * both share. A test takes files away or changes them, then looks at the rows returned or at those
 * handed to the search box. The index remembers what it has read, so each test builds its own
 * `world`, and later openings in a test build on what earlier ones left.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { RegionId } from '../../geo/regions.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import { createRangeFiles } from './range-files.ts';
import { createSearchIndex } from './search-index.ts';

const CORE = './places/tirol_places.json';
const SKI = './places/ski_areas_alps.json';
const REST = './places/regions/alps/search.json';

/** Columns stand in any order, beside others. */
const table = (...rows: readonly (readonly [kind: string, name: string, lat?: number])[]) => ({
  fields: ['unknown', 'kind', 'lat', 'lon', 'name', 'tier'],
  items: rows.map(([kind, name, lat = 47]) => ['x', kind, lat, 11, name, 0]),
});

const FILES = {
  [CORE]: table(['town', 'Sölden'], ['ski', 'Old lift'], ['hut', 'Gipfelhaus']),
  [SKI]: table(['ski', 'Gletscher']),
  [REST]: table(['town', 'Meran']),
  './places/ski_areas_pyrenees.json': table(['ski', 'Baqueira']),
  './places/regions/pyrenees/search.json': table(['peak', 'Aneto']),
};

function world(missing: readonly string[] = []) {
  const files: Record<string, unknown> = { ...FILES };
  // Only this world's copy loses the file, so `FILES` can bring it back later.
  for (const path of missing) delete files[path];
  const asked: string[] = [];
  const box = new Map<RegionId, readonly PlaceRow[]>();
  // Looks the path up when asked, so a test may add or delete files between openings. Failed reads
  // count in `asked` too.
  const read = async (path: string) => {
    asked.push(path);
    if (!(path in files)) throw new Error(`404 ${path}`);
    return files[path];
  };
  const ranges = createRangeFiles(read);
  const index = createSearchIndex({
    files: ranges,
    read,
    root: '.',
    search: () => ({ setRegion: () => {}, setRegionIndex: (id, rows) => void box.set(id, rows) }),
    region: () => 'alps',
  });
  const names = (id: RegionId) => box.get(id)?.map(({ name }) => name);
  const open = () => index.loadSearchIndex({ all: true, region: 'alps' });
  return { files, asked, index, names, open, ranges };
}

beforeEach(() => void vi.spyOn(console, 'warn').mockReturnValue());

test('the search has all places of both ranges, and reads each file once', async () => {
  const { asked, index, names, open } = world();
  const rows = await open();
  expect(names('alps')).toEqual(['Sölden', 'Gipfelhaus', 'Gletscher', 'Meran']);
  expect(names('pyrenees')).toEqual(['Baqueira', 'Aneto']);
  expect(rows[0]).toMatchObject({ kind: 'town', lat: 47, tier: 3, ele: 0, region: 'alps' });
  expect(index.isComplete()).toBe(true);
  // A complete range returns its stored rows, and `push` leaves the list alone for an array it
  // already has, so the very same list comes back.
  expect(await open()).toBe(rows);
  expect(asked).toHaveLength(5);
});

test.each([REST, SKI, CORE])('without %s the rest is found, until the file comes', async (path) => {
  const { files, index, names, open } = world([path]);
  await open();
  const found = names('alps');
  expect(found).not.toEqual([]);
  expect(index.isComplete()).toBe(false);
  // With every file gone, further openings can read nothing new, and must not cost the rows
  // already found.
  for (const each of Object.keys(FILES)) delete files[each];
  for (let i = 0; i < 4; i++) await open();
  expect(names('alps')).toEqual(found);

  Object.assign(files, FILES);
  await open();
  expect(names('alps')).toEqual(['Sölden', 'Gipfelhaus', 'Gletscher', 'Meran']);
  expect(index.isComplete()).toBe(true);
});

test('without any file the places that the page brings are found by their folded names', async () => {
  const { open } = world(Object.keys(FILES));
  const rows = await open();
  expect(rows.find(({ name }) => name === 'Sölden')).toMatchObject({
    terms: 'solden',
    region: 'alps',
  });
});

// 0.05 degrees of latitude are about 5.6 km, near enough: the area takes the hut's place and the
// hut's own row goes. 0.08 degrees, about 8.9 km, are too far, so both rows named Fern stay. A
// hyphen or a capital does not keep names apart.
test('a ski area moves to the hut of its name on the mountain, if that is near', async () => {
  const { files, ranges } = world([SKI]);
  files[CORE] = table(
    ['ski', 'Hoch-Alm', 47],
    ['hut', 'Hochalm', 47.05],
    ['ski', 'Fern', 47],
    ['hut', 'Fern', 47.08],
  );
  const rows = await ranges.fetchRegionBase('alps');
  expect(rows.map(({ kind, name, lat }) => [kind, name, lat])).toEqual([
    ['ski', 'Hoch-Alm', 47.05],
    ['ski', 'Fern', 47],
    ['hut', 'Fern', 47.08],
  ]);
});
