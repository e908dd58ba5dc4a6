import { expect, test } from 'vitest';
import type { AvalancheDayFile, ConditionsRule } from '../day-file.ts';
import { problemLine } from '../words/problem-words.ts';
import { namedProblems } from './named-problems.ts';

const daily: AvalancheDayFile = {
  bulletins: [{ src: 'A', problems: [{ type: 'wind_slab', asp: ['N'], lo: 2200 }] }],
  regions: { here: 0 },
  coverage: { A: { status: 'ok' } },
};
const WET: ConditionsRule = { event: 'softening', problem: 'wet_snow', quote: 'Der Nassschnee …' };
const SLAB: ConditionsRule = { event: 'easy_release', problem: 'wind_slab' };

test.each<[string, ConditionsRule, string[]]>([
  [
    'a danger of its own',
    { ...WET, sun: 'sunny', below_m: 2400, period: 'later' },
    ['later wet snow on E to S to W slopes below 2,400 m'],
  ],
  [
    'one above the forest',
    { ...WET, altitude: 'above_treeline', aspects: ['S'] },
    ['all day wet snow on S slopes above the treeline'],
  ],
  [
    'one above a height and the forest',
    { ...WET, altitude: 'above_treeline', above_m: 2800 },
    ['all day wet snow in all aspects above 2,800 m'],
  ],
  ['a detail of a listed problem', { ...SLAB, above_m: 2000, aspects: ['E'] }, []],
  ['a remark without place or time', WET, []],
  ['a danger of the steepest slopes alone', { ...WET, slope_min_deg: 40 }, []],
  ['what reassures', { ...WET, event: 'supportive_crust', time: 'morning' }, []],
  ['what is denied', { ...WET, polarity: 'negate', period: 'later' }, []],
  ['a danger of gullies alone', { ...WET, terrain_any: ['gully'], period: 'later' }, []],
  ['a danger without a name', { event: 'caution', below_m: 2000 }, []],
])('beside the listed problems, the prose may name %s', (_, rule, others) => {
  const conditions = {
    schema: 'velmora.avalanche.conditions.v2',
    regions: { here: 0 },
    vectors: [{ rules: [rule] }],
  };
  const [listed, ...found] = namedProblems({ daily, conditions }, 'here');
  expect(listed?.type).toBe('wind_slab');
  expect(found.map((zone) => `${zone.per ?? 'all day'} ${problemLine(zone)}`)).toEqual(others);
});
