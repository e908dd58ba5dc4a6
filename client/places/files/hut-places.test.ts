/*
 * Follows a hut from its slug to the points that the slug yields, through the reading of the hut
 * files, and back to the one place that the slug resolves to. The files are an in-memory table.
 */
import { expect, test } from 'vitest';
import { hutPoints, pinnedSlug, resolvePlace } from '../navigation/slugs.ts';
import { readHuts } from './hut-places.ts';

test('the address of a hut that no list holds leads to its own square, and to the hut there', async () => {
  const files: Readonly<Record<string, unknown>> = {
    'alps/index.json': { tiles: { E0110_N0465: {}, E0120_N0465: {} } },
    'alps/E0110_N0465.json': {
      pts: [1_114_000, 4_699_700, 4700, -3800],
      huts: [{ n: 'Jagdhütte', e: 2302 }, { n: 'Jagdhütte' }],
    },
    'pyrenees/index.json': { tiles: {} },
  };
  // An unlisted file throws, so reading E0120_N0465, which the index names but the table lacks,
  // would fail the test.
  const read = async (url: string) => {
    const file = files[url.replace('./places/overlays/huts/', '')];
    if (!file) throw new Error(`asked for ${url}`);
    return file;
  };
  // The second of the two namesakes: 11.14 + 0.047 and 46.997 - 0.038, as the points are stored as
  // differences.
  const hut = { name: 'Jagdhütte', kind: 'hut', lon: 11.187, lat: 46.959 };
  const slug = pinnedSlug(hut) ?? '';
  const huts = await readHuts(read, '.', hutPoints(slug));
  expect(resolvePlace(huts, slug).place).toMatchObject(hut);
});
