// What a tour's cells say, and why one says nothing: no value is made up for a missing one. Pure.
import { type SignedLevel, signed } from '../../bulletins/danger/level-here.ts';
import { onDay } from '../../core/days/day-words.ts';
import { t } from '../../core/language/i18n.ts';
import { signedCm } from '../../core/language/units.ts';
import { difficultyWord } from '../../extras/tour-sources.ts';
import { fmt } from '../../look/format.ts';
import { NOT_LISTED } from '../core/day-records.ts';
import { avyBadge } from '../core/day-texts.ts';
import type { FinderTour } from '../core/finder-tour.ts';
import { effortHours, gradeText, rowCells, sourcesText } from '../core/texts.ts';
import type { TourDayAnswer } from '../core/tour-day.ts';
import { isLiftTour, isTerrainGrade } from '../core/tour-kinds.ts';
import type { ColumnKey } from './columns.ts';

export type AccessIcon = 'lift' | 'bus' | 'car';

/** A stretch of the effort bar, as a share of the whole. */
export interface EffortPart {
  /** Road and flat, on skins, on foot; or all, where only that is known. */
  readonly cls: 'fl' | 'sk' | 'bt' | 'un';
  readonly share: number;
  readonly tip?: string;
}

export interface Cell {
  /** Why there is nothing else. */
  readonly missing?: string;
  readonly bold?: string;
  /** A danger level, which has its own colour everywhere. */
  readonly level?: number;
  readonly sub?: SignedLevel['sub'];
  /** Under it, or beside it. */
  readonly small?: string;
  readonly tip?: string;
  /** Classes of what stands in the cell. */
  readonly cls?: string;
  readonly icon?: AccessIcon;
  readonly bar?: readonly EffortPart[];
  readonly photos?: string;
}

/** Of words that are too wide. */
const SHORT: Readonly<Record<string, string>> = {
  moderate: 'mod.',
  difficult: 'diff.',
  'very difficult': 'v. diff.',
};

/** Hours under which a stretch is not drawn. */
const LEAST_HOURS = 0.01;

const boldOr = (bold: string, reason: string, more: Omit<Cell, 'bold'> = {}): Cell =>
  bold ? { bold, ...more } : { missing: reason };

function avyCell({ day, date = null, level, sub, isEstimate, isPreview }: CellsDay): Cell {
  const bulletin = t(isPreview ? 'preview' : 'bulletin');
  const badge = avyBadge(day, date);
  // Nobody looked for a bulletin there.
  const isUnlisted = day?.absent || day?.why === NOT_LISTED.why;
  if (!day || !badge || isUnlisted) {
    if (level) {
      const tip = t(isEstimate ? 'estimate {n}' : 'level {n}', { n: signed({ level, sub }) });
      return { cls: 'av mid', tip, level, sub, small: isEstimate ? t('estimate') : bulletin };
    }
    const reason = isUnlisted
      ? "Not on today's list"
      : "Today's avalanche check is not available for this tour yet";
    return { missing: onDay(date, reason) };
  }
  const cell = { cls: `av ${badge.cls}`, tip: badge.text };
  if (badge.cls === 'bad') return { ...cell, small: t('flagged') };
  if (day.src === 'none') return { ...cell, small: t('no bulletin') };
  return {
    ...cell,
    level: day.l || undefined,
    sub: day.sub,
    small: day.src === 'bulletin' ? bulletin : t('estimate'),
  };
}

function gradeCell(tour: FinderTour): Cell {
  const { d, dl } = tour;
  if (!d) return { missing: t('No grade for this tour') };
  const word = difficultyWord({ d, dl: dl ?? '' });
  return {
    cls: `gr g${d}`,
    bold: t(SHORT[word] ?? word) + (isTerrainGrade(tour) ? '*' : ''),
    tip: gradeText(tour),
  };
}

function effortParts(tour: FinderTour): EffortPart[] {
  const { effort_h } = tour;
  if (effort_h == null) return [];
  const parts = effortHours(tour);
  if (!parts) return [{ cls: 'un', share: 1 }];
  const whole = Math.max(LEAST_HOURS, effort_h);
  const names = [t('Road and flat'), t('Skinning'), t('Bootpack')];
  return parts.flatMap((hours, i) =>
    hours > LEAST_HOURS
      ? [
          {
            cls: (['fl', 'sk', 'bt'] as const)[i]!,
            share: Number((hours / whole).toFixed(3)),
            tip: `${names[i]} ${fmt(hours, 1, ' h')}`,
          },
        ]
      : [],
  );
}

function regionCell(day: TourDayAnswer): Cell {
  if (!day || day.absent || !Number.isFinite(day.vs)) {
    return { missing: t('Snow against the regional average is not available yet') };
  }
  return { bold: signedCm(day.vs) };
}

function accessCell(tour: FinderTour): Cell {
  const { start_kind } = tour;
  if (isLiftTour(tour)) return { icon: 'lift', tip: t('From a lift') };
  if (start_kind === 'bus' || start_kind === 'train')
    return { icon: 'bus', tip: t('By bus or train') };
  if (start_kind === 'parking') return { icon: 'car', tip: t('By car') };
  return { missing: t('Start kind not known') };
}

/** A tour's day, as the ranking has it and as the bulletins have the tour's own line. */
export interface CellsDay {
  readonly day?: TourDayAnswer;
  /** YYYY-MM-DD. */
  readonly date?: string | null;
  /** The danger level along the line, where that is known. */
  readonly level?: number | undefined;
  readonly sub?: SignedLevel['sub'];
  /** That level is our own. */
  readonly isEstimate?: boolean | undefined;
  /** The bulletin behind it was written the day before, and may change. */
  readonly isPreview?: boolean;
}

/** The aspects are a picture, not words. */
export function cellsOf(
  tour: FinderTour,
  told: CellsDay,
): Readonly<Record<Exclude<ColumnKey, 'asp'>, Cell>> {
  const { day, date = null } = told;
  const { climb, fun, band, effort, fresh, freshDays, sources, photos } = rowCells(tour, day);
  return {
    avy: avyCell(told),
    gr: gradeCell(tour),
    up: boldOr(climb, t('No climb measured')),
    fun: boldOr(fun, t('No descent measured for this tour yet'), { small: band }),
    eff: boldOr(effort, t('No effort estimate for this tour yet'), { bar: effortParts(tour) }),
    vs: regionCell(day),
    new: boldOr(fresh, onDay(date, "New snow on the descent is not in today's table"), {
      small: freshDays,
    }),
    acc: accessCell(tour),
    src:
      sources || photos
        ? { bold: sources, tip: sources && sourcesText(tour.nsrc ?? 0), photos }
        : { missing: t('No source count') },
  };
}
