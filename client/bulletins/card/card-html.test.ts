import { expect, test } from 'vitest';
import type { AvalancheCardFold, AvalancheCardModel, AvalancheCardRow } from '../card-model.ts';
import { cardHTML } from './card-html.ts';

const emptyFold: AvalancheCardFold = { quotes: [], region: null, source: null, extra: [] };

const bulletin = (...rows: AvalancheCardRow[]) => ({
  label: 'Bulletin',
  rows,
  fallback: 'Nothing for this spot',
  covered: [],
});

const card = (more: Partial<AvalancheCardModel>, mode?: 'hover' | 'card') => {
  const model: AvalancheCardModel = {
    bulletin: null,
    vuror: null,
    cliff: null,
    coverage: '',
    more: null,
    alsoLabel: 'Also',
    conditionalLabel: 'conditional',
    moreLabel: 'Details',
    openMore: false,
    bar: Number.NaN,
    _dl: 0,
    ...more,
  };
  return cardHTML(model, { mode, isSpecificSourceUrl: (url) => url.endsWith('/today') });
};

const labels = (html: string) => [...html.matchAll(/"avc-l">([^<]*)/g)].map(([, label]) => label);

test('a card without a warning says so in one line', () => {
  expect(card({ bulletin: bulletin() }, 'hover')).toBe(
    '<div class="avc avc-hover"><div class="avc-w avc-b"><b class="avc-l">Bulletin</b><span class="avc-s">Nothing for this spot</span></div></div>',
  );
});

test('the rows come in one order, and those without a label share one', () => {
  const html = card({
    bulletin: bulletin(
      { text: 'one', kind: 'avoid' },
      { text: 'two', kind: 'warning', conditional: true },
      { label: 'Check locally', text: 'three', kind: 'info', check: true },
    ),
    vuror: { label: 'Slope', text: 'high', wall: true },
    cliff: { label: 'Cliff', text: '40 m', detail: [] },
    coverage: 'no signal',
  });
  expect(labels(html)).toEqual(['Bulletin', 'Also', 'Check locally', 'Slope', 'Cliff']);
  expect(html).toContain('two <em>· conditional</em>');
  const classes = [...html.matchAll(/class="avc-w ([^"]*)/g)].map(([, names]) => names);
  expect(classes).toEqual([
    'avc-b k-avoid',
    'avc-b k-caution',
    'avc-b k-info avc-check',
    'avc-g avc-wall',
    'avc-c',
  ]);
  expect(html).toMatch(/no signal<\/div><\/div>$/);
});

test('a fold is there only when it holds something and can be opened', () => {
  const full = { ...emptyFold, quotes: [{ text: 'Vorsicht', from: 'LWD' }] };
  expect(card({ more: full, openMore: true })).toContain('<details class="avc-more" open>');
  expect(card({ more: full }, 'hover')).not.toContain('details');
  expect(card({ more: emptyFold })).not.toContain('details');
  const rows = bulletin({ text: 'one', kind: 'info', checks: ['Look for cracks'] });
  expect(card({ more: emptyFold, bulletin: rows })).toContain('Look for cracks');
});

test('a source is linked only by the address of the very bulletin', () => {
  const sourceAt = (href: string) =>
    card({ more: { ...emptyFold, source: { name: 'LWD', href } } });
  expect(sourceAt('https://a.example/today')).toContain('href="https://a.example/today"');
  expect(sourceAt('https://a.example/')).not.toContain('href');
});

test('nothing from a bulletin is read as markup', () => {
  const evil = `<img src=x onerror="a&'b'">`;
  const html = card({
    bulletin: { ...bulletin({ label: evil, text: evil, kind: evil, checks: [evil] }), label: evil },
    vuror: { label: evil, text: evil },
    cliff: { label: evil, text: evil, detail: [evil] },
    coverage: evil,
    alsoLabel: evil,
    moreLabel: evil,
    more: {
      quotes: [{ text: evil, from: evil }],
      region: { title: evil, lines: [evil], notes: [{ text: evil, quote: evil }] },
      source: { name: evil, href: `${evil}/today` },
      extra: [evil],
    },
  });
  expect(html).not.toMatch(/<img|"a&|'b'/);
});
