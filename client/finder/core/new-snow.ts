// The new snow of a tour as it is told, asked for and sorted by everywhere: over the same span. Pure.
import { t } from '../../core/language/i18n.ts';
import { cm } from '../../core/language/units.ts';
import type { TourDayAnswer, TourDayRecord } from './tour-day.ts';

type Known = Pick<TourDayRecord, 'new1' | 'new3' | 'new5'>;

/** Null where nobody knows. A single day would hide a storm of two days ago, and comes last. */
function toldSpan({ new1, new3, new5 }: Known): readonly [days: number, cm: number] | null {
  if (new3 != null) return [3, new3];
  if (new5 != null) return [5, new5];
  return new1 == null ? null : [1, new1];
}

/** Null where nobody knows. */
export const newSnowCm = (day: TourDayAnswer): number | null => (day && toldSpan(day)?.[1]) ?? null;

export interface NewSnow {
  /** "32 cm". */
  readonly depth: string;
  /** "3 days". */
  readonly days: string;
  /** What follows the depth: "new snow in 3 days". */
  readonly words: string;
}

/** Null where nobody knows. */
export function newSnow(known: Known): NewSnow | null {
  const span = toldSpan(known);
  if (!span) return null;
  const [n, depthCm] = span;
  return {
    depth: cm(Math.max(0, depthCm)),
    days: n === 1 ? t('1 day') : t('{n} days', { n }),
    words: n === 1 ? t('new snow in one day') : t('new snow in {n} days', { n }),
  };
}

/** Empty where nobody knows. */
export function newSnowText(known: Known): string {
  const snow = newSnow(known);
  return snow ? `${snow.depth} ${snow.words}` : '';
}
