import { expect, test } from 'vitest';
import { messages } from '../../core/language/messages.ts';
import { readingsAt } from '../card/card-readings.ts';
import { evaluateAll } from '../matching/evaluate-all.ts';
import { siteOf } from '../site/site-of.ts';
import type { BulletinStatement } from '../statement.ts';
import { ruleLine } from './rule-line.ts';

test.each<[BulletinStatement, string, string]>([
  [
    {
      event: 'easy_release',
      problem: 'wind_slab',
      above_m: 2000,
      period: 'earlier',
      aspects: ['E', 'NE', 'N', 'NW'],
      frequency: 'many',
      trigger: 'single_person',
      size: 3,
      size_min: 2,
    },
    'Wind slab above 2,000 m on NW to E slopes, in the morning: avalanches are easy to release in many places. A single person can be enough for a release. Avalanche size: medium to large.',
    'Triebschnee oberhalb von 2 000 m an Nordwest- bis Osthängen, am Vormittag: Lawinen sind an vielen Stellen leicht auslösbar. Schon eine einzelne Person kann für eine Auslösung genügen. Lawinengröße: mittel bis groß.',
  ],
  [
    {
      event: 'softening',
      problem: 'wet_snow',
      above_m: 1800,
      below_m: 2600,
      bounds_wording: 'approximate',
      sun: 'sunny',
      time: 'during_day',
      modality: 'possible',
    },
    'Wet snow between about 1,800 m and 2,600 m on sunny slopes, in the course of the day: the snow is softening. This is possible, not certain.',
    'Nassschnee zwischen rund 1 800 m und 2 600 m an sonnigen Hängen, im Tagesverlauf: Der Schnee weicht auf. Das ist möglich, nicht sicher.',
  ],
  [
    { event: 'release_expected', above_m: 'treeline', aspects: ['N', 'NE'], slope_min_deg: 35 },
    'Above the treeline on N and NE slopes steeper than 35°: releases are expected.',
    'Oberhalb der Waldgrenze an Nord- und Nordosthängen ab 35° Steilheit: Auslösungen sind zu erwarten.',
  ],
  [
    {
      event: 'mostly_stable',
      polarity: 'negate',
      problem: 'cornice',
      scope: 'especially',
      lo: 2500,
    },
    'Cornices, especially above 2,500 m: “the snowpack is mostly stable” does not apply, according to the bulletin.',
    'Wechten, vor allem oberhalb von 2 500 m: „Die Schneedecke ist meist stabil“ trifft laut Bulletin nicht zu.',
  ],
  [
    { event: 'caution', terrain_any: ['near_ridge', 'behind_break', 'ridge'], slope_min_deg: 30 },
    'Near ridges and behind breaks in the terrain where it is steeper than 30°: take care.',
    'In der Nähe von Graten und hinter Geländekanten ab 30° Steilheit: Vorsicht ist geboten.',
  ],
  [
    { type: 'gliding_snow', text: 'ours', terrain: ['grassy', 'sunny'] },
    'Danger of glide avalanches on sunny grassy slopes.',
    'Gefahr von Gleitschneelawinen an sonnigen grasigen Hängen.',
  ],
  [
    { type: 'new_snow', text: 'ours' },
    'Danger of new-snow avalanches in the whole region.',
    'Gefahr von Neuschneelawinen in der ganzen Region.',
  ],
  [
    { text: 'Keep off steep shady slopes.', kind: 'avoid', terrain: ['shady'], slope: 35 },
    'Keep off steep shady slopes.',
    'Lawinengefahr an schattigen Hängen ab 35° Steilheit: dieses Gelände meiden.',
  ],
  [
    { text: 'Take care in bowls.', terrain: ['bowl'], quote: 'Vorsicht in Mulden.', lang: 'de' },
    'Take care in bowls.',
    'Vorsicht in Mulden.',
  ],
  [
    { event: 'wet_snow_present', problem: 'wet_snow', terrain_any: ['gully', 'bowl'] },
    'In gullies and bowls: there is wet snow.',
    'In Rinnen und Mulden: Es liegt Nassschnee.',
  ],
  [
    { event: 'caution', aspects: ['N', 'NE', 'E', 'SE', 'S', 'NW'] },
    'On NW to E to S slopes: take care.',
    'An Nordwest- über Ost- bis Südhängen: Vorsicht ist geboten.',
  ],
  [{ event: 'toppling_seracs' }, 'Toppling seracs.', 'Toppling seracs.'],
])('%j', (statement, english, german) => {
  expect(ruleLine(statement, 'en').text).toBe(english);
  expect(ruleLine(statement, 'de').text.replaceAll('\u00a0', ' ')).toBe(german);
});

test.each<[BulletinStatement, string]>([
  [{ event: 'avoid_deposits' }, 'avoid'],
  [{ event: 'avoid_deposits', polarity: 'negate' }, 'info'],
  [{ event: 'surface_hoar' }, 'info'],
  [{ event: 'easy_release' }, 'caution'],
  [{ type: 'wind_slab', text: 'ours' }, 'caution'],
  [{ type: 'favourable_situation', text: 'ours' }, 'info'],
])('%j is told as "%s"', (statement, kind) => {
  expect(ruleLine(statement, 'en').kind).toBe(kind);
});

const site = siteOf({
  z: 2450,
  msa: 38,
  mask: 3,
  treeline: { z: 1900, source: 'forest', band: 100 },
});
const zone: BulletinStatement = {
  type: 'wind_slab',
  text: 'ours',
  structure: true,
  lo: 2200,
  asp: ['NW', 'N', 'NE'],
};

function readings(statements: readonly BulletinStatement[], lang = 'en') {
  const { lines, check } = readingsAt(evaluateAll(statements, site, { lang }).items, { lang });
  return {
    lines: lines.map(({ label, text }) => `${label} | ${text}`),
    check: check?.text ?? null,
  };
}

test('each problem that applies has one line, and what nobody can measure has one for all', () => {
  const wind = { problem: 'wind_slab', quote: 'Heikel' };
  expect(
    readings([
      { event: 'caution', above_m: 2400 },
      { text: 'Little is known.', kind: 'info' },
      { event: 'release_possible' },
      zone,
      { type: 'persistent_weak_layers', text: 'ours', structure: true, lo: 2300 },
      { ...wind, event: 'easy_release', above_m: 2000 },
      { problem: 'wet_snow', event: 'softening', below_m: 2000 },
      { problem: 'new_snow', event: 'caution', terrain_any: ['gully'] },
      { event: 'icy', altitude: 'high' },
    ]),
  ).toEqual({
    lines: [
      'Wind slab | Above 2,200 m on NW to NE slopes (here: 2,450 m, facing N and NE): avalanches are easy to release.',
      'Persistent weak layers | Above 2,300 m (here: 2,450 m).',
      'Avalanche danger | Above 2,400 m (here: 2,450 m): take care.',
      'Avalanche danger | Little is known.',
    ],
    check: 'Judge on the spot whether this applies here: New snow in gullies: take care.',
  });
});

test.each<[BulletinStatement, string]>([
  [{ ...zone, event: 'easy_release' }, 'avalanches are easy to release.'],
  [zone, 'Above 2,200 m on NW to NE slopes.'],
  [{ text: 'Keep off.', kind: 'avoid', above_m: 2000 }, 'Keep off. Here: 2,450 m.'],
])('%j still warns without its aside', (statement, rest) => {
  const [line] = readingsAt(evaluateAll([statement], site).items).lines;
  expect(line.text.replace(line.aside ?? '', '')).toBe(rest);
});

test.each([
  ['en', 'New snow in gullies: take care.'],
  ['de', 'Neuschnee in Rinnen: Vorsicht ist geboten.'],
])('where there is little room, what to check is told without the question (%s)', (lang, rest) => {
  const gullies = { problem: 'new_snow', event: 'caution', terrain_any: ['gully'] };
  const { check } = readingsAt(evaluateAll([gullies], site, { lang }).items, { lang });
  expect(check?.text.replace(check.aside ?? '', '')).toBe(rest);
});

test.each<[string, BulletinStatement]>([
  ['for another place', { event: 'easy_release', above_m: 2400 }],
  ['for other aspects', { event: 'easy_release', aspects: ['N', 'E'] }],
  ['to reassure', { event: 'hard_to_trigger' }],
  ['as a remark', { event: 'mostly_stable' }],
  ['as a denial', { event: 'easy_release', polarity: 'negate' }],
])('what was said %s is not put into the mouth of a warning', (_, statement) => {
  const [line] = readings([zone, { problem: 'wind_slab', ...statement }]).lines;
  expect(line).toBe(readings([zone]).lines[0]);
});

test('the titles of the lines stand in the table of texts', () => {
  const types = ['new_snow', 'wind_slab', 'persistent_weak_layers', 'wet_snow', 'gliding_snow'];
  types.push('cornices', 'no_distinct_avalanche_problem', 'favourable_situation', 'unspecified');
  const statements = types.map((type) => ({ event: 'caution', type, lo: 2000 }));
  const open = { event: 'caution', also_requires: 'gully' };
  const { lines, check } = readingsAt(evaluateAll([...statements, open], site).items);
  expect(lines).toHaveLength(types.length);
  for (const { label } of [...lines, check ?? { label: '' }])
    expect(messages).toHaveProperty(label);
});

test('the card speaks German, and says nothing where nothing applies', () => {
  expect(readings([zone], 'de').lines[0].replaceAll('\u00a0', ' ')).toBe(
    'Triebschnee | Oberhalb von 2 200 m an Nordwest- bis Nordosthängen (hier: 2 450 m, Exposition Nord und Nordost).',
  );
  expect(readings([{ ...zone, lo: 2600 }])).toEqual({ lines: [], check: null });
});
