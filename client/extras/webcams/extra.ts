/*
 * Declares the webcams extra as plain data, checked against `Extra`.
 */
import type { Extra } from '../extra.ts';

export const WEBCAMS = {
  name: 'Webcams',
  group: 'Places',
  key: { digit: 3, what: 'webcams' },
  drawn: 'signs',
} satisfies Extra;
