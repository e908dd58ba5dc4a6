/*
 * Checks the HTML of the avalanche card as strings, without a browser. Each test overrides a few
 * fields of a nearly empty model, renders it, and looks either at the visible texts in order or at
 * a telling piece of markup. The tests cover the head, the order of rows, the language mark, the
 * fold, the source link and escaping.
 */
import { expect, test } from 'vitest';
import type { AvalancheCardFold, AvalancheCardModel, AvalancheCardRow } from '../card-model.ts';
import { cardHTML } from './card-html.ts';

/**
 * Nothing in it yields a paragraph, so on its own it must give no fold at all.
 */
const emptyFold: AvalancheCardFold = { quotes: [], region: null, source: null, extra: [] };

const HIGH = { level: 4, text: '4', words: 'high' };

const bulletin = (...rows: AvalancheCardRow[]) => ({
  label: 'Bulletin',
  levels: [HIGH],
  rows,
  fallback: 'Nothing for this spot',
  covered: [],
});

/**
 * Overrides replace whole fields: a test that passes its own bulletin has to give all of it, which
 * is why they build on the helper above.
 */
const card = (more: Partial<AvalancheCardModel>, mode?: 'hover' | 'card') => {
  const model: AvalancheCardModel = {
    bulletin: bulletin(),
    vuror: null,
    cliff: null,
    coverage: '',
    more: null,
    levelLabel: 'Danger level',
    conditionalLabel: 'conditional',
    moreLabel: 'Details',
    isQuiet: false,
    bar: Number.NaN,
    ...more,
  };
  // An undefined mode falls back to "card". Only addresses ending in "/today" count as leading to
  // the bulletin itself.
  return cardHTML(model, { mode, isSpecificSourceUrl: (url) => url.endsWith('/today') });
};

/**
 * Tags become bars and empty pieces go, but blanks inside a piece stay, hence expected texts such
 * as " high" with its leading blank.
 */
const texts = (html: string) =>
  html
    .replace(/<[^>]*>/g, '|')
    .split(/\|+/)
    .filter(Boolean);

test('the danger level comes first, in its own colour, and then whose it is', () => {
  const html = card({}, 'hover');
  expect(texts(html)).toEqual([
    'Danger level',
    ' · Bulletin',
    '4',
    ' high',
    'Nothing for this spot',
  ]);
  // The closing quote and the 4 tie the colour to the level's own tag.
  expect(html).toContain('background:#ff0000">4<');
});

test('without a level, the card says first why there is none', () => {
  const unknown = { ...bulletin(), levels: [], label: 'Unknown', fallback: 'No connection' };
  // The fallback stands once: the head tells it, and the body leaves out the warning rows when
  // there are neither levels nor rows.
  expect(texts(card({ bulletin: unknown }))).toEqual(['Unknown', 'No connection']);
});

test('the rows come in one order', () => {
  const html = card({
    bulletin: bulletin(
      { label: 'Wind slab', text: 'one', kind: 'avoid' },
      { text: 'two', kind: 'warning', conditional: true },
      { label: 'Check locally', text: 'three', kind: 'info', check: true },
    ),
    vuror: { label: 'Slope', text: 'high', wall: true },
    cliff: { label: 'Cliff', text: '40 m', detail: [] },
    coverage: 'no signal',
  });
  // The first four pieces are the head. The blank in "40 m" has become a no-break one, so number
  // and unit stay on one line.
  expect(texts(html).slice(4)).toEqual([
    'Wind slab',
    'one',
    'two ',
    '· conditional',
    'Check locally',
    'three',
    'Slope',
    'high',
    'Cliff',
    '40\u00a0m',
    'no signal',
  ]);
  // Coverage is missing from this list because its element has no "avc-w" class. The unknown kind
  // "warning" is styled as caution.
  const classes = [...html.matchAll(/class="avc-w ([^"]*)/g)].map(([, names]) => names);
  expect(classes).toEqual([
    'avc-b k-avoid',
    'avc-b k-caution',
    'avc-b k-info avc-check',
    'avc-g avc-wall',
    'avc-c',
  ]);
});

test('a warning names its language where it is not the page’s', () => {
  const english = { label: 'Plaque à vent', text: 'Wind slab', kind: 'avoid', lang: 'en' };
  // The mark sits on the text alone, since the label is in the page's language.
  expect(card({ bulletin: bulletin(english) })).toContain(
    '>Plaque à vent</b><span class="avc-s" lang="en">Wind slab<',
  );
});

test('a fold is there only when it holds something and can be opened', () => {
  const full = { ...emptyFold, quotes: [{ text: 'Vorsicht', from: 'LWD' }] };
  expect(card({ more: full })).toContain('<details');
  expect(card({ more: full }, 'hover')).not.toContain('details');
  expect(card({ more: emptyFold })).not.toContain('details');
  const rows = bulletin({ text: 'one', kind: 'info', checks: ['Look for cracks'] });
  // Checks come from the bulletin's rows, so they open a fold even when the fold's own fields are
  // empty.
  expect(card({ more: emptyFold, bulletin: rows })).toContain('Look for cracks');
  const untitled = { ...emptyFold, region: { title: '', lines: ['Wet snow'] } };
  expect(texts(card({ more: untitled })).slice(-2)).toEqual(['Details', 'Wet snow']);
  // With the closing quote the pattern cannot match "avc-head", which is on this card.
  expect(card({ more: untitled })).not.toContain('avc-h"');
});

test('a source is linked only by the address of the very bulletin', () => {
  const sourceAt = (href: string) =>
    card({ more: { ...emptyFold, source: { name: 'LWD', href } } });
  expect(sourceAt('https://a.example/today')).toContain('href="https://a.example/today"');
  expect(sourceAt('https://a.example/')).not.toContain('href');
});

test('nothing from a bulletin is read as markup', () => {
  // Holds the characters that matter in text and in attributes: angle brackets, both quotes and an
  // ampersand.
  const evil = `<img src=x onerror="a&'b'">`;
  const html = card({
    bulletin: {
      ...bulletin({ label: evil, text: evil, kind: evil, checks: [evil] }),
      label: evil,
      levels: [{ level: evil as never, text: evil, words: evil }],
    },
    vuror: { label: evil, text: evil },
    cliff: { label: evil, text: evil, detail: [evil] },
    coverage: evil,
    levelLabel: evil,
    moreLabel: evil,
    more: {
      quotes: [{ text: evil, from: evil }],
      region: { title: evil, lines: [evil] },
      source: { name: evil, href: `${evil}/today` },
      extra: [evil],
    },
  });
  // The address above ends in "/today" so that the link is really written and its attribute
  // tested. Each alternative would match if one character came through raw: the bracket, the
  // double quote or the apostrophe.
  expect(html).not.toMatch(/<img|"a&|'b'/);
});
