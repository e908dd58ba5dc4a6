/*
 * Checks how published tiles of the tour network are decoded and how their connections come to
 * look. Small hand-made rows and files go straight into the readers of drawn lines, records,
 * places, index, bounds and folder names, and into the ribbon style. Nothing is fetched and no
 * test changes what they share, so their order is free.
 */
import { expect, test } from 'vitest';
import {
  connectionRecords,
  decodeConnTile,
  graphCovers,
  graphIndex,
  tilePlaces,
  tourgraphRegion,
} from './graph-files.ts';
import { ribbonStyle } from './ribbon-style.ts';

/**
 * Steps count in 1e-5 degrees, a start and then differences: `line(11, 2)` runs from 11, 47 to
 * 11.0001, 46.99995.
 */
const line = (lon: number, records: number) => [[lon * 1e5, 4_700_000, 10, -5], null, records];
const SEASON = [15, 15, 3, 0, 0, 0, 0, 0, 0, 0, 0, 15];

/** A connection in the columns' own order. */
const row = (
  id: number,
  more: { mode?: string; up?: number; flags?: number; lines?: unknown } = {},
) => {
  const { mode = 'ski', up = 3, flags = 0, lines = [line(11, 2)] } = more;
  return [id, 'hut:n1', 'summit:n2', mode, 5, up, 4, 'x', SEASON, flags, lines];
};

test('the line that most records follow is drawn, and lifts are kept without being drawn', () => {
  // In row 1 the first line has too few steps, whatever its 99 records; of the two with 9 the
  // earlier wins, so place 2 at 11.5 is drawn. Rows 2 and 3 are lifts by mode and by flag, and row
  // 6 is one column short of a whole row.
  const tile = [
    row(1, { lines: [[[11], null, 99], line(11, 7), line(11.5, 9), line(12, 9)] }),
    row(2, { mode: 'lift:gondola' }),
    row(3, { flags: 2 }),
    row(4, { lines: [] }),
    row(5, { up: 0, flags: 16 }),
    row(6).slice(0, 10),
  ];
  const drawn = decodeConnTile({ tile: 'E0110_N0470', conn: tile });
  expect(drawn.map(({ id, line, lon, down, season }) => [id, line, lon[0], down, season])).toEqual([
    ['c1', 2, 11.5, false, SEASON],
    ['c5', 0, 11, true, null],
  ]);
  const records = connectionRecords(tile);
  expect(records.map(({ id, lines }) => [id, lines.length])).toEqual([
    [1, 3],
    [2, 1],
    [3, 1],
    [4, 0],
    [5, 1],
  ]);
  expect(records[1]?.lines[0]?.[1]).toEqual([11.0001, 46.99995]);
});

test('columns are found by their names', () => {
  const fields = ['lines', 'unknown', 'id', 'ref'];
  const rows = [[[line(11, 1)], 'y', 'k7', 42]];
  expect(connectionRecords({ fields, rows })).toMatchObject([{ id: 'k7', ref: '42', mode: '' }]);
});

test('places without a position are left out', () => {
  // A null longitude must not turn into 0, which would be a real position; the text '47' does
  // count.
  const nodes = { 'hut:n1': [11, '47', 'hut'], 'fork:u2': [null, 47], 'end:3': 5 };
  expect(tilePlaces({ nodes })).toEqual([{ id: 'hut:n1', kind: 'hut', lon: 11, lat: 47 }]);
  expect(tilePlaces({ nodes: null })).toEqual([]);
});

test('an index lists the tiles of the kind asked for', () => {
  const file = { bbox: [10, 46, 11, 47] as const, conn_tiles: ['E0110_N0465'] };
  expect(Object.keys(graphIndex(file, 'conn_tiles').tiles ?? {})).toEqual(['E0110_N0465']);
  expect(graphIndex(file, 'unsorted_tiles').tiles).toEqual({});
});

// Edges count as inside, a missing corner makes the box a point, and three bounds are no box.
test.each([
  [[10, 46, 11, 47], [11, 46.5], true],
  [[10, 46, 11, 47], [10.5, 46.5, 11.1, 46.6], false],
  [[10, 46, 11], [10.5, 46.5], false],
])('%o covers %o: %s', (bounds, [west, south, ...corner], covered) => {
  expect(graphCovers(bounds, west as number, south as number, ...corner)).toBe(covered);
});

// Only the first name counts: if it is empty or looks like a path, the range's own folder is used,
// and `b` does not move up.
test.each([
  ['alps', '', 'tirol'],
  ['pyrenees', '', 'pyrenees'],
  ['pyrenees', 'tgregions= copy ,b', 'copy'],
  ['alps', 'tgregions= ,b', 'tirol'],
  ['alps', 'tgregions=../../../tour/nice.tour%3F', 'tirol'],
  [null, '', null],
] as const)('the network of %s with "%s" lies in %s', (region, query, folder) => {
  expect(tourgraphRegion(region, new URLSearchParams(query))).toBe(folder);
});

// Months count from 0, so month 2 meets the 3 in SEASON and month 3 a 0.
test.each([
  ['goals', { obj: 1 }, 0, 1.2, 0xf8fafc],
  ['many goals', { obj: 25 }, 2, 5, 0xa8b4c6],
  ['many goals of a way down', { obj: 25, down: true }, 3, 2.4, 0x6495b3],
  ['no day', { obj: 10 }, -1, 3.82, 0xc4cdd9],
  ['no known season', { obj: 0, down: true, season: null }, 0, 1.2, 0x8ebcd7],
])('a ribbon with %s', (_, ribbon, month, widthPx, colour) => {
  const style = ribbonStyle({ down: false, season: SEASON, ...ribbon }, month);
  expect([(2.6 * style.wmul).toFixed(2), style.color]).toEqual([widthPx.toFixed(2), colour]);
});
