// How the weather panel writes its numbers and days.
import { fmtDate, weekday } from '../../core/days/dates.ts';
import { number, t } from '../../core/language/i18n.ts';
import { bareNum, cm, metric } from '../../core/language/units.ts';
import { clockText } from '../clock/clock-text.ts';
import type { Band } from '../series.ts';

/** Today stands out by itself, so its weekday will do where the word is too long for a column. */
export function columnName(iso: string, isToday: boolean, name = weekday(iso)): string {
  const today = t('Today');
  return isToday && today.length <= 6 ? today : name;
}

export const longDay = (iso: string) =>
  fmtDate(iso, { weekday: 'long', day: 'numeric', month: 'short' });

/** Time of day of a place on the axis, to a quarter of an hour; a day's end is "24:00". */
export function clock(x: number): string {
  const minutes = 15 * Math.round((1440 * (x - Math.floor(x))) / 15);
  return clockText(minutes);
}

export const fmtM = (metres: number) => `${number(10 * Math.round(metres / 10))} m`;

export function deg(celsius: number): string {
  return `${number(Math.round(celsius) || 0)}°`;
}

/** New snow in centimetres, as it is told: less than half a centimetre is none. */
export const toldSnow = (valueCm: number) => (valueCm < 0.5 ? 0 : valueCm);

/** Of new snow, with its unit. */
export function snowTxt(valueCm: number): string {
  const told = toldSnow(valueCm);
  return metric() && told < 9.5 ? depthTick(told) : cm(told);
}

/** On an axis, whose steps may be parts of a centimetre. */
export const depthTick = (valueCm: number) => (metric() ? `${short(valueCm)} cm` : cm(valueCm));

/** From nothing up; one depth where both ends read alike. */
export function snowRange(lowCm: number, highCm: number): string {
  const [low, high] = [lowCm, highCm].map((each) => Math.max(0, each));
  return bareNum(low) === bareNum(high) ? cm(high) : `${bareNum(low)}–${cm(high)}`;
}

/** Of new snow; nothing where hardly a run has any. */
export const likelyText = ({ p10, p90 }: Band): string =>
  p90 >= 0.5 ? t('likely {range} (8 of 10 runs)', { range: snowRange(p10, p90) }) : '';

/** Without a trailing ".0". */
export const short = (value: number) => number(value, { maximumFractionDigits: 1 });

/** Before a day's total that still grows. */
export const atLeast = (value: number, isComplete: boolean) =>
  !isComplete && value >= 0.5 ? '≥' : '';

export const hoursTxt = (hours: number) => `${hours < 0.5 ? 0 : Math.round(hours)} h`;
