// How the end of a bulletin is named that does not hold for all of the shown day.
import { parseTs } from '../bulletins/issue/validity.ts';
import type { RegionStanding } from '../bulletins/region-standing.ts';
import { fmtDateTime } from '../core/days/dates.ts';
import { t } from '../core/language/i18n.ts';

type IsoTime = string | null | undefined;

/** The first that is still to come; where all are over, the last. */
export function nextEnd(bulletins: readonly RegionStanding[]): IsoTime {
  const inOrder = bulletins
    .filter(({ until }) => until)
    .sort((a, b) => Date.parse(a.until ?? '') - Date.parse(b.until ?? ''));
  return (inOrder.find(({ hasEnded }) => !hasEnded) ?? inOrder.at(-1))?.until;
}

export const earlierText = (until: IsoTime): string =>
  t('an earlier issue, valid until {to}', { to: fmtDateTime(until ?? '') });

/** For one that has ended by the shown time: of a day ahead, that may be still to come. */
export const endedText = (until: IsoTime, nowMs: number): string =>
  (parseTs(until) ?? 0) > nowMs
    ? earlierText(until)
    : t('no longer valid since {to}', { to: fmtDateTime(until ?? '') });
