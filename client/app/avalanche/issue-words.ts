// Which bulletin the colours and cards stand for, whose day it is and until when it holds, or why there is
// none. Every time is Vienna's.
import type { AvyLayer } from '../../avalanche/layer.ts';
import { stateWords } from '../../bulletins/issue/state-words.ts';
import { bulletinOf } from '../../bulletins/region-bulletin.ts';
import { KIND, type Period } from '../../bulletins/selected-state.ts';
import { fmtDate, fmtDateTime } from '../../core/days/dates.ts';
import { daysBetween } from '../../core/days/vienna-clock.ts';
import { foreignNote } from '../../core/foreign-data.ts';
import { joined } from '../../core/joined.ts';
import { labelled, t } from '../../core/language/i18n.ts';
import { failWords } from '../../core/net/netcache.ts';
import { relLabel } from '../../forecast/calendar.ts';
import { type AvalancheLegend, NO_DANGER } from '../../map/ports/avalanche.ts';

export const capital = (text: string) => text && text[0].toUpperCase() + text.slice(1);
export const dayText = (day: string | null) => (day ? fmtDate(day) : '');

export const halfName = (half: Period) => capital(t(half));

/** What the legend says: first what nobody may overlook. */
export function avalancheLegend(
  layer: AvyLayer,
  inView: Pick<AvalancheLegend, 'scales' | 'halves'>,
): AvalancheLegend {
  const { state, foreignHost } = layer.days;
  const unofficial = foreignNote(foreignHost);
  const warnings = (...texts: string[]) => [unofficial, ...texts].filter(Boolean);
  const failure = noRegions(layer);
  const isLoading = !failure && (state.loading || !layer.ids);
  if (isLoading) {
    return {
      ...NO_DANGER,
      warnings: warnings(dayWarning(layer)),
      note: t('Loading the avalanche bulletins ...'),
      scales: inView.scales,
      hasColours: true,
    };
  }
  if (failure || !state.paint) {
    const why = failure || capital(stateText(layer));
    const note = `${why}. ${t('Grey means unknown, not safe.')}`;
    return { ...NO_DANGER, warnings: warnings(), note };
  }
  const text = capital(stateText(layer));
  const day = dayText(state.day);
  const issued = state.publication && fmtDateTime(state.publication);
  const published = issued && t('published {date}', { date: issued });
  const hasEnded = layer.days.hasEnded(state.validity?.to);
  return {
    warnings: warnings(dayWarning(layer) || (hasEnded ? t('No longer valid') : '')),
    note: joined(text, !text.includes(day) && day, published),
    half: halfName(state.period),
    ...inView,
    hasColours: true,
  };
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

function stateText({ days }: AvyLayer): string {
  if (days.state.kind === KIND.OFFICIAL && days.foreignHost) return t('Bulletin');
  const { key, day, to = '', why, ...args } = stateWords(days.state);
  const until = days.state.validity?.to;
  if (days.state.kind === KIND.PREVIOUS && days.hasEnded(until)) return endedText(until);
  const text = t(key, { ...args, day: dayText(day ?? null), to: fmtDateTime(to) });
  const tellsWhy = days.state.kind === KIND.UNAVAILABLE && why && why !== failWords(null);
  return tellsWhy ? labelled(text, t(why)) : text;
}

export function noBulletin(layer: AvyLayer): string {
  // There may well be one.
  if (layer.days.state.kind === KIND.UNAVAILABLE) return capital(stateText(layer));
  const last = layer.days.olderView();
  const lastDay = last && t('the last issue was of {day}', { day: dayText(last.day) });
  return t('No valid bulletin: {reason}', { reason: joined(stateText(layer), lastDay) });
}

/**
 * Beside a region's level: whose data it is if not the site's own, another day than today, whether an earlier issue or
 * a saved copy gives it, and whether it has ended. The services end at different hours.
 */
export function standIn(layer: AvyLayer, region: string): string {
  const { days } = layer;
  const { state, daily } = days;
  const bulletin = bulletinOf(daily, region);
  const to = bulletin?.to ?? daily?.coverage?.[bulletin?.src ?? '']?.to ?? null;
  const isEarlier = state.kind === KIND.PREVIOUS;
  return joined(
    foreignNote(days.foreignHost),
    otherDay(layer),
    state.kind === KIND.CACHED && stateText(layer),
    days.hasEnded(to)
      ? endedText(to)
      : isEarlier && t('an earlier issue, valid until {to}', { to: fmtDateTime(to ?? '') }),
  );
}

const endedText = (to: string | null | undefined) =>
  t('no longer valid since {to}', { to: fmtDateTime(to ?? '') });
