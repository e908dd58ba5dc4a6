import { expect, test } from 'vitest';
import type { ConditionsDocument } from '../conditions-document.ts';
import type { AvalancheDayFile, Bulletin } from '../day-file.ts';
import { CONDITIONS_V2, conditionsVersion, documentVector, unresolvedLines } from './document.ts';
import { summaryOf } from './summary.ts';
import { forPeriod, levelAtZ, regionVector, vectorOf } from './vector.ts';

const banded: Bulletin = {
  src: 'a',
  max: 3,
  danger: {
    all_day: [
      { lvl: 2, hi: 2600 },
      { lvl: 3, sub: '=', lo: 2600 },
    ],
  },
  problems: [
    {
      type: 'persistent_weak_layers',
      asp: ['N', 'NE', 'E', 'W', 'NW', 'up'],
      lo: 2600,
      stab: 'poor',
      freq: 'some',
      size: 3,
      lvl: 3,
      sub: '-',
    },
    { type: 'gliding_snow', per: 'later', stab: 'unknown', freq: 'often', size: 9 },
  ],
  hl: { en: '', de: 'Heikel' },
  tend: { type: 'steady' },
};

const split: Bulletin = {
  src: 'a',
  max: 3,
  danger: { earlier: [{ lvl: 2 }], later: [{ lvl: 3, sub: '+', lo: 2000 }] },
  problems: [{ type: 'wet_snow', per: 'later' }, { type: 'wind_slab' }, { type: 'wind_slab' }],
};

const low: Bulletin = {
  src: 'a',
  max: 3,
  danger: {
    all_day: [
      { lvl: 2, lo: 2000 },
      { lvl: 1, hi: 2000 },
    ],
  },
};

test("a bulletin's conditions keep what is known and drop what is nonsense", () => {
  expect(vectorOf(banded, { advice: [{ text: 'Slabs', time: 'first' }] })).toEqual({
    src: 'a',
    id: null,
    pub: null,
    valid: { from: null, to: null },
    max: 3,
    danger: [
      { period: 'all_day', lvl: 2, hi: 2600 },
      { period: 'all_day', lvl: 3, sub: '=', lo: 2600 },
    ],
    problems: [
      {
        type: 'persistent_weak_layers',
        asp: ['N', 'NE', 'E', 'W', 'NW'],
        lo: 2600,
        stability: 'poor',
        frequency: 'some',
        size: 3,
        core: { lvl: 3, sub: '-' },
      },
      { type: 'gliding_snow', period: 'later' },
    ],
    tendency: { type: 'steady', from: null, to: null },
    diurnal: true,
    headline: { de: 'Heikel' },
    notes: [{ text: 'Slabs', time: 'first' }],
    notes_from: 'text',
  });
});

test('a region has conditions only from a service that answered', () => {
  const day = (status: string): AvalancheDayFile => ({
    regions: { here: 0 },
    bulletins: [split],
    coverage: { a: { status } },
  });
  expect(regionVector(day('ok'), null, 'here', { period: 'morning' })).toMatchObject({
    max: 2,
    danger: [{ period: 'earlier', lvl: 2 }],
    problems: [{ type: 'wind_slab' }, { type: 'wind_slab' }],
  });
  expect(regionVector(day('timeout'), null, 'here')).toBeNull();
  expect(regionVector(day('ok'), null, 'there')).toBeNull();
});

test('a day without a level for the asked half keeps the one that it has', () => {
  const afternoon = vectorOf({ ...split, danger: { later: [{ lvl: 3 }] } });
  expect(forPeriod(afternoon, 'morning')).toEqual(afternoon);
  const rules = [{ event: 'a', period: 'later' }, { event: 'b' }];
  expect(forPeriod({ ...afternoon, rules }, 'morning').rules).toEqual([{ event: 'b' }]);
});

test.each([
  [2500, 2],
  [2600, 3],
  [undefined, 3],
])('the level at %s m is %s', (zM, level) => {
  expect(levelAtZ(vectorOf(banded), zM, 1900)).toBe(level);
});

test('a level holds above the height that a service names, though the forest ends higher up', () => {
  const danger = {
    all_day: [
      { lvl: 3, lo: 1800 },
      { lvl: 3, lo: 'treeline', hi: 1800 },
      { lvl: 2, hi: 'treeline' },
    ],
  } as const;
  expect(levelAtZ(vectorOf({ src: 'a', max: 3, danger }), 1850, 1900)).toBe(3);
});

test.each<[string, Bulletin, string, readonly string[]]>([
  [
    'two bands',
    banded,
    'Danger level 3 (considerable) above 2,600 m, 2 (moderate) below',
    [
      'Persistent weak layers on W to N to E slopes above 2,600 m: easy to trigger, in some places, large avalanches possible.',
      'Gliding snow in all aspects in the afternoon.',
    ],
  ],
  [
    'two halves',
    split,
    'In the morning: 2 (moderate); In the afternoon: 3+ (considerable) above 2,000 m',
    ['Wet snow in all aspects in the afternoon.', 'Wind slab in all aspects.'],
  ],
  [
    'a level that ends at no height and no hour',
    {
      src: 'a',
      max: 3,
      danger: {
        earlier: [
          { lvl: 3, lo: 'treeline' },
          { lvl: 3, lo: 'treeline', hi: 'treeline' },
          { lvl: 2, hi: 'treeline' },
        ],
        later: [
          { lvl: 2, hi: 1400 },
          { lvl: 2, lo: 1400, hi: 'treeline' },
          { lvl: 3, lo: 'treeline' },
        ],
      },
    },
    'Danger level 3 (considerable) above the treeline, 2 (moderate) below',
    [],
  ],
  [
    'a level 1 without a height, alone and beside others',
    {
      src: 'a',
      max: 3,
      danger: {
        earlier: [{ lvl: 1 }],
        later: [{ lvl: 3, lo: 'treeline' }, { lvl: 2, hi: 'treeline' }, { lvl: 1 }],
      },
    },
    'In the morning: 1 (low); In the afternoon: 3 (considerable) above the treeline, 2 (moderate) below',
    [],
  ],
  [
    'a preview',
    { src: 'a', max: 2, outlook: true, problems: [{ type: 'favourable_situation' }] },
    'Danger level 2 (moderate)',
    ['Favourable situation.', "A preview issued before the day's own bulletin: level only."],
  ],
  ['no rating', { ...banded, max: 0, problems: [] }, 'No danger rating', []],
  [
    'bands that leave a gap',
    {
      src: 'a',
      max: 3,
      danger: {
        all_day: [
          { lvl: 3, lo: 2600 },
          { lvl: 2, hi: 2000 },
        ],
      },
    },
    'Danger level 3 (considerable) above 2,600 m, 2 (moderate) below 2,000 m',
    [],
  ],
  [
    'bands below which a problem is rated higher in the afternoon',
    { ...low, problems: [{ type: 'wet_snow', lvl: 3, per: 'later', hi: 2600 }] },
    '',
    ['Wet snow in all aspects below 2,600 m in the afternoon.'],
  ],
  [
    'halves below which a problem is rated higher',
    { ...split, problems: [{ type: 'wet_snow', lvl: 4, per: 'later' }] },
    '',
    ['Wet snow in all aspects in the afternoon.'],
  ],
  [
    'bands of the whole day beside a worse afternoon',
    { ...low, danger: { ...low.danger, later: [{ lvl: 3 }] } },
    '',
    [],
  ],
  [
    'bands beside a milder morning',
    { ...low, danger: { ...low.danger, earlier: [{ lvl: 1 }] } },
    'Danger level 2 (moderate) above 2,000 m, 1 (low) below',
    [],
  ],
])('%s in plain words', (_, bulletin, title, lines) => {
  expect(summaryOf(vectorOf(bulletin))).toMatchObject({ title, lines });
});

test('a German reader gets German', () => {
  const german = (bulletin: Bulletin) => summaryOf(vectorOf(bulletin), { lang: 'de' });
  expect(
    german({ ...banded, outlook: true })?.lines.map((line) => line.replace('\u00a0', ' ')),
  ).toEqual([
    'Altschneeproblem an West- über Nord- bis Osthängen oberhalb von 2 600 m: leicht auslösbar, an einigen Stellen, große Lawinen möglich.',
    'Gleitschnee in allen Expositionen am Nachmittag.',
    'Eine Vorschau, noch vor dem eigenen Bulletin des Tages: nur die Gefahrenstufe.',
  ]);
});

test.each([
  ['de', 'Gefahrenstufe 3 (erheblich) oberhalb von 2 600 m, 2 (mäßig) darunter', 'Am Vormittag: 2'],
  ['fr', 'Niveau de danger 3 (marqué) au-dessus de 2 600 m, 2 (limité) en dessous', 'Le matin : 2'],
  ['it', 'Grado di pericolo 3 (marcato) sopra i 2600 m, 2 (moderato) al di sotto', 'Al mattino: 2'],
  [
    'es',
    'Nivel de peligro 3 (marcado) por encima de los 2600 m, 2 (limitado) por debajo',
    'Por la mañana: 2',
  ],
])('the danger levels speak the language "%s"', (lang, levels, morning) => {
  const title = (bulletin: Bulletin) => summaryOf(vectorOf(bulletin), { lang })?.title;
  expect(title(banded)?.replace(/[\u00a0\u202f]/g, ' ')).toBe(levels);
  expect(title(split)).toContain(morning);
});

test('the schema alone tells what a conditions document is', () => {
  const doc: ConditionsDocument = {
    schema: CONDITIONS_V2,
    regions: { here: 0 },
    vectors: [{ src: 'a', unresolved: [{ quote: 'am Alpenhauptkamm', reason: 'no zone' }] }],
  };
  const vector = documentVector(doc, 'here');
  expect(unresolvedLines(vector)).toMatchObject([
    { text: 'Not localisable yet: "am Alpenhauptkamm"', reason: 'no zone' },
  ]);
  expect(documentVector(doc, 'there')).toBeNull();
  const unknown = { ...doc, schema: 'velmora.avalanche.conditions.v3' };
  expect([conditionsVersion(unknown), documentVector(unknown, 'here')]).toEqual([null, null]);
});
