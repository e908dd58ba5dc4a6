/*
 * Checks the store of answers by key: a claim is started, then settled with a value or with
 * undefined for a failure. The token from start decides whether a result still counts. Tests about
 * time pass in their own clock and move it by hand, so nothing waits.
 */
import { expect, test } from 'vitest';
import { createAnswers, pairId } from './answers.ts';

test('a day published again is another answer', () => {
  const row = (run: string) => ({
    fine: { run, lead_h: 0, path: `dezorozer_30m/2027-01-20/${run}` },
    coarse: undefined,
  });
  // The dash after the tilde stands for the missing coarse run.
  expect(pairId(row('2027012000'), '/data')).toBe(
    '/data|dezorozer_30m/2027-01-20/2027012000|2027012000~-',
  );
  expect(pairId(row('2027012012'), '/data')).not.toBe(pairId(row('2027012000'), '/data'));
});

// The late first result is refused and the key stays pending. NaN counts as an answer, since a
// failure is told by undefined.
test('only the newest claim settles a key', () => {
  const answers = createAnswers<number>();
  const first = answers.start('k');
  const second = answers.start('k');
  expect(answers.settle('k', first, 1)).toBe(false);
  expect(answers.pending('k')).toBe(true);
  expect(answers.settle('k', second, Number.NaN)).toBe(true);
  expect([answers.get('k'), answers.pending('k')]).toEqual([Number.NaN, false]);
});

// While it rests, the key counts as pending but holds no answer. The rest ends at exactly 15,000
// ms.
test('a failed key rests, then may be asked again', () => {
  let nowMs = 0;
  const answers = createAnswers<number>({ now: () => nowMs });
  answers.settle('day|k', answers.start('day|k'), undefined, 15_000);
  expect([answers.size, answers.pendingCount('day|'), answers.pendingCount('x')]).toEqual([
    0, 1, 0,
  ]);
  nowMs = 15_000;
  expect(answers.pending('day|k')).toBe(false);
});

test('an answer that may soon be another stands until it has been read anew', () => {
  let nowMs = 0;
  const answers = createAnswers<string>({ now: () => nowMs });
  answers.settle('k', answers.start('k'), 'old', 60_000);
  nowMs = 60_000;
  expect(answers.get('k')).toBeUndefined(); // asks for it anew
  const token = answers.start('k');
  expect(answers.get('k')).toBe('old');
  answers.settle('k', token, undefined, 15_000);
  expect(answers.get('k')).toBe('old');
  answers.settle('k', answers.start('k'), 'new');
  expect(answers.get('k')).toBe('new');
});

// Settling "a" again makes "b" the oldest, so "c" pushes out "b". Passing get on its own also
// requires that it work without its object.
test('the answer settled longest ago goes first', () => {
  const answers = createAnswers<string>({ limit: 2 });
  for (const key of ['a', 'b', 'a', 'c']) answers.settle(key, answers.start(key), key);
  expect(['a', 'b', 'c'].map(answers.get)).toEqual(['a', undefined, 'c']);
});
