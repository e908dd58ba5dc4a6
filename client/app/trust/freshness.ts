// How current the forecast on the screen is. Pure.

import {
  fmtDate,
  fmtDateTime,
  fmtTime,
  hoursAgo,
  innsbruckToday,
  runInfo,
} from '../../core/days/dates.ts';
import { foreignNote } from '../../core/foreign-data.ts';
import { labelled, number, t } from '../../core/language/i18n.ts';
import { runSentence } from '../../forecast/calendar.ts';
import type { DayRow, ForecastManifest } from '../../forecast/records.ts';

/**
 * Both limits are exclusive: at exactly 14 hours a forecast is still fresh, and at exactly 36 it
 * is old but not yet stale.
 */
const OLD_H = 14;
const STALE_H = 36;

export interface FreshnessFacts {
  readonly current: ForecastManifest;
  readonly rows: readonly DayRow[];
  readonly fixture: boolean;
  readonly offline: boolean;
  readonly nowMs: number;
  /** Whose forecast it is, or else whose ground, where that is not the site's; else "". */
  readonly foreignHost: string;
}

/** Green, orange, red, and grey for offline. */
export type Dot = '' | 'warn' | 'bad' | 'off';

export interface Freshness {
  readonly dot: Dot;
  /** Put before the line. */
  readonly isOffline: boolean;
  readonly strong: string;
  readonly rest: string;
}

const SHORT = { day: 'numeric', month: 'short' } as const;

const ageText = (ageH: number) =>
  ageH < 1 ? t('under an hour old') : t('{n} h old', { n: number(Math.round(ageH)) });

/**
 * Takes the first case that applies, the gravest before the milder ones: a fixture, no run for
 * today, an unknown age, a stale run, offline, an old run, a fresh one. Changing the order changes
 * what is told: a run of 40 hours read offline must still say that it is stale.
 */
function lineOf({
  current,
  rows,
  fixture,
  offline,
  nowMs,
}: FreshnessFacts): Omit<Freshness, 'isOffline'> {
  if (fixture)
    return { dot: 'warn', strong: t('fixture'), rest: ` · ${t('no forecast published yet')}` };
  const { generated = '', latest_run } = current;
  const { label, date } = runInfo(latest_run);
  const run = date ? `, ${fmtDate(date, SHORT)}` : '';
  const today = rows.find(({ date }) => date === innsbruckToday(nowMs));
  // Catches both a calendar without a row for today and a row that has nothing published.
  if (!today?.any) {
    return {
      dot: 'bad',
      strong: t('no run for today'),
      rest: ` · ${t('last {run}', { run: label + run })}`,
    };
  }
  const ageH = hoursAgo(generated, nowMs);
  // A forecast of unknown age is not a fresh one.
  if (ageH === undefined) return { dot: 'warn', strong: label, rest: run };
  if (ageH > STALE_H) {
    const rest = ` · ${t('published {date}', { date: fmtDateTime(generated) })}`;
    return { dot: 'bad', strong: t('stale'), rest };
  }
  // Stale runs have left by now, so only orange or green is possible: 15 hours gives orange, 2
  // hours green.
  const dot = ageH > OLD_H ? 'warn' : '';
  // Nobody knows what has been published since. A phone cuts off the end of the line.
  if (offline) return { dot, strong: ageText(ageH), rest: ` · ${label}${run}` };
  // An old run tells its age, a fresh one the time it was published.
  if (dot) return { dot, strong: label, rest: `${run} · ${ageText(ageH)}` };
  const rest = `${run} · ${t('published {date}', { date: fmtTime(generated) })}`;
  return { dot: '', strong: label, rest };
}

/**
 * Puts the owner of foreign data in front and moves the whole former line behind it. Green turns
 * orange, while a worse dot stays: a run of 2 hours from another host is orange, a stale one
 * remains red.
 */
function ownedLineOf(facts: FreshnessFacts): ReturnType<typeof lineOf> {
  const found = lineOf(facts);
  const owner = foreignNote(facts.foreignHost);
  if (!owner) return found;
  return { dot: found.dot || 'warn', strong: owner, rest: ` · ${found.strong}${found.rest}` };
}

export function freshness(facts: FreshnessFacts): Freshness {
  const found = ownedLineOf(facts);
  const isOffline = facts.offline && !facts.fixture;
  // Grey replaces green only, so being offline never hides an orange or red dot.
  return { ...found, isOffline, dot: isOffline && found.dot === '' ? 'off' : found.dot };
}

/** One line of the list: a name, what matters, and the rest. */
export interface StaleLine {
  readonly name: string;
  readonly strong?: string;
  readonly rest?: string;
}

/** Some languages end a short date with a full stop. */
const ended = (text: string) => (text.endsWith('.') ? text : `${text}.`);

/** Three days in a row, or more, read as one. */
function datesOf(rows: readonly DayRow[]): string {
  const runs: DayRow[][] = [];
  for (const row of rows) {
    const run = runs.at(-1);
    // Joins a row to the last run when its day follows directly, which needs rows in ascending
    // order of day. With no run yet the comparison fails, and the row opens the first one.
    if (run?.at(-1)?.rel === row.rel - 1) run?.push(row);
    else runs.push([row]);
  }
  const texts = runs.flatMap((run) => {
    const days = run.map(({ date }) => fmtDate(date, SHORT));
    // Runs of one or two days stay single dates. Offsets 1, 2, 3 and 5 thus give one span and one
    // date.
    if (days.length < 3) return days;
    return t('{from} to {to}', { from: days[0], to: days.at(-1) });
  });
  // An empty list shows a dash, so the line never ends in nothing.
  return texts.join(', ') || '–';
}

/**
 * Without a known age the publication date becomes a dash and the age is dropped, while the run is
 * still named.
 */
function runLine({ current, nowMs }: FreshnessFacts): StaleLine {
  const { generated = '', latest_run } = current;
  const { label, date } = runInfo(latest_run);
  const ageH = hoursAgo(generated, nowMs);
  const published = t('published {date}', {
    date: ageH === undefined ? '–' : fmtDateTime(generated),
  });
  const age = ageH === undefined ? '' : ` · ${ageText(ageH)}`;
  return {
    name: labelled(t('Latest run')),
    strong: `${label}, ${date ? fmtDate(date) : '–'}`,
    rest: ` (${latest_run ?? '–'}) · ${published}${age}`,
  };
}

/** What everybody should know, and what every day of the calendar has. */
export function staleness(facts: FreshnessFacts): { head: StaleLine[]; days: StaleLine[] } {
  const { rows, fixture, nowMs } = facts;
  const todayIso = innsbruckToday(nowMs);
  const ahead = rows.filter(({ rel }) => rel > 0);
  const missing = ahead.filter(({ any }) => !any);
  const today = rows.find(({ date }) => date === todayIso);
  // Today counts here too: if nothing is published for it, it is listed among the missing archive
  // days as well as on its own line.
  const past = rows.filter(({ rel, any }) => rel <= 0 && !any);
  // Days that have something, but no 30 m product. Days with nothing at all belong to the missing
  // ones instead.
  const coarse = rows.filter((row) => row.any && !row.fine);
  const owner = foreignNote(facts.foreignHost);
  // The run comes first, then the foreign owner and the fixture warning, where they apply.
  const head = [runLine(facts)];
  if (owner) head.push({ name: '', strong: owner });
  if (fixture)
    head.push({ name: t('FIXTURE: the archival 2025-26 render re-dated, not a forecast') });
  const days: StaleLine[] = [
    {
      name: labelled(t('Forecast days published')),
      strong: t('{n} of {total}', {
        n: number(ahead.length - missing.length),
        total: number(ahead.length),
      }),
      rest: `${missing.length ? ` (${labelled(t('missing'), datesOf(missing))})` : ''}.`,
    },
    {
      name: labelled(`${t('Today')} (${fmtDate(todayIso)})`),
      rest: `${
        today?.fine
          ? `30 m · ${runSentence(today.fine)}`
          : t(today?.coarse ? 'coarse 120 m only' : 'not published')
      }.`,
    },
    { name: labelled(t('Archive days missing')), rest: ended(datesOf(past)) },
    { name: labelled(t('Coarse-only days')), rest: ended(datesOf(coarse)) },
  ];
  return { head, days };
}
