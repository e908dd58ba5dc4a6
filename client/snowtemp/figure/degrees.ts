// Temperatures as the figure writes them.
import { MINUS, number } from '../../core/language/i18n.ts';

const NONE = '–';
const ONE_DIGIT = { minimumFractionDigits: 1, maximumFractionDigits: 1 };

export function deg0(value: number): string {
  if (!Number.isFinite(value)) return NONE;
  // Rounding comes before the sign, so −0.4 reads 0° without a minus.
  const whole = Math.round(value);
  return `${whole < 0 ? MINUS : ''}${Math.abs(whole)}°`;
}

export function deg1(value: number): string {
  if (!Number.isFinite(value)) return NONE;
  // The limit is half of the last digit: −0.04 reads 0.0 without a minus, −0.06 gets one.
  return `${value < -0.05 ? MINUS : ''}${number(Math.abs(value), ONE_DIGIT)}°`;
}
