// Which bulletin the colours and cards stand for, whose day it is and until when it holds, or why there is
// none. Every time is Vienna's.
import { earlierText, endedText, nextEnd } from '../../avalanche/end-words.ts';
import type { AvyLayer } from '../../avalanche/layer.ts';
import { stateWords } from '../../bulletins/issue/state-words.ts';
import { parseTs } from '../../bulletins/issue/validity.ts';
import {
  type RegionStanding,
  regionStanding,
  standingsIn,
} from '../../bulletins/region-standing.ts';
import { KIND, type Period, type SelectedBulletinState } from '../../bulletins/selected-state.ts';
import { capital } from '../../bulletins/words/sentence-language.ts';
import { fmtDate, fmtDateTime } from '../../core/days/dates.ts';
import { daysBetween } from '../../core/days/vienna-clock.ts';
import { foreignNote } from '../../core/foreign-data.ts';
import { joined } from '../../core/joined.ts';
import { labelled, t } from '../../core/language/i18n.ts';
import { failWords } from '../../core/net/netcache.ts';
import { relLabel } from '../../forecast/calendar.ts';
import { type AvalancheLegend, NO_DANGER } from '../../map/ports/avalanche.ts';

export const dayText = (day: string | null) => (day ? fmtDate(day) : '');

export const halfName = (half: Period) => capital(t(half));

/** What the legend speaks for. */
export interface DangerInView extends Pick<AvalancheLegend, 'scales' | 'areMixed' | 'halves'> {
  /** None while nobody has looked. */
  readonly regions: Iterable<string>;
  /** False while the ground waits for its colours. */
  readonly isPainted: boolean;
}

/** What the legend says: first what nobody may overlook. */
export function avalancheLegend(
  layer: AvyLayer,
  { regions, isPainted, ...inView }: DangerInView,
): AvalancheLegend {
  const { state, foreignHost } = layer.days;
  const warnings = (...texts: string[]) => [foreignNote(foreignHost), ...texts].filter(Boolean);
  const unknown = (why: string): AvalancheLegend => ({
    ...NO_DANGER,
    warnings: warnings(),
    note: joined(capital(why), t('Dark grey: not known')),
  });
  const failure = noRegions(layer);
  if (failure) return unknown(failure);
  if (state.loading || !layer.ids || (state.paint && !isPainted)) {
    return {
      ...NO_DANGER,
      warnings: warnings(dayWarning(layer)),
      note: t('Loading the avalanche bulletins ...'),
      scales: inView.scales,
      areMixed: inView.areMixed,
      hasColours: true,
    };
  }
  if (!state.paint) return unknown(stateText(layer));

  const standings = standingsIn(layer.days, regions);
  const rating = standings.length ? ratingOf(standings) : state.rating;
  const day = dayText(state.day);
  const shown = { ...inView, bare: t('No colour: very low risk, or rock'), hasColours: true };
  if (rating !== 'official') {
    const isEstimated = rating === 'estimate';
    const why = t(isEstimated ? 'Velmora estimates only, no official bulletin' : 'no bulletin');
    // Far ground wears no estimates.
    if (!isEstimated || !inView.scales.includes('slopes')) return unknown(why);
    return { ...shown, warnings: warnings(dayWarning(layer)), note: capital(why), issued: day };
  }
  const bulletins = standings.filter(({ by }) => by === 'service');
  const note = capital(bulletinText(layer, bulletins));
  return {
    ...shown,
    warnings: warnings(dayWarning(layer), endedWarning(layer, bulletins)),
    note,
    issued: joined(!note.includes(day) && day, publishedText(bulletins)),
  };
}

/** As the whole issue has it. */
function ratingOf(standings: readonly RegionStanding[]): SelectedBulletinState['rating'] {
  if (standings.some(({ by }) => by === 'service')) return 'official';
  return standings.some(({ by }) => by === 'estimate') ? 'estimate' : 'none';
}

function endedWarning({ days }: AvyLayer, bulletins: readonly RegionStanding[]): string {
  const ended = bulletins.filter(({ hasEnded }) => hasEnded);
  if (!ended.length) return '';
  if (ended.length < bulletins.length) return t('No longer valid in part');
  return capital(endedText(nextEnd(ended), days.nowMs()));
}

/** Nothing where they differ: one service's time would be taken for the others' too. */
function publishedText(bulletins: readonly RegionStanding[]): string {
  const [ms, ...others] = new Set(bulletins.map(({ published }) => parseTs(published)));
  if (!ms || others.length) return '';
  return t('published {date}', { date: fmtDateTime(new Date(ms).toISOString()) });
}

function bulletinText(layer: AvyLayer, bulletins: readonly RegionStanding[]): string {
  const previews = bulletins.filter(({ isPreview }) => isPreview);
  const areAll = previews.length > 0 && previews.length === bulletins.length;
  const isIssue = areAll && layer.days.state.kind === KIND.OFFICIAL;
  return joined(
    !isIssue && stateText(layer, nextEnd(bulletins)),
    previews.length > 0 && t(areAll ? 'preview' : 'in part a preview'),
  );
}

/** The map may stand on yesterday without anybody's choice, as long as today has no forecast. */
function dayWarning(layer: AvyLayer): string {
  const day = otherDay(layer);
  return day && t('{day}: not today’s danger', { day });
}

function otherDay({ days }: AvyLayer): string {
  const rel = daysBetween(days.today(), days.wantedDay());
  return rel === 0 ? '' : relLabel(rel);
}

/** Without them nobody can tell which bulletin counts where. */
export const noRegions = ({ status, errorWords }: AvyLayer, isMissing = status === 'error') =>
  isMissing
    ? t('The warning regions could not be loaded: {reason}', {
        reason: t(errorWords || failWords(null)),
      })
    : '';

/** `until`: when what is spoken of ends, if not the whole issue. */
function stateText({ days }: AvyLayer, until = days.state.validity?.to): string {
  const { state, foreignHost } = days;
  if (state.kind === KIND.OFFICIAL && foreignHost) return t('Bulletin');
  if (state.kind === KIND.CACHED) return copyText(state);
  if (state.kind === KIND.PREVIOUS) return joined(earlierText(until), copyText(state));
  const isMissing = state.kind === KIND.ABSENT || state.kind === KIND.NOBULLETIN;
  if (isMissing && state.want > days.today()) {
    return t('no bulletin for {day} yet', { day: dayText(state.want) });
  }
  const { key, day, why, ...args } = stateWords(state);
  const text = t(key, { ...args, day: dayText(day ?? null) });
  const tellsWhy = state.kind === KIND.UNAVAILABLE && why && why !== failWords(null);
  return tellsWhy ? labelled(text, t(why)) : text;
}

/** What the device has kept, and when the network last gave it; "" for what has just come. */
function copyText({ cached, savedAt, day }: SelectedBulletinState): string {
  if (!cached) return '';
  const date = savedAt ? fmtDateTime(new Date(savedAt).toISOString()) : '';
  return joined(
    t('saved copy of {day}', { day: dayText(day) }),
    date && t('read {date}', { date }),
  );
}

export function noBulletin(layer: AvyLayer): string {
  // There may well be one.
  if (layer.days.state.kind === KIND.UNAVAILABLE) return capital(stateText(layer));
  const last = layer.days.olderView();
  const lastDay = last && t('the last issue was of {day}', { day: dayText(last.day) });
  return t('No valid bulletin: {reason}', { reason: joined(stateText(layer), lastDay) });
}

/** Beside a region's level: whose word that is, of which day, and whether it still holds. */
export function standingText(layer: AvyLayer, region: string): string {
  const { days } = layer;
  const { state } = days;
  const { by, isPreview, until, hasEnded } = regionStanding(days, region);
  const isEarlier = state.kind === KIND.PREVIOUS;
  return joined(
    // First: "Morgen" after a date would be that day's morning.
    otherDay(layer),
    by !== 'estimate' &&
      `${capital(t(isPreview ? 'preview' : 'Bulletin'))} ${dayText(state.cached ? null : state.day)}`.trim(),
    foreignNote(days.foreignHost),
    copyText(state),
    hasEnded
      ? endedText(until, days.nowMs())
      : isEarlier && earlierText(until ?? state.validity?.to),
  );
}
