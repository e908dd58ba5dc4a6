import { expect, test } from 'vitest';
import type { AvyLayer } from '../../avalanche/layer.ts';
import type { AvalancheDayFile } from '../../bulletins/day-file.ts';
import type { Period } from '../../bulletins/selected-state.ts';
import { halfChoices } from './half-choices.ts';

const daily: AvalancheDayFile = {
  bulletins: [
    { src: 'A', danger: { earlier: [{ lvl: 2 }], later: [{ lvl: 4, lo: 2000 }, { lvl: 1 }] } },
    { src: 'A', danger: { all_day: [{ lvl: 3 }] } },
    { src: 'A', danger: { earlier: [{ lvl: 3 }], later: [{ lvl: 3, sub: '+' }] } },
    { src: 'A', danger: { all_day: [{ lvl: 2 }] }, problems: [{ type: 'wet_snow', per: 'later' }] },
    { src: 'A', danger: { earlier: [{ lvl: 3, lo: 2400 }, { lvl: 1 }], later: [{ lvl: 3 }] } },
    { src: 'A', danger: { all_day: [{ lvl: 4 }] } },
    {
      src: 'A',
      danger: {
        earlier: [{ lvl: 3, lo: 'treeline' }, { lvl: 1 }],
        later: [{ lvl: 3, lo: 2000 }, { lvl: 1 }],
      },
    },
  ],
  regions: {
    rises: 0,
    steady: 1,
    nudged: 2,
    thaws: 3,
    thawsBelow: 4,
    high: 5,
    lowForest: 6,
    highForest: 6,
  },
  coverage: { A: { status: 'ok' } },
};

function offered(regions: string[], shown: Period, clock = shown): string[] {
  const other = shown === 'morning' ? 'afternoon' : 'morning';
  const days = {
    daily,
    otherHalf: { period: other, daily },
    state: { period: shown },
    clockHalf: () => clock,
  } as unknown as AvyLayer['days'];
  const treelineOf = (id: string) => (id === 'highForest' ? 2200 : 1900);
  return halfChoices({ days, treelineOf }, regions, () => {}).map(({ text, isOn }) =>
    isOn ? `[${text}]` : text,
  );
}

test.each<[string, string[], string[]]>([
  [
    'a worse half by its highest level',
    ['steady', 'rises', 'nudged'],
    ['[Morning]', 'Afternoon: up to level 4'],
  ],
  ['a worse half by a third of a level', ['nudged'], ['[Morning]', 'Afternoon: up to level 3+']],
  ['a half that is worse lower down', ['thawsBelow'], ['[Morning]', 'Afternoon: higher in places']],
  [
    'a half that is no worse than another region is all day',
    ['rises', 'high'],
    ['[Morning]', 'Afternoon: higher in places'],
  ],
  ['another half of the same level', ['thaws'], ['[Morning]', 'Afternoon']],
  [
    'a half that is worse below the treeline of one region',
    ['highForest', 'lowForest'],
    ['[Morning]', 'Afternoon: higher in places'],
  ],
  ['no half where both are the same', ['steady', 'unrated'], []],
])('in the morning offers %s', (_, regions, texts) => {
  expect(offered(regions, 'morning')).toEqual(texts);
});

test('the milder half has no level, and there is always a way back to the half of the clock', () => {
  expect(offered(['rises'], 'afternoon')).toEqual(['Morning', '[Afternoon]']);
  expect(offered(['steady'], 'afternoon', 'morning')).toEqual(['Morning', '[Afternoon]']);
});
