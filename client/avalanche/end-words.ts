// How the end of a bulletin is named that does not hold for all of the shown day.
import { parseTs } from '../bulletins/issue/validity.ts';
import { fmtDateTime } from '../core/days/dates.ts';
import { t } from '../core/language/i18n.ts';

type IsoTime = string | null | undefined;

export const earlierText = (until: IsoTime): string =>
  t('an earlier issue, valid until {to}', { to: fmtDateTime(until ?? '') });

/** For one that has ended by the shown time: of a day ahead, that may be still to come. */
export const endedText = (until: IsoTime, nowMs: number): string =>
  (parseTs(until) ?? 0) > nowMs
    ? earlierText(until)
    : t('no longer valid since {to}', { to: fmtDateTime(until ?? '') });
