import { expect, test } from 'vitest';
import type { AvalancheCardModel } from '../../bulletins/card-model.ts';
import { OUTLINES_FILE } from '../../bulletins/danger/region-index.ts';
import { regionCardModel } from './bulletin-card.ts';
import { avalancheParts } from './cards.ts';
import { dayOf, type FakeSlope, openDanger, TREELINE_M } from './fake-danger.ts';

const TODAY = '/2027-01-20.json';
const SOUTH: FakeSlope = { zM: 2300, slopeDeg: 36, aspectDeg: 180 };
const [N, W] = [1, 64];
const PUB = '2027-01-19T16:00:00Z';

/** What was read from the text of today's bulletin, if that is of `PUB`. */
const textOf = (...rules: object[]) => ({
  '/conditions/v2/2027-01-20.json': {
    schema: 'velmora.avalanche.conditions.v2',
    regions: { here: 0 },
    vectors: [{ src: 'A', pub: PUB, rules }],
  },
});

const told = ({ bulletin }: AvalancheCardModel) => ({
  levels: bulletin.levels.map(({ text, words }) => `${text} ${words}`),
  rows: bulletin.rows.map(({ label }) => label),
});

/** Level 2 with wind slab in the morning, 4 with wet snow in the afternoon. */
const RISING = dayOf({
  danger: { earlier: [{ lvl: 2 }], later: [{ lvl: 4 }] },
  problems: [
    { type: 'wind_slab', asp: ['N', 'W'], lo: 2400 },
    { type: 'wet_snow', per: 'later', asp: ['SE', 'S', 'SW'], hi: 2600 },
  ],
});

test.each([
  [9, ['2 in the morning', '4 in the afternoon']],
  [15, ['4 in the afternoon']],
])('on a day of rising danger the afternoon is told at %d too', async (hour, levels) => {
  const { card, layer } = await openDanger({ [TODAY]: RISING }, hour);
  expect(told(card(SOUTH))).toEqual({ levels, rows: ['Wet snow · in the afternoon'] });
  const computed = card({ ...SOUTH, around: { deg: 38, mask: 16 } }, 'hover');
  expect(told(computed)).toEqual({ levels, rows: ['Wet snow · in the afternoon'] });

  const region = told(regionCardModel(layer, { id: 'here', name: '' }, 'hover'));
  expect(region.levels).toEqual(levels);
  const { rows } = regionCardModel(layer, { id: 'here', name: '' }, 'hover').bulletin;
  expect(rows.map(({ text }) => text).join()).toMatch(/wet snow .* in the afternoon/i);
});

test.each([
  [9, 'Slope risk · in the morning', '35° · low, but steep enough here for a slab'],
  [15, 'Slope risk · in the afternoon', '35° · high'],
])(
  'a slope that only the afternoon makes dangerous says at %d which half it speaks of',
  async (hour, label, text) => {
    const thaw = dayOf({
      danger: { all_day: [{ lvl: 3 }] },
      problems: [
        { type: 'wind_slab', asp: ['N', 'NE', 'E'], lo: 2200 },
        { type: 'wet_snow', per: 'later', asp: ['SE', 'S', 'SW'], hi: 2600 },
      ],
    });
    const { card } = await openDanger({ [TODAY]: thaw }, hour);
    const slope = { ...SOUTH, slopeDeg: 35, around: { deg: 35, mask: 16 } };
    expect(card(slope).vuror).toEqual({ label, text });
  },
);

test.each<[string, FakeSlope, RegExp]>([
  ['the very spot', { zM: 2500, slopeDeg: 31, aspectDeg: 270 }, /facing W\)/],
  ['the steep ground around', { zM: 2500, slopeDeg: 31, aspectDeg: 180 }, /W slopes nearby\)/],
])('a warning is shown that holds by the aspect of %s', async (_, slope, words) => {
  const { card } = await openDanger({ [TODAY]: RISING });
  const mask = slope.aspectDeg === 270 ? 4 : W;
  const { rows } = card({ ...slope, around: { deg: 36, mask } }).bulletin;
  expect(rows.find(({ label }) => label === 'Wind slab')?.text).toMatch(words);
});

test('what only somebody there can check names its half of the day once, and no problem that is there for sure', async () => {
  const later = { per: 'later' } as const;
  const problems = [
    { ...later, type: 'wet_snow', lo: 1900, hi: 2400 },
    { ...later, type: 'wet_snow', hi: 'treeline' },
    { ...later, type: 'wind_slab', lo: 'treeline' },
  ] as const;
  const { card } = await openDanger({ [TODAY]: dayOf({ max: 2, problems }) }, 9);
  const { rows } = card({ ...SOUTH, zM: TREELINE_M, around: { deg: 38, mask: 16 } }).bulletin;
  expect(rows).toMatchObject([
    { label: 'Wet snow · in the afternoon' },
    {
      label: 'Check locally',
      text: expect.stringMatching(/: Wind slab [^.]+, in the afternoon\.$/),
    },
  ]);
});

test('danger that may reach here is told beside a text that warns of the whole region', async () => {
  const problems = [{ type: 'no_distinct_avalanche_problem', lo: 'treeline', asp: ['S'] }] as const;
  const { card } = await openDanger({
    [TODAY]: dayOf({ pub: PUB, max: 2, problems }),
    ...textOf({ event: 'release_possible', problem: 'dry_unspecified' }),
  });
  expect(told(card({ ...SOUTH, zM: TREELINE_M })).rows).toEqual(['Check locally']);
});

test('what a text says in several sentences is told once', async () => {
  const thaw = { event: 'release_possible', problem: 'wet_snow', aspects: ['S'] };
  const texts = textOf(...['one', 'two', 'three'].map((quote) => ({ ...thaw, quote })));
  const { card } = await openDanger({ [TODAY]: dayOf({ pub: PUB, max: 2 }), ...texts });
  const { bulletin, more } = card({ ...SOUTH, around: { deg: 38, mask: 16 } });
  expect(bulletin.rows).toMatchObject([{ label: 'Wet snow' }]);
  expect(more?.region?.lines).toEqual([]);
});

test.each([9, 15])(
  'a problem of the whole day is not told at %d as one of the half that the text stresses',
  async (hour) => {
    const release = { event: 'natural_release', problem: 'new_snow', time: 'during_day' };
    const { card } = await openDanger(
      {
        [TODAY]: dayOf({
          pub: PUB,
          danger: { all_day: [{ lvl: 3 }] },
          problems: [{ type: 'new_snow', lo: 2000 }],
        }),
        ...textOf({ ...release, above_m: 2200 }),
      },
      hour,
    );
    expect(told(card(SOUTH)).rows).toEqual(['New snow', 'New snow · in the afternoon']);
  },
);

test.each([9, 15])(
  'a warning that only the German text gives is told in English at %d',
  async (hour) => {
    const quote = 'Am Nachmittag sind Nassschneelawinen zu erwarten.';
    const rule = { event: 'natural_release_possible', problem: 'wet_snow', period: 'later', quote };
    const problems = [{ type: 'wind_slab', asp: ['N'] }];
    const { card } = await openDanger(
      {
        [TODAY]: dayOf({ pub: PUB, danger: { all_day: [{ lvl: 3 }] }, problems }),
        ...textOf(rule),
      },
      hour,
    );
    expect(told(card(SOUTH)).rows).toEqual(['Wet snow · in the afternoon']);
  },
);

test("the level is the service's highest at that height, whatever makes the slope dangerous", async () => {
  const files = {
    [TODAY]: dayOf({
      danger: { all_day: [{ lvl: 3 }] },
      problems: [
        { type: 'wind_slab', lvl: 3, asp: ['N'], lo: 2400 },
        { type: 'gliding_snow', lvl: 2, sub: '+', hi: 2400 },
      ],
    }),
  };
  const { card } = await openDanger(files);
  const model = card({ ...SOUTH, zM: 2200, around: { deg: 38, mask: 16 } });
  expect(told(model)).toEqual({ levels: ['3 considerable'], rows: ['Gliding snow'] });
  expect(model.bulletin.label).toMatch(/^Sellrain · Bulletin Wed.* 20 Jan$/);
});

test.each([
  [2300, 10, ['3 considerable']],
  [2100, 52, ['2 moderate · up to 3 in the region']],
  [2100, 104, ['3 considerable']],
  [Number.NaN, Number.NaN, ['3 considerable']],
])(
  'at %d m, read from heights %d m apart, the level is that of the height, or the highest if they are too coarse',
  async (zM, spacingM, levels) => {
    const danger = {
      all_day: [
        { lvl: 3, lo: 2200 },
        { lvl: 2, hi: 2200 },
      ],
    };
    const { card } = await openDanger({ [TODAY]: dayOf({ danger }) });
    expect(told(card({ ...SOUTH, zM, spacingM })).levels).toEqual(levels);
  },
);

const ENDED = { from: '2027-01-17T16:00:00Z', to: '2027-01-18T16:00:00Z' };

test.each<[string, Record<string, object | Error>, RegExp]>([
  ['cannot be read', { [TODAY]: new Error() }, /^The bulletin for Wed.* could not be read/],
  [
    'was not published, with the day of the last one',
    {
      '/2027-01-18.json': {
        day: '2027-01-18',
        bulletins: [{ src: 'A', ...ENDED, danger: { all_day: [{ lvl: 2 }] } }],
        regions: { here: 0 },
        coverage: { A: { status: 'ok', ...ENDED } },
      },
    },
    /no bulletin was published for Wed.* the last issue was of Mon.* 18 Jan$/,
  ],
  [
    'speaks of regions that could not be read',
    { [TODAY]: RISING, [`/${OUTLINES_FILE}`]: new Error() },
    /^The warning regions could not be loaded/,
  ],
  [
    'leaves the region out',
    { [TODAY]: { ...RISING, regions: { there: 0 } } },
    /^No avalanche bulletin information/,
  ],
])('a bulletin that %s is not silent', async (_, files, fallback) => {
  const { card } = await openDanger(files);
  expect(card(SOUTH)).toMatchObject({
    bulletin: {
      label: expect.stringMatching(/^Avalanche danger unknown/),
      levels: [],
      fallback: expect.stringMatching(fallback),
    },
    isQuiet: false,
  });
});

test.each([
  [20, true],
  [36, false],
])('far from all warning regions, a slope of %i° is passed over: %s', async (slopeDeg, isQuiet) => {
  const { card } = await openDanger({ [TODAY]: RISING });
  const { bulletin, ...model } = card({ ...SOUTH, slopeDeg, fromBorderM: 100_000 });
  expect(model.isQuiet).toBe(isQuiet);
  expect(bulletin.label).toBe('Avalanche danger unknown');
});

test('while the bulletin is read the card says so, and then has its warnings', async () => {
  const files: Record<string, object | Error> = { [TODAY]: new Error() };
  const { card, runtime, bulletin } = await openDanger(files);
  files[TODAY] = RISING;
  await runtime.advance(3000);
  expect(bulletin.standing()).toBe('reading');
  expect(card(SOUTH).bulletin.fallback).toMatch(/^Loading/);
  await runtime.advance(0);
  expect(told(card(SOUTH)).levels).toHaveLength(2);
});

test.each<[string, object, boolean]>([
  ['of level 1', { danger: { all_day: [{ lvl: 1 }] } }, true],
  ['of level 1 that rises', { danger: { earlier: [{ lvl: 1 }], later: [{ lvl: 3 }] } }, false],
  [
    'of level 1 with a warning here',
    { danger: { all_day: [{ lvl: 1 }] }, problems: [{ type: 'gliding_snow' }] },
    false,
  ],
  [
    'of level 1 that has ended',
    { danger: { all_day: [{ lvl: 1 }] }, to: '2027-01-20T07:00:00Z' },
    false,
  ],
  ['without a level', { max: 0, hl: { en: 'Little snow' } }, false],
])('a bulletin %s has nothing to say of the place: %s', async (_, bulletin, isQuiet) => {
  const { card } = await openDanger({ [TODAY]: dayOf(bulletin) });
  expect(card(SOUTH).isQuiet).toBe(isQuiet);
});

test.each<[string, object, RegExp]>([
  ['a preview', { outlook: true }, /^A preview issued before/],
  ['levels without a text', {}, /^Only danger levels have been read/],
  ['warnings of other places', { problems: [{ type: 'wind_slab', asp: ['N'] }] }, /^No statement/],
  ['a headline', { hl: { en: 'Little snow' } }, /^Whole region: Little snow$/],
])('%s is told as what it is', async (_, more, fallback) => {
  const { card } = await openDanger({
    [TODAY]: dayOf({ danger: { all_day: [{ lvl: 4 }] }, ...more }),
  });
  expect(card({ ...SOUTH, around: { deg: 38, mask: 16 } }).bulletin.fallback).toMatch(fallback);
});

test.each<[string, FakeSlope, string]>([
  [
    'steeper ground beside it',
    { zM: 2500, slopeDeg: 5, around: { deg: 39, mask: N } },
    'Steepest nearby 39° · high',
  ],
  [
    'gentler ground around it',
    { zM: 1500, slopeDeg: 34, around: { deg: 24, mask: N } },
    '24° averaged around here · very low, but steep enough here for a slab',
  ],
  ['one steepness', { zM: 2500, slopeDeg: 38, around: { deg: 38, mask: N } }, '38° · high'],
])('a slope with %s says which steepness is which', async (_, slope, text) => {
  const problems = [{ type: 'wind_slab', asp: ['N'], lo: 2400 }];
  const { card } = await openDanger({
    [TODAY]: dayOf({ danger: { all_day: [{ lvl: 3 }] }, problems }),
  });
  const { vuror, more } = card(slope);
  expect(vuror).toEqual({ label: 'Slope risk', text });
  expect(more?.extra[0]).toMatch(/^VUROR [\d.]+×$/);
});

test('without a bulletin there is nothing to unfold: the height has its own row', async () => {
  const { card } = await openDanger({});
  const { body } = avalancheParts(card({ ...SOUTH, around: { deg: 38, mask: 16 } }));
  expect(body).toMatch('not a danger level');
  expect(body).not.toMatch('<details');
});

test('a rock wall is steep enough for any warning, and a slope on coarse heights may be', async () => {
  const advice = [{ text: 'Avoid slopes steeper than 35°.', kind: 'avoid', slope: 35 }];
  const { card } = await openDanger({
    [TODAY]: dayOf({ pub: PUB, danger: { all_day: [{ lvl: 3 }] } }),
    '/advice/2027-01-20.json': {
      schema: 'velmora.avalanche.advice.v1',
      regions: { here: 0 },
      items: [{ src: 'A', pub: PUB, advice }],
    },
  });
  const { bulletin, vuror } = card({ ...SOUTH, around: { deg: -1, mask: 0 } });
  expect(bulletin.rows.map(({ text }) => text)).toEqual([
    'Avoid slopes steeper than 35°. Here: up to 60°.',
  ]);
  expect(vuror).toMatchObject({ label: 'Rock wall', wall: true });
  const near = (coarse: boolean) =>
    told(card({ ...SOUTH, slopeDeg: 28, around: { deg: 28, mask: 16, coarse } })).rows;
  expect([near(true), near(false)]).toEqual([['Check locally'], []]);
});

test.each([
  [72, 'not coloured: its own slope here is steeper than 60°'],
  [35, 'not coloured: steeper than 60° right beside this spot'],
])('a rock wall on which the card tells %d° contradicts none of it', async (slopeDeg, text) => {
  const { card } = await openDanger({});
  expect(card({ ...SOUTH, slopeDeg, around: { deg: -1, mask: 0 } }).vuror?.text).toBe(text);
});

test.each([
  [40, ['2 moderate', '3 Tux'], ['Persistent weak layers', 'Wind slab · Tux']],
  [400, ['2 moderate'], ['Persistent weak layers']],
])(
  '%d m from a border, a spot has the levels %j and the warnings %j',
  async (fromBorderM, levels, rows) => {
    const said = dayOf({
      danger: { all_day: [{ lvl: 2 }] },
      problems: [{ type: 'persistent_weak_layers' }],
    });
    const [bulletin] = said.bulletins ?? [];
    const beyond = {
      ...bulletin,
      danger: { all_day: [{ lvl: 3 }] },
      problems: [{ type: 'wind_slab' }],
    };
    const files = {
      [TODAY]: { ...said, bulletins: [bulletin, beyond], regions: { here: 0, there: 1 } },
    };
    const { card } = await openDanger(files);
    const slope = { zM: 2300, fromBorderM, around: { deg: 36, mask: N } };
    expect(told(card(slope))).toEqual({ levels, rows });
  },
);

test.each([9, 15])(
  'regions that share a bulletin tell it once beside their border, at %d h',
  async (hour) => {
    const said = dayOf({
      danger: { earlier: [{ lvl: 2 }], later: [{ lvl: 3 }] },
      problems: [{ type: 'wet_snow', per: 'later' }],
    });
    const files = { [TODAY]: { ...said, regions: { here: 0, there: 0 } } };
    const { card } = await openDanger(files, hour);
    const [beside, inside] = [40, 400].map((fromBorderM) =>
      told(card({ zM: 2300, fromBorderM, around: { deg: 36, mask: N } })),
    );
    expect(beside).toEqual(inside);
  },
);

test('beside a border, a danger that falls by noon hides none that lasts beyond', async () => {
  const own = dayOf({ danger: { earlier: [{ lvl: 3 }], later: [{ lvl: 2 }] } });
  const beyond = dayOf({ danger: { all_day: [{ lvl: 3 }] } });
  const bulletins = [own, beyond].flatMap((day) => day.bulletins ?? []);
  const files = { [TODAY]: { ...own, bulletins, regions: { here: 0, there: 1 } } };
  const { card } = await openDanger(files, 9);
  expect(told(card({ zM: 2300, fromBorderM: 40 })).levels).toEqual(['3 in the morning', '3 Tux']);
});

test("beside a border, a region's own headline stays, and a warning from beyond is never quiet", async () => {
  const own = dayOf({ danger: { all_day: [{ lvl: 1 }] }, hl: { en: 'Little snow.' } });
  const beyond = dayOf({ danger: { all_day: [{ lvl: 1 }] }, problems: [{ type: 'gliding_snow' }] });
  const bulletins = [own, beyond].flatMap((day) => day.bulletins ?? []);
  const files = { [TODAY]: { ...own, bulletins, regions: { here: 0, there: 1 } } };
  const { card } = await openDanger(files);
  const { bulletin, isQuiet } = card({ zM: 2300, fromBorderM: 40, around: { deg: 36, mask: N } });
  expect(bulletin.rows.map(({ label, text }) => label ?? text)).toEqual([
    'Whole region: Little snow.',
    'Gliding snow · Tux',
  ]);
  expect(isQuiet).toBe(false);
});

test('beside our own estimate, no lower level from beyond the border reassures', async () => {
  const said = dayOf({ danger: { all_day: [{ lvl: 2 }] } });
  const cards = [1.7, 2.4].map(async (dl) => {
    const file = { ...said, regions: { there: 0 }, estimates: { here: { dl } } };
    const { card } = await openDanger({ [TODAY]: file });
    return told(card({ zM: 2300, fromBorderM: 40 })).levels;
  });
  expect(await Promise.all(cards)).toEqual([['2 Tux'], []]);
});

const FORESTED = {
  all_day: [
    { lvl: 1, hi: 'treeline' },
    { lvl: 3, lo: 'treeline' },
  ],
} as const;

test.each([
  [1900, '1', []],
  [2000, '3', ['Check locally', 'Danger level 3 (considerable) above the treeline, 1 (low) below']],
  [2250, '3', ['Wind slab']],
])(
  "what holds from the treeline up goes by the region's own: at %d m level %s and %j",
  async (zM, level, rows) => {
    const { card } = await openDanger({
      [TODAY]: dayOf({ danger: FORESTED, problems: [{ type: 'wind_slab', lo: 'treeline' }] }),
    });
    const { bulletin } = card({ zM, around: { deg: 36, mask: N } });
    expect(bulletin.levels.map(({ text }) => text)).toEqual([level]);
    expect(bulletin.rows.map(({ label, text }) => label ?? text)).toEqual(rows);
  },
);

test.each<Parameters<typeof dayOf>[0]>([
  { outlook: true },
  { problems: [{ type: 'wet_snow', hi: 2400 }] },
])('below the treeline, a bulletin tells of the higher level above: %j', async (more) => {
  const all_day = [
    { lvl: 4, lo: 'treeline' as const },
    { lvl: 2, hi: 'treeline' as const },
  ];
  const { card } = await openDanger({ [TODAY]: dayOf({ danger: { all_day }, ...more }) });
  const levels = [1400, 2300].map((zM) => told(card({ zM, slopeDeg: 5 })).levels);
  expect(levels).toEqual([['2 moderate · up to 4 in the region'], ['4 high']]);
});

test('near the treeline, a preview still says that it is one', async () => {
  const { card } = await openDanger({ [TODAY]: dayOf({ danger: FORESTED, outlook: true }) });
  const { rows } = card({ zM: TREELINE_M }).bulletin;
  expect(rows.map(({ text }) => text)).toEqual([
    expect.stringMatching(/^A preview issued before/),
    expect.stringMatching(/^Danger level 3 .* above the treeline/),
  ]);
});

test('an estimate quotes no service, and is told where no slopes have been computed too', async () => {
  const { bulletins, coverage } = dayOf({ max: 0, hl: { en: 'Considerable danger' } });
  const { card } = await openDanger({
    [TODAY]: {
      day: '2027-01-20',
      bulletins,
      coverage,
      regions: { here: 0 },
      estimates: { here: { dl: 2.3, ce: 2000 } },
    },
  });
  const { bulletin, more } = card({ ...SOUTH, around: { deg: 38, mask: 16 } });
  expect(bulletin).toMatchObject({ label: 'Velmora estimate · level 2.3*', levels: [] });
  expect(more).toMatchObject({ quotes: [], region: null, source: null });
  expect(card(SOUTH)).toMatchObject({ bulletin, more: null });
});

test('a region that only we rate is told so from afar too', async () => {
  const { layer } = await openDanger({
    [TODAY]: { day: '2027-01-20', estimates: { here: { dl: 2.3 } } },
  });
  const { bulletin } = regionCardModel(layer, { id: 'here', name: 'Sellrain' }, 'hover');
  expect(bulletin.label).toBe('Sellrain · Velmora estimate · level 2.3*');
  expect(bulletin.fallback).toMatch(/^Not a bulletin/);
});

test('a whole region tells its levels at all heights and each problem', async () => {
  const { layer } = await openDanger({
    [TODAY]: dayOf({
      danger: {
        all_day: [
          { lvl: 3, lo: 2200 },
          { lvl: 2, hi: 2200 },
        ],
      },
      problems: [{ type: 'wind_slab', asp: ['N'], lo: 2200 }],
      hl: { en: 'New wind slabs' },
    }),
  });
  const { bulletin, more, vuror } = regionCardModel(layer, { id: 'here', name: '' }, 'card');
  expect(bulletin.levels.map(({ text }) => text)).toEqual(['3']);
  expect(bulletin.rows.map(({ text }) => text)).toEqual([
    'Danger level 3 (considerable) above 2,200 m, 2 (moderate) below',
    'Wind slab on N slopes above 2,200 m.',
  ]);
  expect(more?.quotes).toMatchObject([{ text: 'New wind slabs' }]);
  expect(vuror).toBeNull();
});

test("where yesterday's bulletin ends at noon, its text still warns of what is a problem of the afternoon", async () => {
  const times = { from: '2027-01-18T16:00:00Z', to: '2027-01-20T11:00:00Z' };
  const problems = [{ type: 'wet_snow', per: 'later' as const }];
  const said = dayOf({ pub: PUB, danger: { all_day: [{ lvl: 3 }] }, problems, ...times });
  const quote = 'Wet snow avalanches are possible early on.';
  const [read] = Object.values(textOf({ event: 'release_expected', problem: 'wet_snow', quote }));
  const { layer } = await openDanger({
    '/2027-01-19.json': { ...said, day: '2027-01-19', coverage: { A: { status: 'ok', ...times } } },
    '/conditions/v2/2027-01-19.json': read,
  });
  const { bulletin } = regionCardModel(layer, { id: 'here', name: '' }, 'card');
  expect(bulletin.rows.map(({ text }) => text)).toEqual(['Wet snow: releases are expected.']);
});

const DRIFTS = { event: 'avoid_deposits', problem: 'wind_slab' };
const WET = {
  event: 'release_expected',
  problem: 'wet_snow',
  period: 'later',
  aspects: ['S'],
  below_m: 2600,
  quote: 'Nassschneelawinen sind zu erwarten.',
};
const STEEP = 'Keep off slopes steeper than 35°.';
const KEEP_OFF = { text: STEEP, quote: STEEP, kind: 'avoid', slope: 35 };
const REMARK = { text: 'Whumpfing is a sign.', kind: 'info' };
const WET_ROW = 'Wet snow below 2,600 m on S slopes, in the afternoon: releases are expected.';

test.each([
  [
    'beside problems',
    [{ type: 'wind_slab', asp: ['N'], lo: 2200 }],
    [DRIFTS, WET, KEEP_OFF, { ...KEEP_OFF }, REMARK, { ...REMARK }],
    ['Wind slab on N slopes above 2,200 m.', STEEP, WET_ROW],
    [WET.quote, 'Wind slab: avoid the drifted snow.', REMARK.text],
  ],
  [
    'beside a favourable situation',
    [{ type: 'favourable_situation' }],
    [WET],
    ['Favourable situation.', WET_ROW],
    [WET.quote],
  ],
  [
    'beside a problem of the afternoon',
    [{ type: 'wet_snow', per: 'later' as const, asp: ['S'] }],
    [{ event: 'natural_release_possible', problem: 'wet_snow', terrain_any: ['gully'] }],
    ['Wet snow on S slopes in the afternoon.', 'Wet snow in gullies: natural release possible.'],
    [],
  ],
  [
    'beside danger without a distinct problem',
    [{ type: 'no_distinct_avalanche_problem', asp: ['N'], lo: 2200 }],
    [
      { event: 'release_possible', problem: 'dry_unspecified' },
      { event: 'easy_release', problem: 'no_distinct_avalanche_problem', above_m: 2600 },
    ],
    [
      'Avalanche danger on N slopes above 2,200 m.',
      'A release is possible.',
      'Above 2,600 m: avalanches are easy to release.',
    ],
    [],
  ],
  ['alone', [], [KEEP_OFF, REMARK], [STEEP], [REMARK.text]],
  ['without a warning', [], [REMARK], [REMARK.text], []],
  ['that is none', [], [], [], []],
])(
  'where no height is known, a card has each warning of a text %s, and nothing twice',
  async (_, problems, rules, rows, fold) => {
    for (const hour of [9, 15]) {
      const { card, layer } = await openDanger(
        {
          [TODAY]: dayOf({ pub: PUB, danger: { all_day: [{ lvl: 3 }] }, problems }),
          ...textOf(...rules),
        },
        hour,
      );
      const region = regionCardModel(layer, { id: 'here', name: '' }, 'card');
      const far = card({ ...SOUTH, spacingM: 104, around: { deg: 38, mask: 16 } });
      for (const { bulletin, more } of [region, far]) {
        expect(bulletin.rows.map(({ text }) => text)).toEqual(rows);
        const quotes = more?.quotes.map(({ text }) => text) ?? [];
        expect([...quotes, ...(more?.region?.lines ?? [])]).toEqual(fold);
        if (!rows.length) expect(bulletin.fallback).toMatch(/^Only danger levels/);
      }
    }
  },
);

test('a cliff below the spot is told wherever somebody looks from', async () => {
  const { card } = await openDanger({ [TODAY]: RISING });
  const cliff = { deg: 50, at: 60, run: 30, drop: 45, flatAt: 0 };
  const near = card({ ...SOUTH, cliff, around: { deg: 38, mask: 16 } }).cliff;
  expect(near?.text).toMatch(/about 60 m down, a drop of about 45 m/);
  expect(card({ ...SOUTH, cliff, spacingM: 400 }).cliff).toEqual(near);
});
