/*
 * Follows huts from a published tile to the finished card: how records are decoded, ranked and
 * found by name, and what the card then says. The card tests go through `cardOf`, which fixes the
 * day and the services, so each of them gives only the members it is about.
 */
import { expect, test } from 'vitest';
import { hutCard } from './hut-card.ts';
import { decodeHuts, findHut, type HutRecord, hutReach, hutScore } from './hut-tile.ts';

/**
 * `decodeHuts` spreads this over the record, which is how a decoded hut gets its position.
 */
const place = (at: number, lon: number, lat: number) => ({ lon, lat, x: 0, z: 0, _k: String(at) });
const SERVICES = {
  shelters: { name: 'Hüttenbuch', site: 'https://huts.example' },
  encyclopedia: {
    items: 'https://items',
    articles: 'https://{lang}.wiki',
    pictures: [],
    files: '',
  },
};
/**
 * Staffed unless a test says otherwise, with no known ground height, on a day in January.
 */
const cardOf = (hut: Partial<HutRecord>, groundM = Number.NaN) =>
  hutCard({ k: 's', ...hut }, groundM, SERVICES, '2027-01-20');
/**
 * Rows by their label, links by their address. Of two rows with one label only the last would
 * remain, so the test of several phones looks at `rows` itself.
 */
const rowsOf = (hut: Partial<HutRecord>) =>
  Object.fromEntries(
    cardOf(hut).rows?.map(([label, value]) => [
      label,
      typeof value === 'string' ? value : value.href,
    ]) ?? [],
  );

test('records take their places from the list of points, and members of a wrong kind are left out', () => {
  // Points are in 100,000ths of a degree, the first in full and the next as steps from it:
  // 1,110,000 is 11.1, and 1000 more is 11.11.
  const tile = {
    pts: [1_110_000, 4_700_000, 1000, -1000],
    huts: [{ k: 'b', n: 'Biwak', e: '2900', b: 4 }, { k: 'new', f: 'food', ph: 512 }, { k: 's' }],
  };
  // The third record has no point and drops out. In the second, the unknown kind becomes "s", the
  // facilities that are no list become an empty one, and the phone written as a number becomes
  // text.
  expect(decodeHuts(tile, place)).toMatchObject([
    { k: 'b', n: 'Biwak', b: 4, lon: 11.1, lat: 47 },
    { k: 's', f: [], ph: '512', lon: 11.11, lat: 46.99 },
  ]);
  // `toMatchObject` overlooks additional members, so the height that came as text needs a check of
  // its own.
  expect(decodeHuts(tile, place)[0]).not.toHaveProperty('e');
  expect(decodeHuts({ error: 'busy' }, place)).toEqual([]);
});

test('of huts of one name, the one at the place is meant', () => {
  // The first two names are equal once normalized, and the second lies nearer, 0.001 degrees from
  // the place against 0.011. The third is at the very place but has another name.
  const near = [
    { n: 'Jagdhütte', lon: 11.1, lat: 47.01 },
    { n: 'Jagdhutte', lon: 11.1, lat: 47 },
    { n: 'Alm', lon: 11.1, lat: 46.999 },
  ];
  expect(findHut(near, { name: 'Jagdhütte', lon: 11.1, lat: 46.999 })).toBe(near[1]);
});

test('huts that house more people come first, and mere restaurants after all of them', () => {
  // The scores fall from 130, 20 and 0 to -4700 for the restaurant, which is 300 less half a rank
  // of 10,000. Then come -9500, -20,000 and -30,000.
  const sorted: HutRecord[] = [
    { k: 's', b: 130 },
    { k: 's', b: 20 },
    { k: 's' },
    { k: 's', b: 300, d: 1 },
    { k: 'c', b: 500 },
    { k: 'b' },
    { k: 'e' },
  ];
  // Reversed first, so that a sort which changes nothing would fail.
  expect(sorted.toReversed().sort((a, b) => hutScore(b) - hutScore(a))).toEqual(sorted);
  // 130 beds make 1.5 times 60,000 m. The restaurant gets 0.35 of it in spite of its 300 beds.
  expect(sorted.slice(0, 4).map(hutReach)).toEqual([90_000, 60_000, 60_000, 21_000]);
});

test('a card tells who cooks, where one sleeps in winter, and how to ask', () => {
  expect(
    cardOf({ n: 'Becherhaus', e: 3190, b: 100, w: 1, wb: 14, f: ['food', 'water'] }),
  ).toMatchObject({
    title: 'Becherhaus',
    subtitle: 'Staffed hut · winter room',
    numbers: [
      ['elevation', '3,190 m'],
      ['beds', '100'],
      ['winter room', '14 beds'],
    ],
    tags: ['Water', 'Food'],
  });
  // 20 January is outside July, so the notice takes the place of the kind, while the winter room
  // is still named.
  expect(cardOf({ n: 'Alm', w: 1, oh: 'Jul' }).subtitle).toBe('closed today · winter room');
  // `w: 0` is said as "no", whereas the beds that nobody mapped have no entry. The map's 2419.6 m
  // is rounded and marked as approximate.
  expect(cardOf({ k: 'c', w: 0 }, 2419.6)).toMatchObject({
    title: 'Self-catering or unstaffed hut',
    numbers: [
      ['elevation', 'about 2,420 m'],
      ['winter room', 'no'],
    ],
    rows: [['meals', 'none: bring your own']],
  });
});

test.each<[string, Partial<HutRecord>, object]>([
  ['a fee that nobody takes', { fee: 'no' }, { fee: 'free' }],
  ['an amount', { fee: '12 €' }, { fee: '12 €' }],
  ['a club', { cl: 'DAV' }, { 'run by': 'German Alpine Club (DAV)' }],
  ['a club’s section', { o: 'Sektion Stubai', cl: 'AVS' }, { 'run by': 'Sektion Stubai (AVS)' }],
  ['one that names its club', { o: 'DAV Dresden', cl: 'DAV' }, { 'run by': 'DAV Dresden' }],
  ['a phone', { ph: '+43 5226 1234' }, { phone: 'tel:+4352261234' }],
  ['a phone as it is dialled', { ph: 'Tel. +43 (0)5226 1234' }, { phone: 'tel:+4352261234' }],
  ['an Italian one, with its nought', { ph: '+39 (0)472 1234' }, { phone: 'tel:+3904721234' }],
  ['no phone that is too short', { ph: '1234' }, {}],
])('a card tells of %s', (_, hut, expected) => {
  // A staffed hut has a row on meals whatever else is mapped, so it is set aside before the rest
  // is compared.
  const { meals: _meals, ...others } = rowsOf(hut);
  expect(others).toEqual(expected);
});

test.each([
  ['+43 5226 1234', '; ', '+43 664 5678'],
  ['+43 5226 1234', ' / ', '+43 664 5678'],
  ['+43 5226 1234 (Winter)', ' ', '+43 664 5678 (Sommer)'],
  ['Winter: +43 5226 1234', ', ', 'Sommer: +43 664 5678'],
])('each phone of "%s%s%s" can be called', (first, between, second) => {
  // Phones come after the other rows and no email is mapped, so the last two rows are the phones.
  expect(cardOf({ ph: first + between + second }).rows?.slice(-2)).toEqual([
    ['phone', { text: first, href: 'tel:+4352261234' }],
    ['phone', { text: second, href: 'tel:+436645678' }],
  ]);
});

test('only addresses of the web become links', () => {
  const site = 'https://hut.example/';
  expect(cardOf({ bk: site, u: site }).buttons).toEqual([
    { text: 'Book or check availability', href: site },
  ]);
  expect(cardOf({ bk: 'javascript:alert(1)', u: 'hut.example' }).buttons).toEqual([]);
  // The quotation mark spoils the number in `wd`, and `src` has no "w", so Wikidata is not named
  // at all.
  expect(cardOf({ src: 'or', id: 'n12', rf: '7', wp: 'de:Neue Hütte', wd: 'Q1"' }).credits).toEqual(
    [
      { text: 'Wikipedia', href: 'https://de.wiki/wiki/Neue_H%C3%BCtte' },
      { text: '© OpenStreetMap contributors, ODbL', href: 'https://www.openstreetmap.org/node/12' },
      { text: 'Hüttenbuch, CC BY-SA 2.0', href: 'https://huts.example/point/7/' },
    ],
  );
});
