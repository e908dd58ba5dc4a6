/*
 * Gathers the texts with which the extras present themselves and checks that each non-empty one is
 * a key of the message table. Group titles, row words, the shared notes and the notes that drawn
 * extras bring along go into one list.
 */
import { expect, test, vi } from 'vitest';
import { messages } from '../core/language/messages.ts';
import { GOODIE_GROUPS, ROWS } from './all.ts';
import type { Note } from './extra.ts';

// Must run before `row-notes.ts` loads. Static imports are evaluated ahead of this line, hence the
// dynamic import below.
vi.stubGlobal('matchMedia', () => ({ matches: false, addEventListener() {} }));
const { NOTES } = await import('./row-notes.ts');

test('all that extras say of themselves is translated', async () => {
  const own = await Promise.all(
    ROWS.map(async ([, { drawn }]) => (typeof drawn === 'string' ? [] : [(await drawn()).note])),
  );
  const notes: Note[] = [...Object.values(NOTES), ...own.flat()];
  const texts = [
    ...GOODIE_GROUPS.map(({ title }) => title),
    ...ROWS.flatMap(([, { name, hint, key }]) => [name, hint, key?.name]),
    ...notes.flatMap(({ samples = [], short, more = [] }) => [
      short,
      ...more,
      ...samples.map(([name]) => name),
    ]),
  ];
  // Keeps the next check honest: an empty list would pass it too.
  expect(texts).toContain('public toilets');
  // Comparing with an empty list, not a count, makes a failure print the untranslated texts.
  expect(texts.filter((text) => text && !Object.hasOwn(messages, text))).toEqual([]);
});
