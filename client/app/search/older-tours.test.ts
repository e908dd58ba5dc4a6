/*
 * Checks how tours of the older catalogue are read from their table, kept apart from the networks,
 * described for a day and found in their tile. The table's rows feed the comparison with the
 * networks; the day's text joins a ranking record with the present bulletin. Unusable input is to
 * give an empty list or null, not an error.
 */
import { expect, test } from 'vitest';
import { UNRANKED } from '../../finder/core/day-records.ts';
import { type DangerNow, UNKNOWN_DANGER } from '../../finder/core/tour-day.ts';
import { beyondNetworks, olderTourDay, olderTourRows, tourInTile } from './older-tours.ts';

const FIELDS = ['id', 'name', 'terms', 'tile', 'lon', 'lat', 'flags', 'from', 'to'];

test('only tours that start outside the networks stay with the older catalogue', () => {
  const rows = olderTourRows(
    {
      fields: FIELDS,
      items: [
        [1, 'Inside', 'inside', 'E0110_N0470', 11, 47, 0, 'Vent', ''],
        [2, 'Outside', 'outside', 'E0115_N0470', 11.5, 47, 3, '', null],
        [4, '', 'silvretta', 'E0115_N0470', 11.6, 47, 0, 'Galtür', 'Piz Buin'],
        [3, 'Nowhere', 'nowhere', 'E0115_N0470', null, null, 0, '', ''],
      ],
    },
    'alps',
  );
  // The tour without coordinates is dropped. In the others the id becomes a string and a null end
  // an empty one.
  expect(rows).toHaveLength(3);
  expect(rows[1]).toMatchObject({ id: '2', traverse: true, from: '', to: '', region: 'alps' });
  const names = (...networks: { bbox?: unknown }[]) =>
    beyondNetworks(rows, networks).map(({ name }) => name);
  // The box reaches east to 11.3, so the tour at 11 falls inside and those at 11.5 and 11.6 stay.
  // The nameless one is called after its two ends.
  expect(names({ bbox: [10, 46, 11.3, 48] })).toEqual(['Outside', 'Galtür – Piz Buin']);
  // A network without a box leaves no older tour at all.
  expect(names({ bbox: [10, 46, 11.3, 48] }, {})).toEqual([]);
  expect(olderTourRows('<html>', 'alps')).toEqual([]);
});

const STEEP = '120\u00a0m of 30°+ in the problem zones';
// Each row's three texts follow the order of the dangers below: in force, preview, ended. The
// estimate was made for level 2, so it does not count for the preview of level 3. The bulletin's
// check does, and the higher level of the region is added.
test.each([
  [
    'nobody',
    'none',
    {},
    [
      'avalanche 2 (tour not checked)',
      'avalanche 3 (preview, tour not checked)',
      'avalanche 2 (bulletin no longer valid, tour not checked)',
    ],
  ],
  [
    'an estimate',
    'estimate',
    { l: 2, cm: 0 },
    [
      'avalanche 2',
      'avalanche 3 (preview, tour not checked)',
      'avalanche 2 (bulletin no longer valid)',
    ],
  ],
  [
    'a bulletin',
    'bulletin',
    { l: 2, cm: 120 },
    [
      `avalanche 2 · ${STEEP}`,
      `avalanche 2 (preview) · ${STEEP} · up to level 3 in the region`,
      `avalanche 2 (bulletin no longer valid) · ${STEEP}`,
    ],
  ],
] as const)('the present bulletin counts for a tour checked by %s', (_, src, found, texts) => {
  const record = { score: 60, listed: true, why: '', src, ...found };
  const dangers = [
    { ...UNKNOWN_DANGER, level: 2 },
    { ...UNKNOWN_DANGER, level: 3, isPreview: true },
    { ...UNKNOWN_DANGER, level: 2, hasEnded: true },
  ];
  expect(dangers.map((now) => olderTourDay(record, now, '2020-01-20'))).toEqual(
    texts.map((text) => `Mon 20 Jan: score 60 · ${text}`),
  );
});

test('of a tour that no ranking has, the danger is told alone', () => {
  // Only a known level gives a text; a mere lower bound, as in the last case, gives none.
  const dangers: DangerNow[] = [
    { ...UNKNOWN_DANGER, level: 3, isPreview: true },
    UNKNOWN_DANGER,
    { ...UNKNOWN_DANGER, atLeast: 2, sub: '+' }, // one of its ends is not rated
  ];
  expect(dangers.map((now) => olderTourDay(UNRANKED, now, '2020-01-20'))).toEqual([
    'avalanche 3 (preview, tour not checked)',
    '',
    '',
  ]);
});

test('finds a tour in its tile by the id that the table names', () => {
  // The first pair is a position in hundred-thousandths of a degree, the next a step from it:
  // 1100000 + 10 gives 11.0001, and 4700000 − 5 gives 46.99995. The empty run before it must be
  // passed over, and the number 7 must match the string '7'.
  const tile = { runs: [null, { id: 7, line: [1100000, 4700000, 10, -5, 3] }] };
  expect(tourInTile(tile, '7')).toMatchObject({
    lon: Float64Array.of(11, 11.0001),
    lat: Float64Array.of(47, 46.99995),
  });
  expect([tourInTile(tile, '8'), tourInTile(null, '7')]).toEqual([null, null]);
});
