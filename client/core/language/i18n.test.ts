import { readdirSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../fake-runtime.ts';
import {
  addressIn,
  chooseLanguage,
  errorText,
  LANGUAGES,
  labelled,
  loadTexts,
  sense,
  speak,
  t,
} from './i18n.ts';
import { type Rows, TRANSLATIONS } from './messages/row.ts';
import { messages, textsIn } from './messages.ts';

const placeholders = (text: string) => (text.match(/\{\w+\}/g) ?? []).sort();

test('every text has all its translations, with the same placeholders', () => {
  const broken = Object.entries(messages).filter(([key, row]) => {
    const wanted = [...new Set(placeholders(key))];
    const isWhole = (text: string) =>
      text.trim() !== '' && `${[...new Set(placeholders(text))]}` === `${wanted}`;
    return row.length !== TRANSLATIONS.length || !row.every(isWhole) || key !== key.trim();
  });
  expect(broken).toEqual([]);
});

test('no file takes the place of what another one translates', async () => {
  const files = readdirSync('client/core/language/messages')
    .filter((file) => file.endsWith('.ts') && file !== 'row.ts')
    .map((file) => file.replace('.ts', ''));
  const parts = await Promise.all(files.map((file) => import(`./messages/${file}.ts`)));
  const keys = parts.flatMap((part) =>
    Object.values(part).flatMap((rows) => Object.keys(rows as Rows)),
  );
  expect(keys.filter((key, at) => keys.indexOf(key) < at)).toEqual([]);
});

test.each([
  [['DE-at', 'fr'], 'de'],
  [['pt', 'fr'], 'fr'],
  [[null, undefined, 'pt-BR', 'it-CH', 'de'], 'it'],
  [['de_AT'], 'en'],
  [[], 'en'],
])('the wishes %j give %s', (wishes, code) => {
  expect(chooseLanguage(wishes).code).toBe(code);
});

test('tests and the sample world speak English on any system', async () => {
  vi.stubGlobal('navigator', { languages: ['de-AT'] });
  vi.resetModules();
  const { language, locale } = await import('./i18n.ts');
  vi.unstubAllGlobals();
  expect([language, locale]).toEqual(['en', 'en-GB']);
});

test('a page whose first request for its texts hangs asks once more', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(AbortSignal, 'timeout').mockReturnValue(AbortSignal.timeout(1));
  vi.stubGlobal('document', { querySelector: () => ({ content: 'texts.json' }) });
  const ask = vi.fn<typeof fetch>(async () => Response.json({ Snow: 'Schnee' }));
  ask.mockImplementationOnce(
    (_, init) => new Promise((_, fail) => init?.signal?.addEventListener('abort', fail)),
  );
  vi.stubGlobal('fetch', ask);
  await loadTexts();
  expect(t('Snow')).toBe('Schnee');
});

test('a text is looked up exactly, and filled in one pass', () => {
  speak({});
  expect(t('{n} on', { n: '{n}' })).toBe('{n} on');
  expect(t('{date}. Read on', { date: '19. Jän.' })).toBe('19. Jän. Read on');
  speak(textsIn('de'));
  const texts = ['{n} on', 'Avalanche', 'Avalanche ', 'no such text', 'constructor'];
  expect(texts.map((text) => t(text, { n: 3 }))).toEqual([
    '3 aktiv',
    'Lawinen',
    'Avalanche ',
    'no such text',
    'constructor',
  ]);
  expect(t('{n} on')).toBe('{n} aktiv');
});

test('a failure in foreign words is told in those of the reader', () => {
  const tell = (words: string) => errorText(new Error(words), 'that did not work');
  const told = (['en', 'de'] as const).map((code) => {
    speak(textsIn(code));
    return ['no connection', 'worker error: 3', ''].map(tell);
  });
  expect(told).toEqual([
    ['no connection', 'worker error: 3', 'that did not work'],
    ['keine Verbindung', 'das hat nicht geklappt', 'das hat nicht geklappt'],
  ]);
});

test('a word in several senses has a translation for each', () => {
  const read = (['en', 'fr'] as const).map((code) => {
    speak(textsIn(code));
    return [t('Off'), sense('Off (a switch)')];
  });
  expect(read).toEqual([
    ['Off', 'Off'],
    ['Aucune', 'Non'],
  ]);
});

test('a French "de" is shortened before a vowel', () => {
  speak(textsIn('fr'));
  const at = (name: string) => t('{km} km {sector} of {name}', { km: 9, sector: 'E', name });
  const places = ['Innsbruck', 'Vent', '8er Kogel'].map(at);
  expect(places).toEqual(['9 km E d’Innsbruck', '9 km E de Vent', '9 km E de 8er Kogel']);
});

test('a French colon stays on the line of its word', () => {
  speak(textsIn('fr'));
  expect(labelled('Neige', '4 cm')).toBe('Neige\u00a0: 4 cm');
});

test('an Italian article is shortened before a number that is read with a vowel', () => {
  speak(textsIn('it'));
  const days = ['8 gen', '1 gen', 'gio 8 gen'].map((to) => t('no longer valid since {to}', { to }));
  const shares = [1, 8, 11, 18, 80, 100].map((n) => t('Moon {n} % lit', { n }));
  expect(days.map((text) => text.slice(15))).toEqual(['dall’8 gen', 'dal 1 gen', 'dal gio 8 gen']);
  expect(shares.map((text) => text.slice(16))).toEqual([
    'all’1 %',
    'all’8 %',
    'all’11 %',
    'al 18 %',
    'all’80 %',
    'al 100 %',
  ]);
});

test('compass points read as in the bulletins of each language', () => {
  const points = ['N', 'NE', 'E', 'SE', 'S', 'SW', 'W', 'NW'];
  const read = LANGUAGES.map(({ code }) => {
    speak(textsIn(code));
    return points.map((point) => t(point)).join(' ');
  });
  expect(read).toEqual([
    'N NE E SE S SW W NW',
    'N NO O SO S SW W NW',
    'N NE E SE S SO O NO',
    'N NE E SE S SO O NO',
    'N NE E SE S SO O NO',
  ]);
});

test('the way up to a top without a name reads as one sentence in each language', () => {
  const read = LANGUAGES.map(({ code }) => {
    speak(textsIn(code));
    return t('{metres} up to {goal}', { metres: '430 m', goal: t('the top of this climb') });
  });
  expect(read).toEqual([
    '430 m up to the top of this climb',
    '430 m hinauf bis zum Ende dieses Anstiegs',
    '430 m de montée jusqu’à la fin de cette montée',
    '430 m di salita fino a fine di questa salita',
    '430 m de subida hasta lo alto de esta subida',
  ]);
});

test('the address carries the language only where it cannot be stored', () => {
  const { local } = fakeRuntime();
  const address = 'https://map.example/habicht?lang=fr&debug=1#snow,v2';
  expect(addressIn('it', address, local)).toBe('https://map.example/habicht?debug=1#snow,v2');
  expect(addressIn('it', address, { ...local, write: () => false })).toBe(
    'https://map.example/habicht?lang=it&debug=1#snow,v2',
  );
});
