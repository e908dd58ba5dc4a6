import { expect, test } from 'vitest';
import { byteAt, decodeRle, keysNeeded, NX, pixelOf, prepareIndex } from './tiles.ts';
import { coverageAlong, coverageClass, coverageLines } from './words.ts';

test('finds the tile and cell of a point, also on edges and west of Greenwich', () => {
  expect(pixelOf(10.55, 47.05)).toEqual({ key: 'E0105_N0470', c: 50, r: 60 });
  expect(pixelOf(10.6, 47.1)).toEqual({ key: 'E0106_N0471', c: 0, r: 119 });
  expect(pixelOf(-0.25, 42.79).key).toBe('W0003_N0427');
});

test('decodes runs, and cuts those that reach past the tile', () => {
  expect(decodeRle(Uint8Array.of(23, 0)).every((byte) => byte === 23)).toBe(true);
  // Three bytes need two bits: 5 cells on, 300 of the third; then the first to the end and beyond.
  const run = (length: number, index: number) => 4 * length + index;
  const varint = (n: number) => [(n % 128) + 128, Math.floor(n / 128)];
  const palette = [21, 22, 112];
  const file = [
    0,
    3,
    ...palette,
    5,
    ...varint(run(300, 2)),
    10,
    0xff,
    0xff,
    0xff,
    0xff,
    0xff,
    0x7c,
  ];
  const cells = decodeRle(Uint8Array.from(file));
  expect([cells[4], cells[5], cells[304], cells[305]]).toEqual([0, 112, 112, 0]);
  expect(cells[315]).toBe(cells[11_999]);
});

test('reads a cell from its tile, a uniform tile, or none', () => {
  const index = prepareIndex({
    build: 'b1',
    tiles: { 470: [[105, 106]] },
    uniform: { 112: { 471: [[105, 105]] } },
    sources: {
      AT: { data_date: '2026-09' },
      ES: { data_date: '2026' },
      MODEL: { data_date: '2025' },
    },
  });
  expect(index).toMatchObject({ dir: 'b1', dateText: 'AT 2026-09, model 2025' });
  const tile = new Uint8Array(NX * 120);
  tile[60 * NX + 50] = 22;
  const tiles = new Map([['E0105_N0470', tile]]);
  expect(byteAt(index, tiles, 10.55, 47.05)).toBe(22);
  expect(byteAt(index, tiles, 10.65, 47.05)).toBeUndefined();
  expect(byteAt(index, tiles, 10.55, 47.15)).toBe(112);
  expect(byteAt(index, tiles, 9, 45)).toBe(0);
  expect([...keysNeeded(index, [10.55, 10.55, Number.NaN], [47.05, 47.15, 47])]).toEqual([
    'E0105_N0470',
  ]);
});

test.each([
  [112, true, 'a rough model predicts no network'],
  [115, false, 'a rough model predicts 2+ networks'],
  [7, false, 'no mobile coverage data'],
  [20, true, 'no operator claims mobile coverage'],
  [18, false, 'only 2G claimed'],
  [22, false, '2+ operators claim 4G'],
])('byte %d', (byte, none, text) => {
  expect(coverageClass(byte)).toMatchObject({ none, text });
});

test.each([
  [
    'all good',
    { 22: 2000 },
    [
      "No gap in the operators' coverage forecast. That does not mean you will have a signal everywhere.",
    ],
  ],
  ['nothing known', { 0: 500 }, ['No mobile coverage data for this part of the map.']],
  [
    'a hole, and a little of one operator',
    { 16: 995, 21: 140, 22: 9000 },
    ["About 10 % of the ascent (1000 m) is outside every operator's coverage forecast."],
  ],
  [
    'short gaps on a long way',
    { 16: 60, 112: 40, 22: 19_900 },
    [
      "Under 1 % of the ascent (60 m) is outside every operator's coverage forecast.",
      "A rough model predicts no network for under 1 % of the ascent (40 m). No operator publishes a forecast there; this is Velmora's line-of-sight estimate from crowd-sourced mast positions.",
    ],
  ],
  [
    'the corner of a cell',
    { 16: 4, 22: 9000 },
    [
      "No gap in the operators' coverage forecast. That does not mean you will have a signal everywhere.",
    ],
  ],
  [
    'one operator',
    { 21: 150, 22: 19_850 },
    ['Only one operator claims coverage for under 1 % of the ascent (150 m).'],
  ],
  [
    'model and holes',
    { 114: 900, 0: 100 },
    [
      "No gap in the operators' coverage forecast or the model's prediction where it has data. That does not mean you will have a signal everywhere.",
      'No coverage data for 10 % of the ascent (outside the countries included so far).',
    ],
  ],
])('lines for a stretch: %s', (_name, metresByByte, lines) => {
  const bytes = Object.keys(metresByByte).map(Number);
  const w = Object.values(metresByByte);
  const along = coverageAlong({ lon: bytes, lat: bytes, w }, (byte) => byte);
  expect(coverageLines(along).map(({ text }) => text)).toEqual(lines);
  expect(coverageLines(coverageAlong({ lon: [0], lat: [0], w: [10] }, () => undefined))).toEqual(
    [],
  );
});
