/*
 * Checks that readers made by `sharing` draw on one store of files, whichever of them asked first.
 * `asked` logs the downloads that really start. The store outlives each step, so a step that needs
 * a fresh file takes another address: a, b, then c.
 */
import { expect, test } from 'vitest';
import { sharing } from './shared-reads.ts';

test('a file is read once for all, and again when it failed or its first reader has moved on', async () => {
  const asked: string[] = [];
  const reader = (name: string, answer: () => unknown) =>
    sharing(async (url) => {
      asked.push(`${name} ${url}`);
      return answer();
    });
  const fail = (error: object) => () => {
    throw Object.assign(new Error('no file'), error);
  };
  const good = reader('good', () => ({ here: true }));

  expect(await Promise.all([good('a'), good('a')])).toEqual([{ here: true }, { here: true }]);
  // This reader would throw if it were run; the file kept from the step before answers instead.
  expect(await reader('late', fail({}))('a')).toEqual({ here: true });
  expect(asked).toEqual(['good a']);

  // The order counts: the reader that fails has to ask first, so that the good one joins its
  // download and then starts its own.
  const [first, second] = [reader('map', fail({ stale: true }))('b'), good('b')];
  await expect(first).rejects.toThrow('no file');
  expect(await second).toEqual({ here: true });

  const [cut, shared] = [reader('cut', fail({ status: 500 }))('c'), good('c')];
  await expect(cut).rejects.toMatchObject({ status: 500 });
  await expect(shared).rejects.toMatchObject({ status: 500 });
  expect(await good('c')).toEqual({ here: true });
});
