// The new snow of a tour as it is told everywhere: with its span, the same one wherever the day knows it. Pure.
import { number, t } from '../../core/language/i18n.ts';
import type { TourDayRecord } from './tour-day.ts';

export interface NewSnow {
  /** "32 cm". */
  readonly depth: string;
  /** "3 days". */
  readonly days: string;
  /** What follows the depth: "new snow in 3 days". */
  readonly words: string;
}

/** Null where nobody knows. A single day would hide a storm of two days ago, and comes last. */
export function newSnow({
  new1,
  new3,
  new5,
}: Pick<TourDayRecord, 'new1' | 'new3' | 'new5'>): NewSnow | null {
  const spans = [
    [3, new3],
    [5, new5],
    [1, new1],
  ] as const;
  const [n, cm] = spans.find(([, each]) => Number.isFinite(each)) ?? [];
  if (!n) return null;
  return {
    depth: `${number(Math.round(Math.max(0, cm!)))} cm`,
    days: n === 1 ? t('1 day') : t('{n} days', { n }),
    words: n === 1 ? t('new snow in one day') : t('new snow in {n} days', { n }),
  };
}

/** Empty where nobody knows. */
export function newSnowText(record: Parameters<typeof newSnow>[0]): string {
  const snow = newSnow(record);
  return snow ? `${snow.depth} ${snow.words}` : '';
}
