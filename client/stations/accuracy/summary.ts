// Reads the summary of how right the forecast was. The file comes from outside: whatever is not what it
// should be counts as missing. Errors are centimetres, model less observation.
import { fmtDate } from '../../core/days/dates.ts';
import { daysBetween, isDay, TZ } from '../../core/days/vienna-clock.ts';
import { locale, number, t } from '../../core/language/i18n.ts';
import { cm, metric, signedCm } from '../../core/language/units.ts';

export type Fields = Readonly<Record<string, unknown>>;

const MISSING = '–';

export const fieldsOf = (value: unknown): Fields =>
  typeof value === 'object' && value !== null ? (value as Fields) : {};

export const numberOf = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) ? value : null;

export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

export function fixed(
  value: unknown,
  decimals = 0,
  signDisplay: Intl.NumberFormatOptions['signDisplay'] = 'negative',
): string {
  const known = numberOf(value);
  const digits = { minimumFractionDigits: decimals, maximumFractionDigits: decimals };
  return known === null ? MISSING : number(known, { ...digits, useGrouping: false, signDisplay });
}

/** With its unit. Decimals are those of centimetres. */
export const errorText = (value: unknown, decimals = 0): string =>
  metric() ? `${fixed(value, decimals)} cm` : cm(numberOf(value));

export const biasText = (value: unknown): string =>
  metric() ? `${fixed(value, 1, 'exceptZero')} cm` : signedCm(numberOf(value));

export const dayText = (value: unknown): string => (isDay(value) ? fmtDate(value) : MISSING);

export function instantText(value: unknown): string {
  const ms = Date.parse(textOf(value));
  if (Number.isNaN(ms)) return '';
  return new Date(ms).toLocaleString(locale, {
    day: 'numeric',
    month: 'short',
    hour: '2-digit',
    minute: '2-digit',
    timeZone: TZ,
  });
}

export interface GradePeriod {
  /** Heads the card's cell, stands in the chip, and is spoken. */
  readonly title: string;
  readonly chip: string;
  readonly sentence: string;
}

const called = (title: string, chip: string, sentence = chip): GradePeriod => ({
  title,
  chip,
  sentence,
});

/** How people call the graded day; null when nobody knows which it was. */
export function gradePeriod(graded: unknown, today: string): GradePeriod | null {
  if (!isDay(graded)) return null;
  const daysAgo = daysBetween(graded, today);
  if (daysAgo === 1) return called(t('Yesterday'), t('yesterday'));
  if (daysAgo === 0) return called(t('Today'), t('today'));
  const date = fmtDate(graded);
  return called(date, date, t('on {date}', { date }));
}

/** A model is named by a text or by a record. */
export function modelName(model: unknown): string {
  const { id, name, path } = fieldsOf(model);
  return [model, id, name, path].map(textOf).find(Boolean) ?? '';
}
