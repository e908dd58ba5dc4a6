// The numbers of a tour, each with what it is called. Pure.
import { number, t } from '../../core/language/i18n.ts';
import { fmt } from '../../look/format.ts';
import type { FinderTour } from '../core/finder-tour.ts';
import { fmtKm, gradeText } from '../core/texts.ts';

export type NamedNumber = readonly [name: string, value: string];

/** A unit stays with its number, and a span on one line. */
const M = '\u00a0m';
const TO = '\u2060–\u2060';

/** Only those that are known. */
export function numbersOf(tour: FinderTour): NamedNumber[] {
  const { fun_lo: low, fun_hi: high, slog_km: flatKm } = tour;
  const above0 = (value: number | null | undefined, write: (value: number) => string) =>
    value && value > 0 ? write(value) : '';
  const metres = (value: number | null | undefined) => above0(value, (m) => number(m) + M);
  const isBandKnown = Number.isFinite(low) && Number.isFinite(high);
  const all: NamedNumber[] = [
    [t('Climb'), metres(tour.asc)],
    [t('Skiing'), metres(tour.fun_m)],
    [t('Skiing at'), isBandKnown ? `${number(low!)}${TO}${number(high!)}${M}` : ''],
    [t('Top'), metres(tour.zmax)],
    [t('Effort'), above0(tour.effort_h, (hours) => fmt(hours, 1, ' h'))],
    [t('Road and flat'), above0(flatKm, (km) => fmtKm(1000 * km))],
    [t('Bootpack'), metres(tour.boot_m)],
    [t('Steepest'), above0(tour.smax, (deg) => `${number(deg)}°`)],
    [t('Terrain'), gradeText(tour)],
    [t('Length'), above0(tour.len, fmtKm)],
  ];
  return all.filter(([, value]) => value !== '');
}
