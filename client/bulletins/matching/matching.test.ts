import { expect, test } from 'vitest';
import type { ProblemZone } from '../day-file.ts';
import { siteAtPoint } from '../site/site-at-point.ts';
import { siteOf } from '../site/site-of.ts';
import type { BulletinStatement, EvaluatorSite, MatchState } from '../statement.ts';
import { evaluate } from './evaluate.ts';
import { evaluateAll } from './evaluate-all.ts';
import { evaluateLine } from './evaluate-line.ts';

const [N, E, S] = [1, 4, 16];
const TREELINE = { z: 2100, source: 'forest', band: 100 } as const;

/** A steep grassy slope to the north in the morning, well above the forest. */
const place = siteOf({
  z: 2400,
  msa: 38,
  mask: N,
  landcover: { code: 30, name: 'grassland' },
  treeline: TREELINE,
  period: 'morning',
});
const unknown = siteOf({ treeline: null });
const at = (more: Partial<EvaluatorSite>): EvaluatorSite => ({ ...place, ...more });

test.each<[BulletinStatement, EvaluatorSite, MatchState]>([
  [{}, unknown, 'applies'],
  [{ above_m: 2400 }, place, 'applies'],
  [{ lo: 2000, hi: 2400 }, place, 'outside'],
  [{ above_m: 2400, lo: 3000 }, place, 'applies'],
  [{ lo: 2000 }, at({ z: Number.NaN }), 'unresolved'],
  [{ lo: 'treeline' }, place, 'applies'],
  [{ lo: 'treeline' }, at({ z: 2200 }), 'unresolved'],
  [{ hi: 'treeline' }, at({ treeline: null }), 'unresolved'],
  [{ lo: 'treeline', hi: 2400 }, at({ treeline: null }), 'outside'],
  [{ altitude: 'above_treeline' }, at({ z: 1900 }), 'outside'],
  [{ altitude: 'near_treeline' }, at({ z: 2200 }), 'applies'],
  [{ altitude: 'high_alpine' }, place, 'unresolved'],
  [{ altitude: 'all' }, place, 'applies'],
  [{ asp: ['N', 'NE'] }, place, 'applies'],
  [{ asp: ['S'] }, place, 'outside'],
  [{ asp: ['S'] }, at({ mask: null }), 'unresolved'],
  [{ asp: ['N'] }, at({ mask: 0 }), 'outside'],
  [{ aspects: ['N', 'NE', 'E', 'SE', 'S', 'SW', 'W', 'NW'] }, unknown, 'applies'],
  [{ sun: 'shady' }, place, 'applies'],
  [{ terrain: ['sunny'] }, place, 'outside'],
  [{ sun: 'sunny' }, siteOf({ mask: N | S, treeline: null }), 'unresolved'],
  [{ slope: 38 }, place, 'applies'],
  [{ slope_min_deg: 40 }, place, 'outside'],
  [{ slope: 30 }, at({ msa: Number.NaN }), 'unresolved'],
  [{ slope: 47 }, at({ isCoarse: true }), 'unresolved'],
  [{ slope: 48 }, at({ isCoarse: true }), 'outside'],
  [{ terrain_any: ['gully', 'grassy_slope'] }, place, 'applies'],
  [{ terrain_any: ['forest'] }, place, 'unresolved'],
  [{ terrain_any: ['gully'] }, at({ terrain: new Set() }), 'outside'],
  [{ terrain: ['shady', 'gully'] }, at({ terrain: new Set(['gully']) }), 'applies'],
  [{ also_requires: 'gully' }, place, 'unresolved'],
  [{ period: 'later' }, place, 'outside'],
  [{ period: 'later' }, at({ period: null }), 'applies'],
  [{ time: 'during_day' }, place, 'outside'],
  [{ time: 'first' }, place, 'unresolved'],
  [{ asp: ['S'], altitude: 'high' }, place, 'outside'],
  [{ asp: ['N'], altitude: 'high' }, place, 'unresolved'],
])('%j', (statement, site, state) => {
  expect(evaluate({ event: 'caution', ...statement }, site).state).toBe(state);
});

test('what was not measured rules nothing out', () => {
  const statements: readonly BulletinStatement[] = [
    { lo: 2000, hi: 2600 },
    { altitude: 'above_treeline' },
    { altitude: 'near_treeline' },
    { asp: ['N'], sun: 'shady' },
    { slope: 35, terrain_any: ['gully'] },
    { also_requires: 'ridge' },
  ];
  const missing: readonly Partial<EvaluatorSite>[] = [
    { z: Number.NaN },
    { msa: Number.NaN },
    { mask: null, sun: null },
    { treeline: null },
    { terrain: null },
  ];
  for (const terrain of [new Set(['gully', 'ridge']), null]) {
    for (const z of [1900, 2150, 2400]) {
      const site = at({ z, terrain });
      for (const statement of statements) {
        if (evaluate(statement, site).state === 'outside') continue;
        for (const gap of missing) {
          expect(evaluate(statement, { ...site, ...gap }).state).not.toBe('outside');
        }
      }
    }
  }
});

test('warnings come before remarks, what is certain before what is open, and the whole region last', () => {
  const statements: readonly BulletinStatement[] = [
    { text: 'Little is known.', kind: 'info' },
    { event: 'icy', lo: 2000 },
    { event: 'caution', terrain_any: ['gully'] },
    { event: 'easy_release', lo: 2000 },
    { event: 'easy_release', terrain_any: ['grassy'] },
    { event: 'easy_release', hi: 2000 },
    { quote: 'no statement' },
  ];
  const { items, all, ...counts } = evaluateAll(statements, place, { max: 4 });
  expect(items.map(({ rule }) => statements.indexOf(rule))).toEqual([4, 3, 2, 1]);
  expect(all).toHaveLength(6);
  expect(counts).toMatchObject({ applies: 4, unresolved: 1 });
});

test('grassland found at a place leaves the other ground of a warning to check', () => {
  const terrain_any = ['grassy_slope', 'gully', 'bowl'];
  const [{ state, check }] = evaluateAll([{ event: 'easy_release', terrain_any }], place).items;
  const text =
    'The bulletin also means places in gullies and bowls: check locally whether this is one too.';
  expect([state, check]).toEqual(['applies', [{ dim: 'terrain', text }]]);
});

test('a place is warned by each way to measure it, and reassured by the first alone', () => {
  const statements = ['easy_release', 'hard_to_trigger', 'mostly_stable', 'icy'].map((event) => {
    return { event, below_m: 'treeline' } as const;
  });
  const { items } = evaluateAll(statements, place, { also: [at({ z: 1800 })] });
  expect(items.map(({ rule }) => rule.event)).toEqual(['easy_release', 'icy']);
});

test('a route is measured against each problem by itself, and all regions that say the same', () => {
  const samples = [
    { z: 2500, mask: N, w: 800 },
    { z: 2300, mask: E, w: 400 },
    { z: 1800, mask: N, w: 4 },
    { z: Number.NaN, mask: N, w: 5000 },
  ];
  const problems: readonly ProblemZone[] = [
    { type: 'wind_slab', asp: ['N'], lo: 'treeline' },
    { type: 'new_snow', lo: 2000 },
    { type: 'wet_snow', hi: 'treeline' },
    { type: 'cornices', lo: 3000 },
    { type: 'no_distinct_avalanche_problem' },
  ];
  const here = { problems, samples, treeline: 1900 };
  // The first sample lies so near the border that it may lie in either region.
  const beside = [samples[0], { z: 2500, mask: N, w: 800 }];
  const beyond = { problems: problems.slice(0, 1), samples: beside, treeline: 1900 };
  expect(evaluateLine([here, beyond])).toEqual([
    '1.6 km of the route lies where the bulletin names this: Wind slab above the treeline on N slopes.',
    '1.2 km of the route lies where the bulletin names this: Danger of new-snow avalanches above 2,000 m.',
    '10 m of the route lies where the bulletin names this: Danger of wet-snow avalanches below the treeline.',
  ]);
  const wet = { ...here, problems: problems.slice(2) };
  expect(evaluateLine([wet], { lang: 'de' })).toEqual([
    '10 m der Route liegen in einem Bereich, den das Bulletin nennt: Gefahr von Nassschneelawinen unterhalb der Waldgrenze.',
  ]);
});

test('a point of the map goes by the forest around it', () => {
  const statement = { event: 'caution', above_m: 'treeline' } as const;
  const site = siteAtPoint({ z: 2000, treeline: { z: 1800, source: 'forest', band: 100 } });
  expect(evaluate(statement, site).state).toBe('applies');
  expect(evaluate(statement, siteAtPoint({ z: 2000 })).state).toBe('unresolved');
});
