/*
 * Checks which tables make up the list of a range, and what is fetched again after a failure. A
 * record of files by address stands for the server, and tests change it between loads to let files
 * appear or fail. The addresses asked for are written down, which shows that a complete range
 * causes no more requests.
 */
import { expect, test } from 'vitest';
import { createTourTables } from './tour-tables.ts';

const GRAPH = 'places/overlays/tourgraph/tirol';
const OLD = 'places/overlays/tours/alps/finder.json';

/**
 * The field "fun_asp" marks the network's own form by being named, even though its only value is
 * null.
 */
const ranked = {
  fields: ['id', 'name', 'lon', 'lat', 'fun_asp'],
  items: [['t-1', 'Habicht', 11.2, 47, null]],
};
const older = {
  fields: ['id', 'name', 'from', 'to', 'g', 'v', 'lon', 'lat'],
  items: [
    [1, 'Habicht', 'Gschnitz', 'Habicht', 1, 1, 11.2, 47],
    [2, 'Serles', 'Matrei', 'Serles', 2, 2, 11.38, 47.1],
  ],
};
/**
 * The eastern bound is 11.3. The older Habicht at 11.2 lies within and is left out, so it isn't
 * listed twice, while Serles at 11.38 lies beyond and is added.
 */
const index = { bbox: [10, 46, 11.3, 48] };

/** Files by their addresses; a number is the status of an answer without one. */
function tablesFrom(files: Record<string, unknown>) {
  const asked: string[] = [];
  const tables = createTourTables({
    regions: ['alps'],
    async fetchJSON(url) {
      asked.push(url);
      const file = files[url] ?? 404;
      // The status decides what a failure means: 404 says that there is no such file, while 503
      // leaves the range cut and to be asked for again.
      if (typeof file === 'number') throw Object.assign(new Error(url), { status: file });
      return file;
    },
  });
  const names = async () => (await tables.load()).map(({ name }) => name);
  return { tables, names, asked };
}

test.each<[string, Record<string, unknown>, string[]]>([
  [
    'the older table fills in where the network ends',
    { [`${GRAPH}/finder.json`]: ranked, [`${GRAPH}/index.json`]: index, [OLD]: older },
    ['Habicht', 'Serles'],
  ],
  [
    'a network without bounds stands alone',
    { [`${GRAPH}/finder.json`]: ranked, [OLD]: older },
    ['Habicht'],
  ],
  [
    'an older form in the place of the newest is all',
    { [`${GRAPH}/finder.json`]: older },
    ['Habicht', 'Serles'],
  ],
  ['the older table is all that there is', { [OLD]: older }, ['Habicht', 'Serles']],
  [
    'a table that makes no tours counts as none',
    { [`${GRAPH}/finder.json`]: { ...ranked, items: [null] }, [OLD]: older },
    ['Habicht', 'Serles'],
  ],
])('%s', async (_, files, names) => {
  expect(await tablesFrom(files).names()).toEqual(names);
});

test('what could not be read is read anew when asked again, and nothing else is', async () => {
  const files: Record<string, unknown> = { [`${GRAPH}/finder.json`]: 503, [OLD]: 503 };
  const { tables, names, asked } = tablesFrom(files);
  expect(await names()).toEqual([]);
  expect(tables.isCut).toBe(true);

  files[OLD] = older;
  expect(await names()).toEqual(['Habicht', 'Serles']);
  // The older table fills the list, but the network's own still fails, so the range stays cut.
  expect(tables.isCut).toBe(true);

  Object.assign(files, { [`${GRAPH}/finder.json`]: ranked, [`${GRAPH}/index.json`]: index });
  files[OLD] = 503; // it was read before
  const reading = names();
  // The mark goes only when the reading is done, so whoever asks in between still hears of the
  // gap.
  expect(tables.isCut).toBe(true);
  expect(await reading).toEqual(['Habicht', 'Serles']);
  expect(tables.isCut).toBe(false);
  const before = asked.length;
  await names();
  expect(asked.length).toBe(before);
});
