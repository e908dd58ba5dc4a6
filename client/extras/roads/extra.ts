/*
 * Describes two map extras, roads and hiking paths, both in one group and drawn as lines.
 */
import type { Extra } from '../extra.ts';

export const ROADS = { name: 'Roads', group: 'Getting there', drawn: 'lines' } satisfies Extra;
export const PATHS = {
  name: 'Hiking paths',
  group: 'Getting there',
  drawn: 'lines',
} satisfies Extra;
