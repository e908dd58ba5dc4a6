/*
 * Checks that a text about today is swapped for its counterpart only on another day, and that both
 * forms have a message.
 */
import { expect, test } from 'vitest';
import { messages } from '../language/messages.ts';
import { innsbruckToday } from './dates.ts';
import { OTHER_DAY, onDay } from './day-words.ts';

test('"today" is said of today alone, in every language', () => {
  const text = 'Today: score {n}';
  expect(onDay(innsbruckToday(), text, { n: 4 })).toBe('Today: score 4');
  expect(onDay('2027-01-21', text, { n: 4 })).toBe('Thu 21 Jan: score 4');
  // Flattening the entries puts keys and replacements in one list, so both sides are looked up in
  // `messages`.
  const texts = Object.entries(OTHER_DAY).flat();
  expect(texts.filter((each) => !Object.hasOwn(messages, each))).toEqual([]);
  expect(Object.values(OTHER_DAY).filter((each) => /today/i.test(each))).toEqual([]);
});
