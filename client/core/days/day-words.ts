// "Today" is said of today alone: most tours are planned for a day ahead, and its texts speak of that one.
import { t } from '../language/i18n.ts';
import { fmtDate, innsbruckToday } from './dates.ts';

/** What stands for a text about today when another day is shown. `{day}` is that day's name. */
export const OTHER_DAY: Readonly<Record<string, string>> = {
  'Snow today': 'Snow that day',
  'Avalanche today': 'Avalanche that day',
  'Today: score {n}': '{day}: score {n}',
  "Not on today's list": "Not on the day's list",
  "filtered: steep slopes in today's avalanche problem zones":
    "filtered: steep slopes in the day's avalanche problem zones",
  "Today's check against the avalanche bulletin: a check, not a judgment":
    "The day's check against the avalanche bulletin: a check, not a judgment",
  "Today's check is not published for this day.": 'The check is not published for this day.',
  "Today's avalanche check is not available for this tour yet":
    "The day's avalanche check is not available for this tour yet",
  "Today's score is not available for this tour yet":
    "The day's score is not available for this tour yet",
  "New snow on the descent is not in today's table":
    "New snow on the descent is not in the day's table",
  "Today's snow on this way is not in the daily table yet":
    "The day's snow on this way is not in the daily table yet",
  '{length} of the route crosses slopes the VUROR model rates high today{source}.':
    '{length} of the route crosses slopes the VUROR model rates high that day{source}.',
  '{length} of the route lies under slopes rated high today (nearest about {metres} m above){source}.':
    '{length} of the route lies under slopes rated high that day (nearest about {metres} m above){source}.',
  '{length} of the route lies under slopes rated elevated today{source}.':
    '{length} of the route lies under slopes rated elevated that day{source}.',
};

export const isToday = (day: string | null | undefined): boolean => day === innsbruckToday();

/** `text` as it reads for today; `day` is the shown one, YYYY-MM-DD. Most texts read the same on every day. */
export function onDay(
  day: string | null | undefined,
  text: string,
  args: Readonly<Record<string, unknown>> = {},
): string {
  const other = day && !isToday(day) && OTHER_DAY[text];
  return other ? t(other, { ...args, day: fmtDate(day) }) : t(text, args);
}
