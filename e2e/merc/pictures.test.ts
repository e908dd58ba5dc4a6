/*
 * Checks which picture a tile ends up with and which addresses were asked for on the way, in
 * order. The page module answers in place of the services, and load() turns each outcome into
 * text. The first test runs its table in one page and then relies on what that page remembers; the
 * second counts the transfers of a shared file.
 */
import { expect, test } from '../harness.ts';
import type { Case } from './pictures.page.ts';

const MODULE = 'e2e/merc/pictures.page.ts';
type Module = typeof import('./pictures.page.ts');

const red = { colour: 'red' };
const lime = { colour: 'lime' };
const blue = { colour: 'blue' };
const none = { status: 404 };

/**
 * The width shows how much of a file was used: tile 18/5/5 is half of 17/2/2 across, so 128
 * pixels, and 16/9/9 is an eighth of 13/1/1, so 32. Aerial addresses are quadkeys with one digit a
 * zoom level, 2 for y plus 1 for x: column 3 (011) and row 5 (101) give 213.
 */
const CASES: Record<string, [Case, picture: string | null, asked: string[]]> = {
  'the aerial picture': [
    { tile: [3, 3, 5], answers: { aerial: red } },
    'bing 256 red red',
    ['aerial/213'],
  ],
  'the country’s own, as part of its finest file': [
    { tile: [18, 5, 5], country: { maxZoom: 17 }, answers: { country: lime } },
    'country 128 lime lime',
    ['country/17/2/2'],
  ],
  'a part of the satellite picture where the aerial one says that it has none': [
    {
      tile: [16, 9, 9],
      answers: { aerial: { headers: { 'X-VE-Tile-Info': 'No-Tile' } }, satellite: blue },
    },
    'eox 32 blue blue',
    ['aerial/0000000000003003', 'satellite/13/1/1'],
  ],
  'the next source when one is too slow': [
    { tile: [12, 1, 1], answers: { aerial: { ...red, waitMs: 6000 }, satellite: blue } },
    'eox 256 blue blue',
    ['aerial/000000000003', 'satellite/12/1/1'],
  ],
  'the last source’s failure': [
    { tile: [12, 2, 2], answers: { aerial: none, satellite: { status: 503 } } },
    '503 https://satellite/12/2/2',
    ['aerial/000000000030', 'satellite/12/2/2'],
  ],
  'an opaque winter picture alone': [
    { tile: [12, 3, 3], winter: true, answers: { winter: lime } },
    'winter 256 lime lime',
    ['winter/12/3/3'],
  ],
  'a transparent winter picture over the aerial one': [
    { tile: [12, 3, 3], winter: true, answers: { winter: { ...lime, clear: 0.5 }, aerial: red } },
    'bing winter 256 red lime',
    ['winter/12/3/3', 'aerial/000000000033'],
  ],
  'nothing new where winter has nothing and summer is there': [
    { tile: [12, 4, 4], winter: true, hasFallback: true, answers: { winter: none } },
    null,
    ['winter/12/4/4'],
  ],
  'summer when winter is too slow': [
    { tile: [12, 5, 5], winter: true, answers: { winter: { waitMs: 6000 }, aerial: red } },
    'bing 256 red red',
    ['winter/12/5/5', 'aerial/000000000303'],
  ],
};

test('a tile shows the best picture that its sources have', async ({ lab }) => {
  const { load } = lab.load<Module>(MODULE);
  // One page serves all cases in the order of the table, so what it learns in one is still known
  // in the next.
  for (const [name, [input, picture, asked]] of Object.entries(CASES)) {
    expect(await load(input), name).toEqual({ picture, asked });
  }
  // What is known to be missing is not asked for again.
  const again = { tile: [12, 2, 2], answers: { satellite: blue } } satisfies Case;
  // The 404 for this tile in the table keeps the aerial source out, while the satellite's 503 does
  // not stop a new try. This step must come after the table.
  expect((await load(again)).asked).toEqual(['satellite/12/2/2']);
});

test('tiles of one file share its transfer, until the last of them is given up', async ({
  lab,
}) => {
  const { shared } = lab.load<Module>(MODULE);
  // The tile left over gets its quarter of the file's side, 256 / 4 = 64 pixels, so the transfer
  // has to outlive the first tile.
  expect(await shared(1)).toEqual({ ends: ['given up', 64], aborted: 0, files: 1 });
  expect(await shared(2)).toEqual({ ends: ['given up', 'given up'], aborted: 1, files: 1 });
});
