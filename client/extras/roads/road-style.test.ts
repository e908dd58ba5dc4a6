import { expect, test } from 'vitest';
import { chooseWays, levelAt } from './road-style.ts';

const ways = ['p1', 't5', 'x7', 't3', 's0', 't1'].map((cls) => ({ cls }));
const shown = (level: number, most?: number) => chooseWays(ways, level, most).map(({ cls }) => cls);

test.each([
  [3000, ['p1', 't5', 'x7', 't3', 's0', 't1']],
  [5000, ['x7', 't3', 's0', 't1']],
  [12_000, ['x7', 's0', 't1']],
])('with the camera %d m away', (d, expected) => expect(shown(levelAt(d))).toEqual(expected));

// At level 2 all six ways qualify. By rank `p1` comes after the tracks and roads and the unlisted
// `x7` after everything, so these two go, although `x7` is drawn from any distance.
test('of too many ways the least important go, and the others keep their order', () => {
  expect(shown(2, 4)).toEqual(['t5', 't3', 's0', 't1']);
});
