/*
 * Describes the layer of huts, checked against `Extra` without being widened to it.
 */
import type { Extra } from '../extra.ts';

export const HUTS = {
  name: 'Huts',
  group: 'Places',
  key: { digit: 4, what: 'mountain huts, bivouacs and shelters' },
  drawn: 'signs',
} satisfies Extra;
