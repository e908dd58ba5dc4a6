import { expect, test } from 'vitest';
import { fakeRuntime } from '../fake-runtime.ts';
import { addressIn, chooseLanguage, LANGUAGES, loadMessages, translator } from './i18n.ts';
import { messages } from './messages.ts';

const placeholders = (text: string) => (text.match(/\{\w+\}/g) ?? []).sort();

test('every text has its four translations, with the same placeholders', () => {
  const broken = Object.entries(messages).filter(([key, row]) => {
    const wanted = [...new Set(placeholders(key))];
    const isWhole = (text: string) =>
      text.trim() !== '' && `${[...new Set(placeholders(text))]}` === `${wanted}`;
    return row.length !== 4 || !row.every(isWhole) || (key !== key.trim() && key !== 'Avalanche ');
  });
  expect(broken).toEqual([]);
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

test('a text is looked up exactly, and filled in one pass', async () => {
  await loadMessages(LANGUAGES[1]);
  const [en, de] = LANGUAGES.map(translator);
  expect([de('{n} on', { n: 3 }), de('{n} on'), en('{n} on', { n: '{n}' })]).toEqual([
    '3 aktiv',
    '{n} aktiv',
    '{n} on',
  ]);
  expect(en('{date}. Read on', { date: '19. Jän.' })).toBe('19. Jän. Read on');
  expect([de('Avalanche'), de('Avalanche '), de('no such text'), de('constructor')]).toEqual([
    'Lawinen',
    'Lawine',
    'no such text',
    'constructor',
  ]);
});

test('compass points read as in the bulletins of each language', async () => {
  await loadMessages(LANGUAGES[1]);
  const points = ['N', 'NE', 'E', 'SE', 'S', 'SW', 'W', 'NW'];
  expect(
    LANGUAGES.map((language) => points.map((point) => translator(language)(point)).join(' ')),
  ).toEqual([
    'N NE E SE S SW W NW',
    'N NO O SO S SW W NW',
    'N NE E SE S SO O NO',
    'N NE E SE S SO O NO',
    'N NE E SE S SO O NO',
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
