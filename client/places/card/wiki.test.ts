/*
 * Checks, without a network, how an encyclopedia article for a place is loaded and turned into
 * card text. A fake service answers the loader from tables and logs each address, so tests can
 * count requests as well as compare results. The loader asks for an item's titles by language,
 * then for summaries in the reader's order. It gives an article, `{ none: true }` where there is
 * none, or null after a failure, which a later call tries again.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createWikiLoader, langOrder } from './wiki-load.ts';
import { filePageOf, shortExtract, type WikiArticle, wikiHTML } from './wiki-text.ts';

const sites = {
  items: 'https://items.test',
  articles: 'https://{lang}.articles.test',
  pictures: ['https://pictures.test'],
  files: 'https://files.test',
};

const SILENCE = 0;

/** Titles by language, and what each language's encyclopedia answers; a number is a status. */
function encyclopedia(
  titles: Record<string, string>,
  summaries: Record<string, object | number>,
  reader = 'fr',
) {
  const asked: string[] = [];
  const load = createWikiLoader({
    sites,
    order: () => langOrder(reader),
    async ask(url) {
      asked.push(url.replace('https://', ''));
      if (url.startsWith(sites.items)) {
        const links = Object.entries(titles).map(([lang, title]) => [`${lang}wiki`, { title }]);
        return { entities: { Q1: { sitelinks: Object.fromEntries(links) } } };
      }
      const summary = summaries[url.slice(8, 10)];
      // Has to come before the check for numbers: 0 is one too and would be thrown as an ordinary
      // status instead of a timeout.
      if (summary === SILENCE) throw new DOMException('', 'TimeoutError');
      if (typeof summary === 'number') throw new Error(`status ${summary}`);
      return summary;
    },
  });
  return { load, asked };
}

afterEach(() => vi.restoreAllMocks());

test.each<[string, string, Record<string, object | number>, object | null]>([
  [
    'German comes before English',
    'fr',
    { en: { extract: 'E' }, de: { extract: 'D' } },
    { lang: 'de' },
  ],
  ['the own language comes first', 'it', { de: {}, it: { extract: 'I' } }, { lang: 'it' }],
  ['another steps in for one that fails', 'it', { it: 503, de: { extract: 'D' } }, { lang: 'de' }],
  ['a list of meanings is no article', 'de', { de: { type: 'disambiguation' } }, { none: true }],
  [
    'a picture alone is enough',
    'de',
    { de: { type: 'no-extract', thumbnail: {} } },
    { extract: '' },
  ],
  ['nothing at all is not', 'de', { de: { type: 'no-extract' } }, { none: true }],
])('%s', async (_, reader, summaries, expected) => {
  const titles = Object.fromEntries(Object.keys(summaries).map((lang) => [lang, 'Place']));
  expect(await encyclopedia(titles, summaries, reader).load('Q1')).toMatchObject(expected ?? {});
});

test('an answer is shared and kept, a failure is asked for again', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const summaries: Record<string, object | number> = { de: 503 };
  const { load, asked } = encyclopedia({ de: 'St. Anton/West am See' }, summaries);
  // Two calls at once cost one request for the item and one for the German summary. Both get null,
  // which is not kept.
  expect(await Promise.all([load('Q1'), load('Q1')])).toEqual([null, null]);
  expect(asked).toHaveLength(2);
  expect(asked[1]).toBe('de.articles.test/api/rest_v1/page/summary/St._Anton%2FWest_am_See');
  summaries.de = { extract: 'Now.' };
  // Item and summary are both asked for again, which makes four requests. The call after this one
  // adds none.
  expect(await load('Q1')).toMatchObject({
    extract: 'Now.',
    page: 'https://de.articles.test/wiki/St._Anton%2FWest_am_See',
  });
  await load('Q1');
  expect(asked).toHaveLength(4);
  // `Berg` is no item id like `Q1`, so the answer comes without a request.
  expect(await load('Berg')).toEqual({ none: true });
  expect(asked).toHaveLength(4);
});

test('a service that leaves one language unanswered keeps nobody waiting for the others', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { load, asked } = encyclopedia({ de: 'Berg', en: 'Mount' }, { de: SILENCE, en: SILENCE });
  expect(await load('Q1')).toBeNull();
  // The item and one summary: after the first timeout the other language is not asked.
  expect(asked).toHaveLength(2);
});

test('a trouble that is reported as success is asked for again', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Handed out in turn: first an error that arrives without a failing status, then an item without
  // links. Only the second answer settles that there is no article.
  const answers = [{ error: { code: 'maxlag' } }, { entities: { Q1: {} } }];
  const load = createWikiLoader({ sites, ask: async () => answers.shift() });
  expect([await load('Q1'), await load('Q1')]).toEqual([null, { none: true }]);
});

test('an address that runs a script is none', async () => {
  const script = 'javascript:alert(1)';
  const summary = { thumbnail: { source: script }, content_urls: { desktop: { page: script } } };
  const { load } = encyclopedia({ de: 'Berg' }, { de: summary });
  // The picture is dropped, while the page falls back to the address built from the title.
  expect(await load('Q1')).toMatchObject({ thumb: '', page: 'https://de.articles.test/wiki/Berg' });
});

const sentence = (length: number) => `A${'b'.repeat(length - 2)}.`;

// At most three sentences stay: four of 100 characters make 403 with their spaces and lose the
// last, though the words below keep 428. `Ca.` before a number ends no sentence. Where no sentence
// ends, the cut falls after a whole word.
test.each([
  ['', ''],
  [' One\n two. Three.', 'One two. Three.'],
  ['Ca. 3000 m hoch. Ein Berg. „So“ heißt er! Mehr.', 'Ca. 3000 m hoch. Ein Berg. „So“ heißt er!'],
  [Array(4).fill(sentence(100)).join(' '), Array(3).fill(sentence(100)).join(' ')],
  [`${sentence(300)} ${sentence(200)}`, sentence(300)],
  ['ab '.repeat(200), `${'ab '.repeat(143).trim()}…`],
])('%j is cut at a sentence or a word', (text, extract) => {
  expect(shortExtract(text)).toBe(extract);
});

// `commons` leads to the site for shared files, a language to its own encyclopedia. The
// thumbnail's size and the query are left out of the name.
test.each([
  [
    'https://pictures.test/wikipedia/commons/thumb/a/ab/Berg.jpg/320px-Berg.jpg',
    'https://files.test/wiki/File:Berg.jpg',
  ],
  [
    'https://pictures.test/wikipedia/de/a/ab/Berg.jpg?x',
    'https://de.articles.test/wiki/File:Berg.jpg',
  ],
  ['https://elsewhere.test/wikipedia/commons/a/ab/Berg.jpg', ''],
  [undefined, ''],
])('the file page of %s', (source, page) => {
  expect(filePageOf(source, sites)).toBe(page);
});

test('what the encyclopedia says becomes text, never markup', () => {
  const evil = `<img src=x onerror='a' "b">`;
  const article: WikiArticle = {
    lang: 'de',
    title: evil,
    extract: evil,
    thumb: `https://pictures.test/"><script>`,
    tw: 3,
    th: 2,
    page: 'https://de.articles.test/wiki/Berg',
    file: '',
  };
  const markup = wikiHTML(article, 'Q1', sites.items);
  // Only opening tags match. One let through from the title or extract would add another `<img`,
  // one from the picture's address a `<script`.
  expect(markup.match(/<[a-z]+/g)).toEqual(['<div', '<img', '<p', '<a', '<p', '<a', '<span']);
  expect(markup).not.toContain("'");
  expect(markup).toContain('Image: Wikipedia / Wikimedia Commons.');
  expect(wikiHTML(null, 'Q1', sites.items)).toContain('href="https://items.test/wiki/Q1"');
  // The id goes into the link as well, so it needs escaping like the texts.
  expect(wikiHTML({ none: true }, '"><b>', sites.items)).not.toContain('<b>');
});
