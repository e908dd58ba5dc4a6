/*
 * Wears a small square of bumpy land down for three rounds and checks the result: no free sample
 * is left as a hollow, none lies below the outlet its water reaches, and the rising ground still
 * stands above 1000 m somewhere.
 */
import { expect, test } from 'vitest';
import { makeGrid } from './grid.ts';
import { grain } from './noise.ts';
import { wearDown } from './rivers.ts';

test('water runs down from every place to ground that stays', () => {
  const grid = makeGrid([10, 46, 10.4, 46.3], 900);
  const { cols, rows, values } = grid;
  const isFixed = new Uint8Array(values.length);
  for (let at = 0; at < values.length; at++) {
    const [col, row] = [at % cols, Math.floor(at / cols)];
    isFixed[at] = Number(col === 0 || row === 0 || col === cols - 1 || row === rows - 1);
    // Full of hollows, inside a border that lies low in the west.
    values[at] = isFixed[at] ? 300 + 10 * col : 3000 * grain(col, row, 1);
  }
  const outletM = wearDown({ grid, isFixed, riseM: values.map(() => 300) }, 3);

  // Border samples are all fixed and so skipped first, which keeps the eight offsets inside the
  // grid.
  const hollows = [...values.keys()].filter((at) => {
    const around = [-cols - 1, -cols, 1 - cols, -1, 1, cols - 1, cols, cols + 1];
    return !isFixed[at] && !around.some((aside) => values[at + aside] < values[at]);
  });
  expect(hollows).toEqual([]);
  expect(values.every((heightM, at) => heightM >= outletM[at])).toBe(true);
  expect(Math.max(...values)).toBeGreaterThan(1000);
});
