import { cm } from '../core/language/units.ts';

/** Metres of snow in the reader's unit. */
export const fmtSnow = (metres: number): string => cm(100 * metres);
