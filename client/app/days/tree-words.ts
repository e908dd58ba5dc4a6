// What the menu says of the station-corrected forecast. Pure.
import { fmtDate } from '../../core/days/dates.ts';
import { isDay } from '../../core/days/vienna-clock.ts';
import { number, t } from '../../core/language/i18n.ts';
import { INGEST_MAX_AGE_H, type TreeInfo } from '../../forecast/corrected-tree.ts';

export interface TreeFacts {
  /** Null while the tree does not answer. */
  readonly info: TreeInfo | null;
  /** Hours since the tree was made; Infinity for unknown. */
  readonly ageH: number;
  /** The reader wants it. */
  readonly isWanted: boolean;
  /** Whether the shown day is corrected; null where the tree is not in use or no day is shown. */
  readonly isDayCorrected: boolean | null;
}

function ageWords(ageH: number): string {
  if (ageH === Infinity) {
    return t('age unknown: days it has not caught up show the plain forecast');
  }
  const days = Math.floor(ageH / 24);
  if (days <= 1) {
    return t('not updated for 1 day: days it has not caught up show the plain forecast');
  }
  const n = number(days);
  return t('not updated for {n} days: days it has not caught up show the plain forecast', { n });
}

export function treeStatus({ info, ageH, isWanted, isDayCorrected }: TreeFacts): string {
  const parts: string[] = [];
  if (isDay(info?.stations_through)) {
    parts.push(t('Stations through {day}', { day: fmtDate(info.stations_through) }));
  }
  if (info && ageH > INGEST_MAX_AGE_H) parts.push(ageWords(ageH));
  if (!info && isWanted) {
    parts.push(
      t('The station-corrected forecast is not available right now: showing the plain forecast'),
    );
  }
  if (isDayCorrected !== null) {
    parts.push(
      isDayCorrected
        ? t(
            'This day: station-corrected where the corrected tree has the cell (West Tirol), plain 30 m forecast elsewhere',
          )
        : t('This day: plain forecast (no station-corrected version)'),
    );
  }
  return parts.join(' · ');
}

/** The tree's own description, where it has one in the language. */
export function treeDescription(info: TreeInfo | null, language: string): string | undefined {
  const texts = (info?.description ?? {}) as Readonly<Record<string, unknown>>;
  const text = texts[language];
  return typeof text === 'string' && text.trim() ? text : undefined;
}
