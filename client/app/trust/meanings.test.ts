/*
 * Looks up each heading and text as a message key and lists those without an entry.
 */
import { expect, test } from 'vitest';
import { messages } from '../../core/language/messages.ts';
import { MEANINGS } from './meanings.ts';

test('every layer is explained in every language', () => {
  const unknown = MEANINGS.flat().filter((text) => !Object.hasOwn(messages, text));
  expect(unknown).toEqual([]);
});
