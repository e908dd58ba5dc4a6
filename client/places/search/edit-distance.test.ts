/*
 * Holds the two ways of counting typing errors against each other: first on pairs with a known
 * distance, then on random texts, where the row-by-row table is the measure for the bitwise one.
 */
import { expect, test } from 'vitest';
import { comparisonWith, editDistance } from './edit-distance.ts';

// The last pair lies farther apart than its cap of 3, so the answer is 4, cap + 1, and not the
// true distance.
test.each([
  ['habicht', 'habicht', 3, 0],
  ['habicht', 'habihct', 3, 1],
  ['habicht', 'habcht', 3, 1],
  ['ca', 'abc', 3, 3], // no character is edited twice
  ['serles', 'zugspitze', 3, 4],
])('"%s" and "%s", up to %i apart: %i', (a, b, cap, distance) => {
  expect(editDistance(a, b, cap)).toBe(distance);
  expect(comparisonWith(a)(b, cap, b.length, 0)).toBe(distance);
});

test('both ways to compare agree, inside a longer text too', () => {
  // A fixed seed gives the same texts in each run, so a failure can be repeated.
  let seed = 7;
  const random = (below: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % below;
  };
  const word = (length: number) => Array.from({ length }, () => 'ab c'[random(4)]).join('');
  for (let run = 0; run < 3000; run++) {
    // Every hundredth text may have up to 29 characters, the most that the bitwise way takes; the
    // others have up to 9.
    const a = word(1 + random(run % 100 ? 9 : 29));
    const text = word(12);
    // Offset and length reach 5 + 6 = 11 at most, so the piece stays within the 12 characters.
    const offset = random(6);
    const length = random(7);
    const cap = random(5);
    const errors = editDistance(a, text, cap, length, offset);
    expect(errors).toBe(editDistance(a, text.slice(offset, offset + length), cap));
    expect(comparisonWith(a)(text, cap, length, offset), `${a} / ${text} ${offset}`).toBe(errors);
  }
});
