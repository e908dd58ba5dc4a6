/*
 * Follows one small tile from its raw rows to the short words and the card. The decoded toilets
 * are used by all later steps, so a change to the tile shifts most expectations. `place` stands in
 * for the map's own placing and keeps just the coordinates and the row's index.
 */
import { expect, test } from 'vitest';
import { letterFace } from '../signs/letter-face.ts';
import { toiletCard, toiletWords } from './toilet-card.ts';
import { decodeWcTile, WC } from './toilet-tile.ts';

const place = (at: number, lon: number, lat: number) => ({ lon, lat, x: 0, z: 0, _k: String(at) });

test('toilets stand a step from the one before, and those in ski areas come first', () => {
  // The row of two numbers is dropped before the steps are added up, so its 100 moves nothing:
  // 1,100,000 is 11°, and 1000 more makes 11.01°. An index of -1, or one without a table, gives an
  // empty text, which leaves the last row in tier 3.
  const tile = {
    pts: [
      [1_100_000, 4_700_000, WC.SKI | WC.WC_YES, 0, -1, 0, 0],
      [100, 100],
      [1000, 0, WC.FEE],
      [0, 1000, 0, -1, 7],
    ],
    names: ['Gipfelhaus'],
    hours: ['08:00-16:30'],
    ski: ['Sölden'],
  };
  const toilets = decodeWcTile(tile, place);
  expect(toilets.map(({ lon, lat, t }) => [lon, lat, t])).toEqual([
    [11, 47, 1],
    [11.01, 47, 2],
    [11.01, 47.01, 3],
  ]);
  expect(toilets.map(toiletWords)).toEqual([
    ['Gipfelhaus', 'wheelchair accessible', 'Sölden'],
    ['Public toilets', 'fee'],
    ['Public toilets'],
  ]);
  expect(toiletCard(toilets[0]!, letterFace('WC', '#fff'), Number.NaN)).toMatchObject({
    title: 'Gipfelhaus',
    rows: [
      ['opening hours', '08:00-16:30'],
      ['fee', 'not mapped'],
      ['wheelchair', 'accessible'],
      ['ski area', 'Sölden'],
    ],
  });
  // 60 letters just fit for the operator, while 81 are too many for the hours. The `SKI` bit is
  // still set, so the row says "yes" without a name.
  const other = { ...toilets[0]!, ski: '', op: 'o'.repeat(60), hours: 'h'.repeat(81) };
  const { rows } = toiletCard(other, letterFace('WC', '#fff'), Number.NaN);
  expect(rows).toEqual(
    expect.arrayContaining([
      ['ski area', 'yes'],
      ['operator', other.op],
      ['opening hours', `${'h'.repeat(78)}…`],
    ]),
  );
  expect(decodeWcTile(null, place)).toEqual([]);
});
