/*
 * Checks that a point is read from the same square that pixelAtWorld names, that missing data
 * stays NaN, and when missing snow counts as still coming. Made-up fields go through fieldAtUV for
 * the first two; isOnItsWay gets a stub with just the parts it reads.
 */
import { expect, test } from 'vitest';
import { fieldAtUV } from '../forecast/field-at.ts';
import { pixelAtWorld } from '../geo/model-square.ts';
import { halfField } from './fake-field.ts';
import { isOnItsWay, shareOf } from './spot-reading.ts';

const CELL = [-3812.7, 1204.3, 7591.13, 11_132] as const;

test('the number told is that of the outlined square', () => {
  // Each square holds its own column or row number, so the value read back names the square that
  // was hit.
  const columns = halfField(360, 360, (col) => col);
  const rows = halfField(360, 360, (_, row) => row);
  for (let i = 0; i < 500; i++) {
    const x = CELL[0] + ((i * 0.618034) % 1) * CELL[2];
    const z = CELL[1] + ((i * 0.754878) % 1) * CELL[3];
    const { u, v } = shareOf({ x, z }, CELL);
    const told = { col: fieldAtUV(columns, u, v), row: fieldAtUV(rows, u, v) };
    expect(told).toEqual(pixelAtWorld(x, z, CELL));
  }
});

test('no field and no data are no snow of 0 cm', () => {
  const field = halfField(2, 1, (col) => (col ? 1.5 : Number.NaN));
  expect(fieldAtUV(null, 0.5, 0.5)).toBeNaN();
  expect(fieldAtUV(field, 0.2, 0.5)).toBeNaN();
  expect(fieldAtUV(field, 1, 1)).toBe(1.5);
});

test.each([
  ['no plan has come to the cell', undefined, true, true],
  ['its snow is being read', ['a', null], true, true],
  ['no index of the day lists it', null, true, false],
  ['the indexes could not be read', null, false, true],
])('while %s, missing snow is told as what is known of it', (_, fieldWish, hasIndex, isAwaited) => {
  const S = {
    ts: { tileAt: () => ({ fieldA: null, fieldWish }) },
    ix: { fine: hasIndex ? {} : null, coarse: null },
  };
  const map = { ovShowing: () => false };
  const awaits = (any: boolean) =>
    isOnItsWay({ S, map, env: { row: () => ({ any }) } } as never, { x: 0, z: 0 });
  // A row without `any` ends the check before the wish is looked at, hence false in each case.
  expect([awaits(true), awaits(false)]).toEqual([isAwaited, false]);
});
