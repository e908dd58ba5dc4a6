/*
 * Runs one list of modes through `transitions`: skins worn from the start count as no change.
 */
import { expect, test } from 'vitest';
import { transitions } from './modes.ts';

test('skins go off and on where skiing begins and ends, and a lift changes nothing', () => {
  expect(transitions(['skin', 'ski', 'lift', 'ski', 'skin']).at).toEqual([
    { before: 1, on: false },
    { before: 4, on: true },
  ]);
});
