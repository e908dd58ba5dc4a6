// The texts of a listed tour that stand the same wherever they are shown. Pure.
import { isNumber } from '../../core/foreign-json.ts';
import { number, t } from '../../core/language/i18n.ts';
import { fmtDuration } from '../../core/language/measures.ts';
import { difficultyLabel, SRC } from '../../extras/tour-sources.ts';
import { fmt } from '../../look/format.ts';
import type { FinderTour } from './finder-tour.ts';
import { newSnow } from './new-snow.ts';
import type { TourDayAnswer } from './tour-day.ts';
import { isTerrainGrade } from './tour-kinds.ts';

/** English, by grade. */
export const GRADES = ['', 'easy', 'moderate', 'difficult', 'very difficult'] as const;

/** By a tour's source bits, as they are named in a row. */
const SOURCE_NAMES: readonly (readonly [bit: number, name: string])[] = [
  [SRC.camptocamp, 'Camptocamp'],
  [SRC.alpenvereinaktiv, 'alpenvereinaktiv'],
  [SRC.avNet, 'ÖAV / DAV / AVS'],
  [SRC.swisstopo, 'swisstopo'],
  [SRC.petzl, 'Skitourenguru'],
  [SRC.osm, 'OpenStreetMap'],
];

type Value = number | null | undefined;

/** Empty where the table doesn't say. */
export interface RowCells {
  readonly climb: string;
  readonly fun: string;
  /** The heights between which most of the skiing lies. */
  readonly band: string;
  readonly effort: string;
  /** Hours on road and flat, on skins and on foot. */
  readonly effortParts: readonly [flat: number, skin: number, boot: number] | null;
  /** New snow, and of how many days. */
  readonly fresh: string;
  readonly freshDays: string;
  readonly sources: string;
  readonly photos: string;
}

export interface NamedTour {
  readonly name?: string | null;
  readonly from?: string | null;
  readonly to?: string | null;
}

export function tourTitle({ name, from, to }: NamedTour): string {
  if (name) return name;
  if (from && to && from !== to) return `${from} – ${to}`;
  return to || (from ? t('From {name}', { name: from }) : t('Unnamed ski tour'));
}

/** A tour of unknown origin comes from the open map. */
export const sourceNames = (bits: Value): string[] =>
  SOURCE_NAMES.filter(([bit]) => (bits || SRC.osm) & bit).map(([, name]) => name);

const above0 = (value: Value, unit = '') =>
  isNumber(value) && value > 0 ? number(value) + unit : '';

/** Empty for a tour that nobody graded. */
export function gradeText(tour: FinderTour): string {
  if (!tour.d) return '';
  const grade = difficultyLabel({ d: tour.d, dl: tour.dl ?? '' });
  return isTerrainGrade(tour) ? `${grade} (${t('by the slope of its track')})` : grade;
}

/** Null unless all three are known. */
export function effortHours(tour: FinderTour): RowCells['effortParts'] {
  const { effort_flat_h: flat, effort_skin_h: skin, effort_boot_h: boot } = tour;
  return isNumber(flat) && isNumber(skin) && isNumber(boot) ? [flat, skin, boot] : null;
}

export function rowCells(tour: FinderTour, day: TourDayAnswer): RowCells {
  const { asc, fun_m, fun_lo, fun_hi, effort_h, nsrc, nphoto } = tour;
  const fresh = day && !day.absent ? newSnow(day) : null;
  return {
    climb: above0(asc, ' m'),
    fun: above0(fun_m, ' m'),
    band: isNumber(fun_lo) && isNumber(fun_hi) ? `${number(fun_lo)}–${number(fun_hi)}` : '',
    effort: isNumber(effort_h) ? fmt(effort_h, 1, ' h') : '',
    effortParts: effortHours(tour),
    fresh: fresh?.depth ?? '',
    freshDays: fresh?.days ?? '',
    sources: above0(nsrc),
    photos: above0(nphoto),
  };
}

export const fmtKm = (metres: Value): string =>
  isNumber(metres) ? fmt(metres / 1000, metres < 10_000 ? 1 : 0, ' km') : '';

export const fmtDur = (minutes: Value): string =>
  isNumber(minutes) ? fmtDuration(60 * minutes) : '';

/** A way on foot. */
export const wayText = (metres: number): string =>
  metres >= 1000 ? fmt(metres / 1000, 1, ' km') : `${number(Math.round(metres))} m`;

export const awayText = (km: number): string => t('{km} km away', { km: number(Math.round(km)) });

export const toursText = (n: number): string =>
  n === 1 ? t('1 tour') : t('{n} tours', { n: number(n) });

export const sourcesText = (n: number): string =>
  n === 1 ? t('1 source') : t('{n} sources', { n });
