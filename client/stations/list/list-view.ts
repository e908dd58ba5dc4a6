// What the list of masts shows. Pure.

import { fmtDate } from '../../core/days/dates.ts';
import { number, t } from '../../core/language/i18n.ts';
import { normalizeSearchText } from '../../core/search-text.ts';
import { runSentence } from '../../forecast/calendar.ts';
import type { DayRow, ProductEntry } from '../../forecast/records.ts';
import type { Region } from '../../geo/regions.ts';
import type { StationFile, StationRecord } from '../../map/ports/stations.ts';
import { stationName } from '../names.ts';
import { type ChosenSort, sortStations } from './sorts.ts';

/** Rows at first, and with each press for more; and never more than that. */
export const STEP = 200;
/**
 * Also written out as 400 in a sentence of the foot, which has to change along with it.
 */
const MOST = 400;

export interface ListFacts {
  /** The day on the map, and the day whose measurements stand for it. */
  readonly shown: DayRow | null;
  /**
   * May be null or of another date than `shown`. The dates in the texts come from here first.
   */
  readonly graded: DayRow | null;
  readonly file: StationFile | null;
  readonly isLoading: boolean;
  readonly error: string | null;
  readonly region: Region | null;
  readonly search: string;
  readonly sort: ChosenSort;
  /**
   * How many rows are asked for. The view holds it to MOST and hands back the next value in
   * `more`.
   */
  readonly limit: number;
}

export interface ListView {
  readonly note: string;
  /** In place of rows: the first line stands out when there are more. */
  readonly message?: readonly string[];
  readonly rows: readonly StationRecord[];
  /** The button for more rows, and how many there will be. */
  readonly more?: { readonly text: string; readonly limit: number };
  readonly foot: string;
}

/** The graded forecast, as far as the file names it. */
export function gradedRun(
  file: StationFile | null,
  shown: DayRow | null,
): ProductEntry | undefined {
  // The file's own run wins over the products of the shown day. A missing lead time counts as 0
  // hours, and the path stays empty.
  if (file?.run) return { run: file.run, lead_h: file.lead_h ?? 0, path: '' };
  return shown?.fine ?? shown?.coarse;
}

/**
 * The order of the cases decides what is told: loading hides an error, and an error hides the
 * plain absence of a file.
 */
function withoutFile({ shown, graded, isLoading, error }: ListFacts): ListView {
  const date = fmtDate((graded ?? shown)?.date ?? '');
  if (isLoading) {
    const message = [t('Loading the station file for {date}…', { date })];
    return { note: t('loading…'), message, rows: [], foot: '' };
  }
  if (error) return { note: '–', message: [`${error}.`], rows: [], foot: '' };
  const none = t('no station file for this day');
  const why = t('Stations are graded the morning after, so this day has no masts published yet.');
  return {
    note: none,
    message: [`${none} · ${fmtDate(shown?.date ?? '')}`, why],
    rows: [],
    foot: '',
  };
}

/**
 * Narrows in steps: the masts of the file, those of the region, those that match the search, then
 * the sorted rows up to the limit. The note counts the region's masts, the foot counts the
 * matches.
 */
export function listView(facts: ListFacts): ListView {
  const { shown, graded, file, region, sort, limit } = facts;
  if (!shown || !region) return { note: '–', rows: [], foot: '' };
  // A file that lists no masts is treated like no file at all.
  if (!file?.stations.length) return withoutFile(facts);

  const date = fmtDate((graded ?? shown).date);
  // By longitude alone, with the same test that picks the diamonds, so the list and the map agree.
  const stations = file.stations.filter(({ lon }) => region.has(lon));
  const note = t('{n} stations · {graded} graded on {date}', {
    n: number(stations.length),
    graded: number(stations.filter(({ obs_cm: depth }) => depth != null).length),
    date,
  });
  if (!stations.length) {
    const none = t('{region}: no stations on {date}.', { region: t(region.name), date });
    return { note, message: [none], rows: [], foot: '' };
  }

  const wanted = normalizeSearchText(facts.search);
  // Name and network are searched as one text, normalized like the search itself, so a search may
  // run from the end of the one into the other.
  const isMatch = (station: StationRecord) =>
    normalizeSearchText(`${stationName(station)} ${station.network}`).includes(wanted);
  const matches = wanted ? stations.filter(isMatch) : stations;
  // Sorting comes before cutting, so the rows are the top of all matches and not a sorted piece of
  // the file.
  const rows = sortStations(matches, sort).slice(0, Math.min(MOST, limit));
  // With 1000 matches and 200 rows this gives 400, and with 250 matches 250. At 400 rows it gives
  // 400 again, which is no more than is shown, so the button goes away.
  const next = Math.min(MOST, rows.length + STEP, matches.length);
  const noMatch = t('No stations match that search.');
  const isEarlier = graded !== null && graded.date !== shown.date;
  // Entries whose condition fails are false and drop out before the join, so each sentence needs
  // only its own condition.
  const foot = [
    isEarlier &&
      t(
        'No station file for {map} yet: stations are graded the next morning. The diamonds and this list are {date}, the last graded day.',
        { map: fmtDate(shown.date), date },
      ),
    matches.length ? t('Matches: {n}', { n: number(matches.length) }) : noMatch,
    matches.length > rows.length && t('showing the first {n}', { n: number(rows.length) }),
    matches.length > MOST && t('at most 400 are listed, so search to narrow it'),
    t('Red: model too shallow. Blue: model too deep. Grey: no evaluation or correction.'),
    t('Station file: {run}, published the following morning.', {
      run: runSentence(gradedRun(file, shown)),
    }),
  ];
  // `message` and `more` are left out rather than set to undefined. With no matches the rows are
  // empty, and the message stands in their place.
  return {
    note,
    rows,
    ...(!matches.length && { message: [noMatch] }),
    ...(next > rows.length && {
      more: {
        text: t('Show {n} more · {remaining} hidden', {
          n: number(next - rows.length),
          remaining: number(matches.length - rows.length),
        }),
        limit: next,
      },
    }),
    foot: foot.filter(Boolean).join(' · '),
  };
}
