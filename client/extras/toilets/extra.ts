/*
 * Describes the toilets extra, whose drawing code is imported once `drawn` is called.
 */
import type { Extra } from '../extra.ts';

export const TOILETS = {
  name: 'Toilets',
  group: 'Places',
  key: { digit: 8, what: 'public toilets' },
  drawn: () => import('./toilets.ts'),
} satisfies Extra;
