// When a hut is open. OpenStreetMap has it in signs for machines: "Mar 1-May 10, Jun 20-Sep 30". Pure.
import { fmtDate } from '../../core/days/dates.ts';
import { isDay } from '../../core/days/vienna-clock.ts';
import { joined } from '../../core/joined.ts';
import { t } from '../../core/language/i18n.ts';

const MONTHS = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ');
const MONTH = `(${MONTHS.join('|')})`;
/** Days may be left out: whole months are meant then. */
const SPAN = new RegExp(`^${MONTH}(?: (\\d{1,2}))?(?:\\s*-\\s*${MONTH}?(?: ?(\\d{1,2}))?)?$`);
/** Behind a season: each day of the week, and from when to when. */
const HOURS = /:?(?: (?:Mo-Su|24\/7))?(?: (\d\d:\d\d-\d\d:\d\d))?$/;
const ALL_DAY = '00:00-24:00';
/** Any without a 29 February. */
const YEAR = 2027;

/** Dates of that year, YYYY-MM-DD; a winter season ends before it begins. The hours are empty for all day. */
type Span = readonly [from: string, to: string, hours: string];

const lastOf = (month: number) => new Date(Date.UTC(YEAR, month, 0)).getUTCDate();
const dateOf = (month: number, day: number) =>
  [YEAR, month, day].map((part) => String(part).padStart(2, '0')).join('-');

function spanOf(mapped: string): Span | null {
  const text = mapped.trim().replace(HOURS, '');
  const [, first, firstDay, last = first, lastDay] = SPAN.exec(text) ?? [];
  if (!first) return null;
  const [from, to] = [first, last].map((name) => MONTHS.indexOf(name) + 1) as [number, number];
  const isOneDay = firstDay && !text.includes('-');
  const end = Number(lastDay ?? (isOneDay ? firstDay : lastOf(to)));
  const span = [dateOf(from, Number(firstDay ?? 1)), dateOf(to, end)] as const;
  const [, hours = ALL_DAY] = HOURS.exec(mapped.trim()) ?? [];
  return span.every(isDay) ? [...span, hours === ALL_DAY ? '' : hours] : null;
}

const holds = ([from, to]: Span, day: string) =>
  from <= to ? from <= day && day <= to : from <= day || day <= to;

const worded = (date: string) => fmtDate(date, { day: 'numeric', month: 'long' });

/** Null where more is mapped than a list of seasons. */
function spansOf(mapped: string): readonly Span[] | null {
  const spans = mapped.split(/[,;]/).map(spanOf);
  return spans.every((span) => span !== null) ? spans : null;
}

/** `today` is YYYY-MM-DD. False where nobody can tell. */
export function isClosed(mapped: string, today: string): boolean {
  const day = `${YEAR}${today.slice(4)}`;
  return spansOf(mapped)?.every((span) => !holds(span, day)) ?? false;
}

/** What is more than a list of seasons is said as it was mapped. */
export function seasonText(mapped: string, today: string): string {
  const text = spansOf(mapped)
    ?.map(([from, to, hours]) => {
      const season = t('{from} to {to}', { from: worded(from), to: worded(to) });
      return hours ? `${season} (${hours.replace('-', '–')})` : season;
    })
    .join(', ');
  return joined(isClosed(mapped, today) && t('closed today'), text ?? mapped);
}
