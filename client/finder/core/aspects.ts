// Which ways a descent should face, and how well one does. Octants go clockwise from north. Pure.
import type { AspectStates } from './finder-filter.ts';

export const NAMES = [
  'north',
  'north-east',
  'east',
  'south-east',
  'south',
  'south-west',
  'west',
  'north-west',
] as const;

export const STATE_NAMES = ['off', 'fine', 'ideal'] as const;

export type AspectState = AspectStates[number];

const OCTANTS = NAMES.length;
const FINE_WEIGHT = 0.5;

export const cycle = (state: AspectState) => ((state + 1) % 3) as AspectState;

export const hasChoice = (states: AspectStates): boolean => states.some((state) => state > 0);

/** An ideal octant makes its neighbours as good as fine ones. */
export function petalWeights(states: AspectStates): number[] {
  const isIdeal = (octant: number) => states[(octant + OCTANTS) % OCTANTS] === 2;
  return NAMES.map((_, octant) => {
    if (isIdeal(octant)) return 1;
    const isFine = states[octant] === 1 || isIdeal(octant - 1) || isIdeal(octant + 1);
    return isFine ? FINE_WEIGHT : 0;
  });
}

/**
 * The part of a descent that faces a chosen way, 0 to 1; null without a choice or without known aspects. Whoever asks
 * about many descents works out the weights once.
 */
export function aspectScore(
  shares: readonly number[] | null | undefined,
  states: AspectStates,
  weights: readonly number[] = petalWeights(states),
): number | null {
  if (!shares || !hasChoice(states)) return null;
  let total = 0;
  let facing = 0;
  for (let octant = 0; octant < OCTANTS; octant++) {
    const share = shares[octant] ?? 0;
    total += share;
    facing += share * weights[octant]!;
  }
  return total > 0 ? facing / total : null;
}
