/*
 * Checks how a region's bulletin turns into rows of level, elevation, aspect mask and flags, and
 * how the rows of several regions fill one table. Small bulletins go through `dayOf`, which wraps
 * them in a day file with a single region, and from there into `regionRows` or `bulletinTable`.
 * Expected rows are bare number tuples whose order counts, since a region's first row has to be
 * its riskiest. The bulletins at the top serve more than one case, so a change to one of them
 * moves several expectations.
 */
import { expect, test } from 'vitest';
import type { AvalancheDayFile, Bulletin } from '../day-file.ts';
import { FLAG, type ModelInputs } from '../inputs-row.ts';
import { aofOf, dceOf, type InputsOptions, regionRows } from './bulletin-inputs.ts';
import { bulletinTable } from './bulletin-table.ts';

const { TREELINE, BELOW, WET, OUTLOOK, DEFAULT_L1, ESTIMATED } = FLAG;
/**
 * The bits run clockwise from north, so south-east is 8 and north-west 128. That explains the
 * masks written as plain numbers below: 131 is NW, N and NE (128 + 1 + 2), and 207 adds E, SE and
 * W (4 + 8 + 64).
 */
const [N, NE, E, S] = [1, 2, 4, 16];

/**
 * The estimate stands beside the bulletin in each file made here, so a result shows which of the
 * two was used. `regions` points to the bulletin by its index.
 */
const dayOf = (bulletin: Omit<Bulletin, 'src'>, status = 'ok'): AvalancheDayFile => ({
  regions: { here: 0 },
  bulletins: [{ src: 'a', ...bulletin }],
  coverage: { a: { status } },
  estimates: { here: { dl: 2.4, ce: 2100, asp: ['N'] } },
});

type Numbers = readonly [dl: number, ce: number, aspMask: number, flags: number];
/**
 * Four decimals make the thirds of a sub-level comparable: level 3 with `+` becomes 3.3333, with
 * `-` 2.6667.
 */
const numbers = ({ dl, ce, aspMask, flags }: ModelInputs): Numbers => [
  Number(dl.toFixed(4)),
  ce,
  aspMask,
  flags,
];

/**
 * Both problems have level 3 of their own, so the band of that level adds no row. The sub-level
 * outweighs the height: a score of about 3333 - 2.4 beats 2667 - 2, which puts the wind slab first
 * although it begins higher up.
 */
const coreZones: Omit<Bulletin, 'src'> = {
  danger: { all_day: [{ lvl: 3 }] },
  problems: [
    { type: 'persistent_weak_layers', lvl: 3, sub: '-', asp: ['N'], lo: 2000 },
    { type: 'wind_slab', lvl: 3, sub: '+', asp: ['NW', 'N', 'NE'], lo: 2400 },
  ],
};

/**
 * Without a level of its own, a problem takes that of the worst band it reaches. The wind slab
 * touches both bands and gets 3, but keeps its own bound of 2000 m instead of the band's 2200 m.
 */
const bands: Omit<Bulletin, 'src'> = {
  danger: {
    all_day: [
      { lvl: 3, lo: 2200 },
      { lvl: 2, hi: 2200 },
    ],
  },
  problems: [
    { type: 'wind_slab', asp: ['N', 'NE', 'E'], lo: 2000 },
    { type: 'persistent_weak_layers', asp: ['N'], lo: 2400 },
  ],
};

/**
 * In the morning the gliding snow is the only problem, so its row ends at the band's 2000 m. In
 * the afternoon there are two problems and it keeps its own 2300 m. With no half asked, the
 * afternoon wins by its first row: 3000 + 2.6 against 2000 + 2.
 */
const split: Omit<Bulletin, 'src'> = {
  danger: {
    earlier: [
      { lvl: 1, lo: 2000 },
      { lvl: 2, hi: 2000 },
    ],
    later: [{ lvl: 3, hi: 2600 }],
  },
  problems: [
    { type: 'wet_snow', per: 'later', asp: ['S'] },
    { type: 'gliding_snow', per: 'all_day', asp: ['S'], hi: 2300 },
  ],
};

// At one level, the row with more ground goes first: the lower bound where danger lies above it,
// the higher one where it lies below, hence 2400 m before 2000 m for the two wet problems. A whole
// level weighs 1000 and a height of 2600 m only 2.6, so height merely breaks ties. Level 1 swaps
// the problem's zone for the default: south from 2800 m becomes 2000 m and mask 207. `BELOW` needs
// a missing lower bound, so the band from 2000 to 2600 m goes without it.
test.each<[string, Omit<Bulletin, 'src'>, InputsOptions, readonly Numbers[]]>([
  [
    'core zones',
    coreZones,
    {},
    [
      [3.3333, 2400, 131, 0],
      [2.6667, 2000, N, 0],
    ],
  ],
  [
    'bands with two problems',
    bands,
    {},
    [
      [3, 2000, N | NE | E, 0],
      [3, 2400, N, 0],
    ],
  ],
  [
    'a problem of all aspects and heights among others',
    {
      danger: { all_day: [{ lvl: 3 }] },
      problems: [{ type: 'new_snow' }, { type: 'wind_slab', asp: ['N'], lo: 2400 }],
    },
    {},
    [
      [3, 0, 255, 0],
      [3, 2400, N, 0],
    ],
  ],
  [
    'level 4 with a lesser problem, which alone has a level of its own',
    {
      danger: { all_day: [{ lvl: 4 }] },
      problems: [
        { type: 'wind_slab', asp: ['N', 'NE', 'E'], lo: 2200 },
        { type: 'gliding_snow', lvl: 2, hi: 2600 },
      ],
    },
    {},
    [
      [4, 2200, N | NE | E, 0],
      [2, 2600, 255, BELOW | WET],
    ],
  ],
  [
    'such a problem among bands: each whose level it has not is read too',
    {
      danger: {
        all_day: [
          { lvl: 4, lo: 2600 },
          { lvl: 3, hi: 2600 },
        ],
      },
      problems: [
        { type: 'wind_slab', asp: ['N'], lo: 2600 },
        { type: 'gliding_snow', lvl: 2, hi: 2400 },
      ],
    },
    {},
    [
      [4, 2600, N, 0],
      [3, 2600, 255, BELOW],
      [2, 2400, 255, BELOW | WET],
    ],
  ],
  [
    'a lesser level below the rated problem: nothing threatens there',
    {
      danger: {
        all_day: [
          { lvl: 3, lo: 2200 },
          { lvl: 2, hi: 2200 },
        ],
      },
      problems: [{ type: 'wind_slab', lvl: 3, asp: ['N'], lo: 2200 }],
    },
    {},
    [[3, 2200, N, 0]],
  ],
  [
    'a level high up that no problem reaches',
    {
      danger: {
        all_day: [
          { lvl: 2, hi: 2600 },
          { lvl: 4, lo: 2600 },
        ],
      },
      problems: [
        { type: 'wet_snow', asp: ['S'], hi: 2000 },
        { type: 'gliding_snow', asp: ['S'], hi: 2400 },
      ],
    },
    {},
    [
      [4, 2600, 255, 0],
      [2, 2400, S, BELOW | WET],
      [2, 2000, S, BELOW | WET],
    ],
  ],
  [
    'a single problem far below the highest level',
    {
      danger: {
        all_day: [
          { lvl: 4, lo: 2400 },
          { lvl: 3, hi: 2400 },
        ],
      },
      problems: [{ type: 'gliding_snow', asp: ['S'], hi: 2000 }],
    },
    {},
    [
      [4, 2400, 255, 0],
      [3, 2000, S, BELOW | WET],
    ],
  ],
  [
    'a preview with a considerable level below the high one',
    {
      outlook: true,
      danger: {
        all_day: [
          { lvl: 4, lo: 2200 },
          { lvl: 3, hi: 2200 },
        ],
      },
    },
    {},
    [
      [4, 2200, 255, OUTLOOK],
      [3, 2200, 255, BELOW | OUTLOOK],
    ],
  ],
  [
    'the same levels with a problem higher up: below, no slope is redder than there',
    {
      danger: {
        all_day: [
          { lvl: 4, lo: 2200 },
          { lvl: 3, hi: 2200 },
        ],
      },
      problems: [{ type: 'wind_slab', asp: ['N'], lo: 2200 }],
    },
    {},
    [[4, 2200, N, 0]],
  ],
  ...[1, 2].map((count): [string, Omit<Bulletin, 'src'>, InputsOptions, readonly Numbers[]] => [
    `the same levels with ${count} problems at all heights`,
    {
      danger: {
        all_day: [
          { lvl: 4, lo: 2200 },
          { lvl: 3, hi: 2200 },
        ],
      },
      problems: Array.from({ length: count }, () => ({ type: 'new_snow' })),
    },
    {},
    [
      [4, 2200, 255, 0],
      [3, 2200, 255, BELOW],
    ],
  ]),
  [
    'a level for the whole day beside that of the morning',
    { danger: { all_day: [{ lvl: 4, lo: 2200 }], earlier: [{ lvl: 1, hi: 2200 }] } },
    { period: 'morning' },
    [[4, 2200, 255, 0]],
  ],
  ['a highest level and nothing else', { max: 4 }, {}, [[4, 0, 255, 0]]],
  [
    'level 1',
    { danger: { all_day: [{ lvl: 1 }] }, problems: [{ type: 'wind_slab', asp: ['S'], lo: 2800 }] },
    {},
    [[1, 2000, 207, DEFAULT_L1]],
  ],
  [
    'wet snow up to a height',
    { danger: { all_day: [] }, problems: [{ type: 'wet_snow', lvl: 2, hi: 1800 }] },
    {},
    [[2, 1800, 255, BELOW | WET]],
  ],
  [
    'a band between two heights, which counts from the lower one up',
    { danger: { all_day: [{ lvl: 3, lo: 2000, hi: 2600 }] } },
    {},
    [[3, 2000, 255, 0]],
  ],
  [
    'a preview that begins at the treeline',
    { outlook: true, danger: { all_day: [{ lvl: 3, lo: 'treeline' }] } },
    {},
    [[3, 1900, 255, TREELINE | OUTLOOK]],
  ],
  [
    "the same at the region's own treeline",
    { danger: { all_day: [{ lvl: 3, lo: 'treeline' }] } },
    { treeline: 2000, regionTl: 2050 },
    [[3, 2050, 255, TREELINE]],
  ],
  [
    'a morning, with the problem of the whole day',
    split,
    { period: 'morning' },
    [[2, 2000, S, BELOW | WET]],
  ],
  [
    'the worse half where none is asked',
    split,
    {},
    [
      [3, 2600, S, BELOW | WET],
      [3, 2300, S, BELOW | WET],
    ],
  ],
  [
    'an afternoon alone, asked for the morning',
    { danger: { later: [{ lvl: 4, lo: 1500 }] } },
    { period: 'morning' },
    [[4, 1500, 255, 0]],
  ],
])('%s', (_, bulletin, options, rows) => {
  // A single row from the bulletin is enough to keep the estimate of 2.4 out of the result.
  const daily = dayOf(bulletin);
  expect(regionRows(daily, 'here', options).map(numbers)).toEqual(rows);
});

test('twice the same problem is one row, and no other is left out', () => {
  // The heights are shuffled and the two of 2000 m lie apart, so neither the sorting nor the
  // removal of the double can succeed by luck of the input order.
  const problems = [2600, 2400, 2000, 2200, 2000].map((lo) => ({ type: 'wind_slab', lvl: 3, lo }));
  const rows = regionRows(dayOf({ danger: { all_day: [] }, problems }), 'here');
  expect(rows.map(({ ce }) => ce)).toEqual([2000, 2200, 2400, 2600]);
});

// The first bulletin would give rows if its service had answered. The second is read, but level 0
// counts as no rating, so it ends up without rows and the estimate takes over.
test.each([
  ['a service that did not answer', dayOf(bands, 'timeout')],
  ['a bulletin of level 0', dayOf({ danger: { all_day: [{ lvl: 0 }] } })],
])('our estimate stands in for %s, unless nobody wants it', (_, daily) => {
  const [row, ...more] = regionRows(daily, 'here', { period: 'morning' });
  expect([numbers(row), row.src, row.bulletin, more]).toEqual([
    [2.4, 2100, N, ESTIMATED | DEFAULT_L1],
    'estimate',
    null,
    [],
  ]);
  // With estimates off the region stays without a row; no default level fills the gap.
  expect(regionRows(daily, 'here', { estimates: false })).toEqual([]);
});

test('the table holds a column for each region and a line for each row', () => {
  // Replacing `estimates` takes away the one of `here`, so one region is rated by its bulletin
  // alone and the other by an estimate alone.
  const daily: AvalancheDayFile = {
    ...dayOf(coreZones),
    estimates: { guessed: { dl: 2, ce: 1800 } },
  };
  const { table, summary } = bulletinTable(daily, [null, 'guessed', 'here', 'unrated']);
  // The first 4 is the table's width in regions, the others are the four numbers of a texel.
  // Region 2 thus has its lines at offsets 8 and 24.
  const column = (i: number) =>
    [0, 1].map((line) => [...table.subarray((line * 4 + i) * 4, (line * 4 + i) * 4 + 4)]);
  const empty = [0, 0, 0, 0];
  expect(column(1)).toEqual([[2, 1800, 255, ESTIMATED | DEFAULT_L1], empty]);
  // The table holds 32-bit floats, so the expected thirds need the same rounding to be equal.
  expect(column(2)).toEqual([
    [Math.fround(10 / 3), 2400, 131, 0],
    [Math.fround(8 / 3), 2000, N, 0],
  ]);
  expect([column(0), column(3)].flat()).toEqual(Array(4).fill(empty));
  // `rated` counts regions, not rows: three rows give 2. The flags 96 are 64 | 32 from the
  // estimate, as the bulletin's rows add none.
  expect(summary).toEqual({ rated: 2, flags: 96, srcs: new Set(['estimate', 'a']), estimated: 1 });
  expect(bulletinTable(null, [null, 'here']).summary).toEqual({
    rated: 0,
    flags: 0,
    srcs: new Set(),
  });
});

test('how deep a place lies in the critical heights and aspects', () => {
  expect(dceOf({ ce: 1800, flags: BELOW }, 1500)).toBe(300);
  expect(dceOf({ ce: 1800, flags: 0 }, 1500)).toBe(-300);
  // Two of the four steep octants are critical, which gives 0.5. A place with no steep aspect
  // gives 0, where a plain division would be 0 / 0.
  expect([aofOf(N | NE | E | S, N | NE), aofOf(0, 255)]).toEqual([0.5, 0]);
});
