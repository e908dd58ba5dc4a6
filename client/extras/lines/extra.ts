/*
 * Describes three ski extras as plain data, each drawn as lines; `satisfies` checks them against
 * `Extra` without widening them to it.
 */
import type { Extra } from '../extra.ts';

export const PISTES = {
  name: 'Ski areas & pistes',
  group: 'Ski',
  key: {
    digit: 1,
    what: 'ski-area names, outlines, pistes and lifts',
    name: 'Ski areas and pistes',
  },
  drawn: 'lines',
} satisfies Extra;

export const TOURS = {
  name: 'Ski tours',
  group: 'Ski',
  key: { digit: 2, what: 'ski tour routes' },
  drawn: 'lines',
} satisfies Extra;

export const TRAVERSES = { name: 'Traverses', group: 'Ski', drawn: 'lines' } satisfies Extra;
