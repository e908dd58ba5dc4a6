import { expect, test } from 'vitest';
import { nameIn, putName } from './open-name.ts';

test.each([
  ['/', 'page=tirol/hut:n12', 'page tirol/hut:n12'],
  ['/', 'debug=1&tour=tirol/t-7/own:1', 'tour tirol/t-7/own:1'],
  ['/tour/my-trip', '', 'shared my-trip'],
  // From when a page left the place in the path that had been open before.
  ['/solden', 'page=tirol/summit:n9002', 'page tirol/summit:n9002'],
  ['/solden', '', null],
  // This one opens the editor.
  ['/solden', 'tour=1', null],
])('the path %s with "%s" names %s', (path, query, name) => {
  const { kind, id } = nameIn(path, new URLSearchParams(query)) ?? {};
  expect(kind ? `${kind} ${id}` : null).toBe(name);
});

test('a name takes the place of another, and leaves the rest of the query', () => {
  const query = new URLSearchParams('debug=1&page=tirol/hut:n12');
  putName(query, { kind: 'tour', id: 'tirol/t-7' });
  expect(decodeURIComponent(`${query}`)).toBe('debug=1&tour=tirol/t-7');
  putName(query, { kind: 'shared', id: 'my-trip' });
  expect(`${query}`).toBe('debug=1');
});
