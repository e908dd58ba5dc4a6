import { expect, test } from 'vitest';
import { normalizeSearchText } from '../../core/search-text.ts';
import { rankBlocks } from './blocks.ts';
import { rankGroups, rankScored } from './rank.ts';
import type { SearchRow } from './row-texts.ts';
import type { SearchPlaceRow, SearchTourRow } from './tour-rows.ts';
import { searchVariants } from './variants.ts';

const row = (name: string, kind = 'peak', more: Partial<SearchRow> = {}): SearchRow => ({
  name,
  kind,
  terms: normalizeSearchText(name),
  ...more,
});

const ROWS = [
  row('Großvenediger', 'peak', { ele: 3657 }),
  row('Habicht', 'peak', { ele: 3277 }),
  row('Kleiner Habicht', 'peak', { prom: 60 }),
  row('Axams', 'town'),
  row('Axamer Lizum', 'ski'),
  row('St. Anton am Arlberg', 'ski', { terms: 'St. Anton/St. Christoph/Stuben' }),
  row('Sankt Anton', 'village'),
  row('Zehnerkopf'),
  row("Val d'Isère", 'ski'),
  row('Timmelsjoch', 'pass', { terms: 'timmelsjoch|passo del rombo' }),
  row('Cima della Madonna', 'peak'),
  row('Kühtai', 'ski'),
  row('Kühtai Skibus', 'place'),
  row('Geheimes Tal', 'valley', { terms: '' }),
  row('Habicht über Mischbach', 'tour'),
];

const names = (query: string, slack = 0, isAddress = true) =>
  rankScored(ROWS, query, 12, slack, isAddress).map(({ item }) => item.name);

test.each([
  ['hab', ['Habicht', 'Habicht über Mischbach', 'Kleiner Habicht']],
  ['HABÍCHT', ['Habicht', 'Habicht über Mischbach', 'Kleiner Habicht']],
  ['habihct', ['Habicht', 'Kleiner Habicht']], // tours take no typing errors
  ['grossvened', ['Großvenediger']],
  ['val d isere', ["Val d'Isère"]],
  ['zehnerkoepf', ['Zehnerkopf']],
  ['st anton', ['St. Anton am Arlberg', 'Sankt Anton']],
  ['saint anton', ['St. Anton am Arlberg', 'Sankt Anton']],
  ['stuben', ['St. Anton am Arlberg']],
  ['axams', ['Axamer Lizum', 'Axams']],
  ['passo rombo', ['Timmelsjoch']],
  ['cima di madonna', ['Cima della Madonna']],
  ['kühtai ski', ['Kühtai', 'Kühtai Skibus']],
  ['skigebiet axams', ['Axamer Lizum']],
  ['kuehtai ski', ['Kühtai', 'Kühtai Skibus']],
  ['kühtai skig', ['Kühtai']], // still being typed
  ['ski val d isère', ["Val d'Isère"]],
  ['skiarea', ['Axamer Lizum', 'Kühtai', 'St. Anton am Arlberg', "Val d'Isère"]],
  ['geheimes', []],
  ['h!', []],
  ['xy', []],
])('"%s" finds %j', (query, found) => {
  expect(names(query)).toEqual(found);
});

test.each([
  ['les 2 alpes', 'Les Deux Alpes'],
  ['les 2 al', 'Les Deux Alpes'], // still being typed
  ['3 vallées', 'Les Trois Vallées'],
  ['quatre vallées', '4 Vallées'],
  ['les sept laux', 'Les 7 Laux'],
  ['rifugio 5 torri', 'Rifugio Cinque Torri'],
])('"%s" finds %s, which writes its number in another way', (query, name) => {
  const rows = [
    row('4 Vallées', 'ski'),
    row('Les 7 Laux', 'ski'),
    row('Les Deux Alpes', 'ski'),
    row('Les Trois Vallées', 'ski'),
    row('Rifugio Cinque Torri', 'hut'),
  ];
  expect(rankScored(rows, query).map(({ item }) => item.name)).toEqual([name]);
});

test.each([
  ['cinque torri', 'Cinque Torri', '5 Torri'],
  ['2 alpes', 'Les 2 Alpes', 'Les Deux Alpes'], // inside both names
])('"%s" finds %s before %s, which writes its number in another way', (query, ...names) => {
  const rows = [row('5 Torri', 'ski'), row('Cinque Torri')];
  rows.push(row('Les Deux Alpes', 'town'), row('Les 2 Alpes', 'ski'));
  expect(rankScored(rows, query).map(({ item }) => item.name)).toEqual(names);
});

test('who types a whole name means that, though one of its words says a kind', () => {
  const rows = [row('Col du Mont Blanc', 'pass'), row('Col Blanc', 'peak')];
  expect(rankScored(rows, 'col blanc')[0]?.item.name).toBe('Col Blanc');
});

test('in the search box a ski area leads by its whole name only', () => {
  expect(names('axams', 0, false)).toEqual(['Axams']);
  expect(names('axamer lizum', 0, false)).toEqual(['Axamer Lizum']);
});

test('slack allows one more typing error', () => {
  expect([names('hubacht'), names('hubixt'), names('hubixt', 1)]).toEqual([
    ['Habicht', 'Kleiner Habicht'],
    [],
    ['Habicht', 'Kleiner Habicht'],
  ]);
});

test('the number of spellings stays small however often a text says "saint"', () => {
  expect(searchVariants('st anton')).toEqual(['st anton', 'sankt anton', 'saint anton']);
  expect(searchVariants('st')).toEqual(['st']);
  expect(searchVariants('st joe sankt')).toEqual([
    'st joe st',
    'st jo st',
    'sankt joe sankt',
    'sankt jo sankt',
    'saint joe saint',
    'saint jo saint',
    'st joe sankt',
    'st jo sankt',
  ]);
});

test('equal matches go by kind, prominence, height and name', () => {
  const rows = [
    row('Hochalm B', 'hut'),
    row('Hochalm A', 'hut'),
    row('Hochalm C', 'hut', { ele: 1900 }),
    row('Hochalm D', 'peak', { tier: 4 }),
    row('Hochalm E', 'peak', { tier: 1 }),
    row('Hochalm F', 'ski'),
  ];
  const order = rankScored(rows, 'hochalm').map(({ item }) => item.name.at(-1));
  expect(order.join('')).toBe('FEDCAB');
});

test('tours at the first place, or at another of its name, stand before those of that name', () => {
  const at = { lat: 47, lon: 11 };
  const places: SearchPlaceRow[] = [
    { name: 'Praxmar', kind: 'parking', terms: 'praxmar', gid: 'p1', ...at },
    { name: 'Praxmar', kind: 'hut', terms: 'praxmar', ...at },
    { name: 'Praxmarer Grube', kind: 'hut', terms: 'praxmarer grube', gid: 'p2', ...at },
  ];
  const tour = (name: string, more: Partial<SearchTourRow>): SearchTourRow => ({
    kind: 'tour',
    name,
    terms: normalizeSearchText(name),
    ...at,
    ...more,
  });
  const tours = [
    tour('Praxmar Runde', {}),
    tour('Zischgeles', { start: 'p1' }),
    tour('Lampsenspitze', { start: 'p1' }),
    tour('Gleirsch', { via: ['p0', 'p1'] }),
    tour('Elsewhere', { start: 'p2' }),
  ];
  const found = rankBlocks(places, tours, 'prax').tours.map(({ item }) => item.name);
  expect(found).toEqual(['Lampsenspitze', 'Zischgeles', 'Gleirsch', 'Praxmar Runde']);
});

test('other ranges are ranked apart', () => {
  const rows = [
    { ...row('Hochalm'), region: 'alps' as const },
    { ...row('Hochalm Est'), region: 'pyrenees' as const },
  ];
  const { mine, others } = rankGroups(rows, 'hochalm', { region: 'alps' });
  expect([mine[0]?.item.name, others[0]?.item.name, others[0]?.region]).toEqual([
    'Hochalm',
    'Hochalm Est',
    'pyrenees',
  ]);
});

test('a tour of the name that was typed is no typing error for a place', () => {
  const places = [row('Hohe Geige'), row('Meiden')] as unknown as SearchPlaceRow[];
  const tours = [row('Meine Runde', 'tour')] as unknown as SearchTourRow[];
  const names = (query: string, isAnswered = false) => {
    const found = rankBlocks(places, tours, query, { isAnswered });
    return [found.places, found.tours].map((list) => list.map(({ item }) => item.name));
  };
  expect(names('meine')).toEqual([[], ['Meine Runde']]);
  expect(names('geyge')).toEqual([['Hohe Geige'], []]);
  expect(names('geyge', true)).toEqual([[], []]);
});
