/*
 * Calls legendSpec with plain facts and reads the notes, bars, tags and colours it gives back,
 * with no map or page involved. The tests spread their changes over one shared object, so a case
 * names just what differs from a day of new snow without a cover. A snow layer wins over a cover
 * in legendSpec, which is why tests of covers also set the layer to 'off'.
 */
import { expect, test } from 'vitest';
import { type DangerScale, NO_DANGER } from '../../map/ports/avalanche.ts';
import { dayRow } from '../days/fake-forecast.ts';
import { type LegendFacts, legendSpec } from './legend-spec.ts';

/**
 * With since at 3, the change is counted from 17 January, three days before the row's own date;
 * the first test relies on both days.
 */
const facts: LegendFacts = {
  layer: 'powder',
  terrain: 'off',
  row: dayRow('2027-01-20'),
  gap: '',
  since: 3,
  hasBase: true,
  hasDarkGround: false,
  depthTopM: 2,
  depthText: String,
  stationsDay: null,
  modelNote: '',
  foreignHost: '',
  landcover: null,
  hasLandcoverFailed: false,
  terrainM: 30,
  faintAt: null,
  avalanche: {
    ...NO_DANGER,
    note: '',
    warnings: [],
    scales: ['slopes', 'regions'],
    hasColours: true,
  },
};

test('a change without a day to start from shows no colours, but names that day', () => {
  const shown = legendSpec(facts);
  expect(shown?.note).toMatch(/^From Sun 17 Jan to Wed 20 Jan\./);
  expect(shown?.cmap).toBeDefined();
  const bare = legendSpec({ ...facts, hasBase: false });
  // This note comes back before the colour table is added, so cmap must be missing and not merely
  // empty.
  expect(bare?.note).toMatch(/^No data for Sun 17 Jan\. Pick another day/);
  expect(bare?.cmap).toBeUndefined();
});

test('ground without a forecast is named with its colour, beside snow alone', () => {
  const besides = (layer: LegendFacts['layer'], hasDarkGround: boolean) =>
    legendSpec({ ...facts, layer, terrain: 'aspect', hasDarkGround })?.besides;
  // The aspect cover is on in each case, yet the snow layer is what gets described.
  expect([besides('snow', true), besides('powder', true)]).toEqual(
    Array(2).fill('Dark ground: no forecast'),
  );
  // With the layer off the aspect legend answers, and it has no besides at all, dark ground or
  // not.
  expect([besides('snow', false), besides('off', true)]).toEqual([undefined, undefined]);
});

test('each danger colour is told with whose it is: a slope or a region', () => {
  const barsOf = (scales: DangerScale[], areMixed = false) => {
    const avalanche = { ...facts.avalanche, scales, areMixed };
    const spec = legendSpec({ ...facts, layer: 'off', terrain: 'avalanche', avalanche });
    // The third band of levels and the second of risks are both orange.
    return spec?.bars?.map(
      ({ name, bands }) => `${name}: ${bands[bands.length === 5 ? 2 : 1].label}`,
    );
  };
  expect(barsOf(['regions'])).toEqual(['Danger level by region: 3 considerable']);
  expect(barsOf(['slopes'])).toEqual(['Risk of each slope: elevated']);
  // Two scales that are not mixed get "Near" and "Far" in their names, and levels shrink to the
  // bare digit, since the word is added just where one scale stands alone.
  expect(barsOf(['slopes', 'regions'])).toEqual([
    'Near: risk of each slope: elevated',
    'Far: danger level: 3',
  ]);
  // Mixing drops "Near" and "Far" but keeps the short digits, because those depend on the number
  // of scales.
  expect(barsOf(['slopes', 'regions'], true)).toEqual([
    'Risk of each slope: elevated',
    'Danger level by region: 3',
  ]);
});

test('whose word the danger colours are comes before all that a small window may cut', () => {
  const avalanche = { ...facts.avalanche, note: 'Estimates', bare: 'Bare', issued: 'Tue' };
  const note = (scales: DangerScale[]) =>
    legendSpec({
      ...facts,
      layer: 'off',
      terrain: 'avalanche',
      avalanche: { ...avalanche, scales },
    })?.note;
  expect(note(['slopes'])).toBe(
    'Estimates · Pale stripes: only an estimate · Dark stripes: no mobile signal · Bare · Dark grey: not known · Tue',
  );
  // The bare-ground text belongs to the slopes' parts, so it goes together with the stripes when
  // regions stand alone.
  expect(note(['regions'])).toBe('Estimates · Dark grey: not known · Tue');
});

test.each([
  ['slope', 'Slope'],
  ['aspect', 'Aspect'],
  ['landcover', 'Land cover'],
  ['avalanche', 'Avalanche'],
] as const)('hidden colours of %s are told, and nothing that they would mean', (terrain, title) => {
  const note = 'The colours are hidden: opacity 5%';
  // The whole object is compared, so a bar, tag or choice left over from the cover would fail
  // here.
  expect(legendSpec({ ...facts, layer: 'off', terrain, faintAt: 5 })).toEqual({ title, note });
  expect(legendSpec({ ...facts, faintAt: 5 })?.cmap).toBeDefined(); // snow has an opacity of its own
});

test('slopes of coarse ground are told to look gentler than they are', () => {
  const besides = (terrainM: number) =>
    legendSpec({ ...facts, layer: 'off', terrain: 'slope', terrainM })?.besides;
  // NaN >= 30 is false, so unknown ground gets no warning, while 30 itself is already coarse.
  expect([5, Number.NaN, 30].map(besides)).toEqual([
    'Dark grey: not known',
    'Dark grey: not known',
    '30 m terrain: slopes can be steeper than shown · Dark grey: not known',
  ]);
});

test('ground of a foreign host is told with each cover, once', () => {
  const shown = (terrain: 'slope' | 'avalanche') => {
    const avalanche = { ...facts.avalanche, warnings: ['Unofficial data from a.example'] };
    const asked = { ...facts, layer: 'off', terrain, avalanche, foreignHost: 'a.example' } as const;
    return legendSpec(asked)?.tags;
  };
  expect(shown('slope')).toEqual([['Unofficial data from a.example', 'warn']]);
  // The avalanche legend brings the same sentence among its warnings; tags are compared by text,
  // so it is not added twice.
  expect(shown('avalanche')).toEqual(shown('slope'));
});
