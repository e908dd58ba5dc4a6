/*
 * Names the stops and their group, checked against the shared shape.
 */
import type { Extra } from '../extra.ts';

export const STOPS = {
  name: 'Bus & train',
  group: 'Getting there',
  drawn: 'signs',
} satisfies Extra;
