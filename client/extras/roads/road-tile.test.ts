/*
 * Checks how raw tiles become ways and car parks, and how class codes become labels. The tiles are
 * small, handmade columns with gaps and faults in them, so most expected values can be worked out
 * by adding up steps.
 */
import { expect, test } from 'vitest';
import { messages } from '../../core/language/messages.ts';
import { roadClassInfo } from './road-class.ts';
import { decodeParkingTile, decodeRoadTile } from './road-tile.ts';

/**
 * The ids add up to 500, 520, 520 and 527. The ways take 4, 2 and 6 of the 14 numbers in `lines`;
 * the last one claims 9 points, so 18 numbers, where 2 are left, and decoding ends there.
 */
const TILE = {
  n: 4,
  id0: 500,
  dids: [20, 0, 7],
  cls: 't2p4s0r0',
  lens: [2, 1, 3, 9],
  lines: [1100000, 4700000, 10, -5, 1, 2, 1110000, 4710000, -100, 0, 0, 100, 0, 0],
  name_tab: ['Talstraße'],
  name_ix: { 2: 0, 0: 7 },
  a: [0],
  mv: [0, 2],
};

test('ways keep their ids, names and lines past one that is a mere point, up to a cut', () => {
  const ways = decodeRoadTile(TILE).map(({ lon, lat, ...way }) => ({
    ...way,
    points: [...lon].map((east, i) => [east, lat[i]]),
  }));
  // The single point of `p4` yields no way, yet its id step and its two numbers are still counted,
  // or `s0` would start in the wrong place. Name index 7 is outside the table and gives an empty
  // name.
  expect(ways).toEqual([
    {
      id: 500,
      cls: 't2',
      name: '',
      restricted: true,
      noMotor: true,
      points: [
        [11, 47],
        [11.0001, 46.99995],
      ],
    },
    {
      id: 520,
      cls: 's0',
      name: 'Talstraße',
      restricted: false,
      noMotor: true,
      points: [
        [11.1, 47.1],
        [11.099, 47.1],
        [11.099, 47.101],
      ],
    },
  ]);
});

test.each([null, [], {}, { ...TILE, n: 0 }, { ...TILE, dids: undefined }])(
  'no ways are read from %o',
  (tile) => expect(decodeRoadTile(tile)).toEqual([]),
);

// The row `[5, 5]` is dropped before the steps are added up, so it moves nothing: the second place
// is 0.01 degrees east and south of the first. Flags 68 are `LIFT` and `FEE`, 64 + 4.
test('car parks stand where the steps lead, short rows aside', () => {
  const tile = {
    n: 0,
    pk: [
      [1100000, 4700000, 68, 300, 0, 4, 0],
      [5, 5],
      [1000, -1000, 8],
    ],
    pk_names: ['Talstation'],
    pk_near: ['Gondelbahn'],
  };
  expect(decodeParkingTile(tile)).toEqual([
    { lon: 11, lat: 47, flags: 68, cap: 300, name: 'Talstation', ac: 4, near: 'Gondelbahn' },
    { lon: 11.01, lat: 46.99, flags: 8, cap: 0, name: '', ac: 0, near: '' },
  ]);
});

test.each([
  ['t5', { group: 'track', grade: 5, sac: 0, label: 'Forest road, grass and ruts' }],
  ['t8', { group: 'track', grade: 8, sac: 0, label: 'Forest road' }],
  ['s0', { group: 'road', grade: 0, sac: 0, label: 'Through road' }],
  ['p9', { group: 'path', grade: 0, sac: 9, label: 'Marked path' }],
  ['p0', { group: 'path', grade: 0, sac: 0, label: 'Marked path, hiking' }],
  ['x3', { group: 'track', grade: 0, sac: 0, label: 'Road' }],
])('class %s', (code, info) => expect(roadClassInfo(code)).toEqual(info));

// Labels are message keys, so a missing one would show up here. The kind `x` stands for unknown
// ones and covers the default case.
test('every class is translated', () => {
  const codes = [...'trsfpx'].flatMap((kind) => [...'0123456789'].map((digit) => kind + digit));
  const labels = codes.map((code) => roadClassInfo(code).label);
  expect(labels.filter((label) => !messages[label])).toEqual([]);
});
