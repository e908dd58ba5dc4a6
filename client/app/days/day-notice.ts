// Tells over the map why a day has no snow, and offers the nearest one that has.
import { fmtDate } from '../../core/days/dates.ts';
import { t } from '../../core/language/i18n.ts';
import { failWords, whenOnline } from '../../core/net/netcache.ts';
import type { NqReadError } from '../../core/raster/nq-pool.ts';
import { SITE_HOST } from '../../core/site.ts';
import { gapSentence, hasForecast } from '../../forecast/calendar.ts';
import type { DayRow } from '../../forecast/records.ts';
import type { AppState } from '../../map/app-state.ts';
import type { MapEnv } from '../../map/env.ts';
import type { ShellContext } from '../shell-context.ts';
import { isUnheardOf } from './unheard-of.ts';

/** The earlier of two that are equally near; -1 for none. */
export function nearestPublished(S: Pick<AppState, 'rows' | 'badDays'>, index: number): number {
  const { rows } = S;
  for (let away = 1; away < rows.length; away++) {
    if (hasForecast(rows[index - away], S)) return index - away;
    if (hasForecast(rows[index + away], S)) return index + away;
  }
  return -1;
}

/** The file may well come later. Otherwise the server refused it, or sent what is no index. */
function isPassing(error: unknown): boolean {
  const { status = 0 } = (error ?? {}) as { status?: number };
  return !(error instanceof SyntaxError) && (status < 400 || status >= 500);
}

/** Without its decode worker the page can read neither ground nor snow. */
const isPageBroken = (errors: readonly unknown[]): boolean =>
  navigator.onLine && errors.some((error) => (error as NqReadError | null)?.workerFailed);

type Words = readonly [title: string, line: string];

/** Of what every day needs nothing may be missing: a server that lacks it is not well. */
function reasonOf(error: unknown): string {
  if ((error as { status?: number }).status === 404) return 'the service is not answering properly';
  return failWords(error);
}

function unreadWords(error: unknown, hasGround: boolean): Words {
  const reason = error ? reasonOf(error) : 'no connection';
  if (reason === 'no connection') {
    return [
      t("Can't reach {host}", { host: SITE_HOST }),
      t('Check your connection. The snow comes back as soon as the forecast can load.'),
    ];
  }
  const why = t(reason);
  const sentence = `${why.charAt(0).toUpperCase()}${why.slice(1)}.`;
  if (!hasGround) {
    return [
      t('The map could not be loaded'),
      `${sentence} ${t('It comes back as soon as it can load.')}`,
    ];
  }
  return [
    t('The forecast could not be loaded'),
    `${sentence} ${t('The snow comes back as soon as the forecast can load.')}`,
  ];
}

const missingWords = (row: DayRow): Words => [
  gapSentence(row),
  t(row.rel < 0 ? 'Nothing was published for it.' : 'Check back soon.'),
];

function dayName({ rel, date }: DayRow): string {
  if (rel === 0) return t('today');
  if (rel === 1) return t('tomorrow');
  return rel === -1 ? t('yesterday') : fmtDate(date);
}

/** Plans come twice a second on a moving map, and a text written anew is read out anew. */
function write(element: HTMLElement, text: string): void {
  if (element.textContent !== text) element.textContent = text;
}

/** A link that comes back is not always told as such. */
const RETRY_MS = 20_000;

export interface DayNotice extends Pick<MapEnv, 'updateDayNotice'> {
  hideDayNotice(): void;
}

export function createDayNotice(ctx: ShellContext): DayNotice {
  const { S } = ctx;
  const notice = ctx.$('dayNotice');
  const [title, line] = notice.querySelectorAll<HTMLElement>('h2, p');
  const button = notice.querySelector('button') as HTMLButtonElement;
  let offered = -1;
  let offersReload = false;
  let cancelRetry: (() => void) | undefined;

  function readAgain(): void {
    void ctx.map.updateLOD();
    void ctx.ovDay();
  }

  button.addEventListener('click', () => {
    if (offersReload) location.reload();
    else void ctx.setDate(offered);
  });
  whenOnline(readAgain);

  function setHidden(element: HTMLElement, isHidden: boolean): void {
    if (element.hidden !== isHidden) element.hidden = isHidden;
  }

  /** The day's pill says so too. */
  function noteFiles({ date }: DayRow, areMissing: boolean): void {
    if (ctx.env.noteFiles(date, areMissing)) ctx.renderDatePill();
  }

  /** Why nothing is drawn where one looks. The overview's relief lies under ground that is missing. */
  function groundFailure(): unknown {
    if (!S.groundFailure || S.ov?.terrain.ready) return null;
    const { x, z } = ctx.map.target();
    return S.merc?.nodeAt(x, z) ? null : S.groundFailure;
  }

  const hideDayNotice = () => setHidden(notice, true);

  return {
    hideDayNotice,

    updateDayNotice(row, drew = false, errors = []) {
      if (!row) return;
      cancelRetry?.();
      const noGround = groundFailure();
      const noCells = ctx.map.ovShowing() ? null : S.terrainFailure;
      const failure = noGround ?? noCells ?? errors.find(isPassing);
      const isDrawn = drew && !noGround && !noCells;
      // What the server lacks of a day that is listed may be on its way there.
      if (failure || (!isDrawn && errors.length > 0)) {
        cancelRetry = ctx.runtime.after(RETRY_MS, readAgain);
      }
      if (isDrawn) {
        noteFiles(row, false);
        hideDayNotice();
        return;
      }
      const isUnreachable = Boolean(failure) || isUnheardOf(row, S);
      if (!isUnreachable && row.any) noteFiles(row, true);
      offersReload = isPageBroken(errors);
      // A cover lacks no snow, and avalanche danger may well be there for the day.
      if (S.layer === 'off' && !noGround && !noCells && !offersReload) {
        hideDayNotice();
        return;
      }
      const [head, text] = offersReload
        ? [t('A part of this page could not be loaded'), t('Reload it to see the snow.')]
        : isUnreachable
          ? unreadWords(failure, !noGround)
          : missingWords(row);
      write(title, head);
      write(line, text);
      offered = isUnreachable ? -1 : nearestPublished(S, S.dateIdx);
      setHidden(button, offered < 0 && !offersReload);
      if (offersReload) write(button, t('Reload'));
      else if (offered >= 0) write(button, t('Show {day}', { day: dayName(S.rows[offered]) }));
      setHidden(notice, false);
    },
  };
}
