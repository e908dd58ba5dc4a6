import { expect, test } from 'vitest';
import { createTourRoads } from './roads-near.ts';

const MINUTE_MS = 60_000;

test('roads that could not be read are there a minute later, without a word of the browser', async () => {
  const tile = {
    n: 1,
    id0: 7,
    cls: 'tr',
    lens: [2],
    dids: [],
    lines: [1_105_000, 4_695_000, 40, 0],
  };
  let [isDown, ms] = [true, 0];
  const { near } = createTourRoads((cell) => cell, {
    nowMs: () => ms,
    read: async <Json>() => {
      if (isDown) throw new Error('no answer');
      return tile as Json;
    },
  });
  expect(await near([[11.05, 46.95]])).toEqual([]);
  isDown = false;
  ms = MINUTE_MS;
  expect((await near([[11.05, 46.95]])).map(({ id }) => id)).toEqual([7]);
});
