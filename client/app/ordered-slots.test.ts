/*
 * Checks orderedSlots with listeners added in the reverse of the slot order, one of which throws.
 * The list heard shows order, survival and leaving at once.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { orderedSlots } from './ordered-slots.ts';

afterEach(() => vi.restoreAllMocks());

test('listeners hear in the order of their slots, also past one that throws', () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const slots = orderedSlots<'cells' | 'legend' | 'spot', string>(['cells', 'legend', 'spot']);
  const heard: string[] = [];
  const hear = (who: string) => (day: string) => void heard.push(`${who} ${day}`);
  slots.on('spot', hear('spot'));
  slots.on('legend', () => {
    throw new Error('no legend');
  });
  const leave = slots.on('legend', hear('legend'));
  slots.on('cells', hear('cells'));

  slots.tell('Monday');
  leave();
  slots.tell('Tuesday');

  expect(heard).toEqual([
    'cells Monday',
    'legend Monday',
    'spot Monday',
    'cells Tuesday',
    'spot Tuesday',
  ]);
  // The throwing listener stays on both days, so it is logged twice; leaving took off just its
  // neighbour in the slot.
  expect(logged).toHaveBeenCalledTimes(2);
});
