import { expect, test } from 'vitest';
import { isSpecificSourceUrl } from './source-links.ts';

test.each([
  ['https://tours.example/en/routes/12', true],
  ['https://github.com/owner/name/blob/main/data/file.md', true],
  ['http://tours.example/en/routes/12', false],
  ['https://tours.example/', false],
  ['https://tours.example/fr/index.html', false],
  ['https://tours.example/de/', false],
  ['https://tours.example/about/terms-of-use', false],
  ['https://tours.example/articles/12', false],
  ['https://github.com/owner/name/tree/main', false],
  ['https://creativecommons.org/licenses/by/4.0', false],
  ['javascript:alert(1)', false],
  [undefined, false],
])('%s', (url, isSpecific) => {
  expect(isSpecificSourceUrl(url)).toBe(isSpecific);
});
