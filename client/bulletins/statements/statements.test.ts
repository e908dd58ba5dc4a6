import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { CONDITIONS_V2 } from '../conditions/document.ts';
import type { AdviceFile, AvalancheDayFile, ConditionsRule, ProblemZone } from '../day-file.ts';
import type { BulletinStatement } from '../statement.ts';
import { type GateOptions, gateVerdict } from './prose-gate.ts';
import { regionStatements } from './region-statements.ts';

const pub = '2027-01-19T16:00:00Z';
const daily: AvalancheDayFile = {
  regions: { here: 0 },
  coverage: { a: { status: 'ok' } },
  bulletins: [
    {
      src: 'a',
      pub,
      problems: [
        { type: 'persistent_weak_layers', per: 'all_day', lo: 2400 },
        { type: 'wet_snow', per: 'later' },
        { lo: 2000 },
      ],
    },
  ],
};
const advice: AdviceFile = {
  regions: { here: 0 },
  items: [{ src: 'a', pub, lang: 'de', advice: [{ text: 'Little is known.' }, { kind: 'info' }] }],
};
const conditions = (...rules: readonly ConditionsRule[]) => ({
  schema: CONDITIONS_V2,
  regions: { here: 0 },
  vectors: [{ rules }],
});

test("the service's own problems come first, and published rules go before lines of advice", () => {
  const zones = [
    {
      problem: 'persistent_weak_layers',
      structure: true,
      text: 'persistent weak layers in all aspects above 2,400 m',
    },
    { problem: 'wet_snow', structure: true, period: 'later' },
  ];
  const backed = { event: 'easy_release', problem: 'persistent_weak_layers' };
  const foreign = { event: 'easy_release', problem: 'wind_slab', quote: 'Kein Triebschnee' };
  expect(regionStatements(daily, advice, conditions(backed, foreign), 'here')).toMatchObject({
    statements: [...zones, backed],
    dropped: [{ stmt: foreign, why: 'problem-not-in-structure' }],
    src: 'v2',
  });
  expect(regionStatements(daily, advice, conditions(), 'here')).toMatchObject({
    statements: [...zones, { text: 'Little is known.' }],
    src: 'v1',
  });
  const [{ rules }] = conditions(backed).vectors;
  const earlier = { ...conditions(), vectors: [{ src: 'a', pub: '2020-01-01T16:00:00Z', rules }] };
  expect(regionStatements(daily, advice, earlier, 'here').src).toBe('v1');
  const nothing = { statements: [], src: null };
  expect(regionStatements(daily, advice, null, 'there')).toMatchObject(nothing);
  expect(regionStatements(null, advice, conditions(backed), 'here')).toMatchObject(nothing);
  const ended = { ...daily, regions: {} };
  const silent = { ...daily, coverage: { a: { status: 'error' } } };
  for (const day of [ended, silent]) {
    expect(regionStatements(day, advice, conditions(backed), 'here')).toMatchObject(nothing);
  }
});

const zones: readonly ProblemZone[] = [{ type: 'wind_slab', per: 'earlier' }, { type: 'cornices' }];

test.each<[BulletinStatement, GateOptions, string]>([
  [{ problem: 'wind_slab' }, {}, 'structure-names-problem'],
  [{ problem: 'wind_slab' }, { period: 'afternoon' }, 'problem-not-in-structure'],
  [{ problem: 'wind_slab', time: 'morning' }, { period: 'afternoon' }, 'structure-names-problem'],
  [{ problem: 'cornice' }, { period: 'afternoon' }, 'structure-names-problem'],
  [{ event: 'large_possible' }, {}, 'unspecified-consequence'],
  [{ event: 'release_possible' }, {}, 'unspecified-warning'],
  [{ kind: 'caution', text: 'Take care.' }, {}, 'unspecified-warning'],
])('%j, asked with %j: %s', (line, options, why) => {
  expect(gateVerdict(line, zones, options)).toBe(why);
  expect(gateVerdict(line, [], options)).toBe('no-structure');
});

test.each([
  ['wind_slab', 'Frische TRIEBSCHNEEanhäufungen', 'de-AT', true],
  ['wind_slab', 'Kein Triebschnee', 'de', false],
  ['wind_slab', 'Kein Triebschnee, doch alter Triebschnee', 'de', true],
  ['wind_slab', 'Des plaques  à vent', 'de', false],
  ['wind_slab', 'Des plaques  à vent', undefined, true],
  ['wet_snow', 'pas de neige humide', 'fr', false],
  ['wet_snow', 'durchnass', 'de', false],
  ['persistent_weak_layers', 'Oberflachenreif', 'de', true],
  ['persistent_weak_layers', undefined, 'de', false],
])('%s in "%s" (%s): %s', (problem, quote, lang, isNamed) => {
  const why = isNamed ? 'quote-names-problem' : 'problem-not-in-structure';
  expect(gateVerdict({ problem, quote }, [{ type: 'new_snow' }], { lang })).toBe(why);
});

test('the pipeline can read the terms as strict JSON, six problems in each language', () => {
  const file = readFileSync(new URL('problem-terms.ts', import.meta.url), 'utf8');
  const { languages, words } = JSON.parse(file.slice(file.indexOf('= ') + 2).replace(/;\s*$/, ''));
  expect(Object.keys(words)).toEqual(languages);
  const problems = Object.keys(words.de);
  expect(problems).toHaveLength(6);
  for (const lang of languages) expect(Object.keys(words[lang])).toEqual(problems);
});
