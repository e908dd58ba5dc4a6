import { expect, test } from 'vitest';
import { resultLine } from './result-words.ts';

test.each([
  ['palla', 'weisskugel|palla bianca', 'Palla Bianca · Peak'],
  ['moso', 'moos in passeier|moso in passiria', 'Moso in Passiria · Peak'],
  ['lago', 'vernagt|lago della croce', 'Lago della Croce · Peak'],
  ['weiss', 'weisskugel|palla bianca', 'Peak'],
])('found by "%s", a row of "%s" says "%s"', (query, terms, line) => {
  const name = terms.split('|')[0]!;
  expect(resultLine({ name, terms, kind: 'peak', lat: 47, lon: 11 }, query, '')).toBe(line);
});
