// What one chooses a tour by, ahead of everything else: how long, how high, how steep, how dangerous.
import { fmtDate, innsbruckToday } from '../../core/days/dates.ts';
import { daysBetween } from '../../core/days/vienna-clock.ts';
import { h } from '../../core/dom.ts';
import { joined } from '../../core/joined.ts';
import { t } from '../../core/language/i18n.ts';
import { fmtDist, fmtH } from '../../core/language/measures.ts';
import { relLabel } from '../../forecast/calendar.ts';
import { dangerRows } from '../danger/danger-rows.ts';
import type { TourSummaryRecord } from '../summary.ts';
import { steepestText } from './ground-note.ts';
import { slopeRisk } from './slope-risk.ts';
import type { TourViewRecord } from './tour-record.ts';

const STEEP_M = 20;
const ESTIMATE = '* the Velmora estimate: no bulletin for this day';
const ESTIMATE_IN_PART = '* the Velmora estimate where there is no bulletin';

export const climbAndDescent = ({ up, down }: Pick<TourSummaryRecord, 'up' | 'down'>) =>
  [`↑ ${fmtH(up)}`, `↓ ${fmtH(down)}`] as const;

const labelled = (label: string, ...value: readonly (string | Node | null)[]) =>
  [h('small', '', label), h('b', '', ...value)] as const;
const figure = (...told: Parameters<typeof labelled>) => h('div', '', ...labelled(...told));

function steepest(
  sum: TourSummaryRecord,
  { isGroundUnread, isRough }: TourViewRecord,
): HTMLElement {
  const how = joined(t('over {m} m', { m: STEEP_M }), isRough && t('coarse'));
  const over = h('small', '', ` ${how}`);
  return figure(t('steepest stretch'), steepestText(sum.steepest, isGroundUnread), over);
}

/** Beside the word, the colour that the map has for it. */
function slopes(sum: TourSummaryRecord, view: TourViewRecord): HTMLElement {
  const { worst, isAbove, text, lack, half } = slopeRisk(sum, view);
  const mark = worst?.hex ? h('i') : null;
  if (mark) mark.style.background = worst?.hex ?? '';
  const value = lack ? h('span', 'tv-part', h('span', '', text), h('small', '', lack)) : text;
  const cell = figure(t('slope risk'), mark, value);
  // A road in the valley is told "high", too.
  const about = joined(isAbove && t('above the route'), half);
  if (about) cell.append(h('small', '', about));
  cell.title = t('on the route and above it');
  return cell;
}

/** Counts what is listed further down, and leads there. */
function listed(
  label: string,
  cls: 'tv-haz' | 'tv-notes',
  list: readonly unknown[],
  isWhole = true,
): HTMLElement {
  const count = `${list.length}${isWhole ? '' : '+'}`;
  const link = h('button', 'tv-jump', ...labelled(label, count));
  link.addEventListener('click', (event) => {
    event.stopPropagation();
    link.closest('.tv')?.querySelector(`.${cls}`)?.scrollIntoView();
  });
  return link;
}

/** Those that sources know of. */
function knownHazards({ hazards, areHazardsUnread }: TourViewRecord): HTMLElement | null {
  const label = t('known hazards');
  if (hazards?.length) return listed(label, 'tv-haz', hazards, !areHazardsUnread);
  return areHazardsUnread ? figure(label, t('not read')) : null;
}

/** A link keeps its day, and may be opened long after it. */
function overText(day: string): string {
  const rel = daysBetween(innsbruckToday(), day);
  return rel < 0 ? t('{day}: not today’s danger', { day: relLabel(rel) }) : '';
}

/** With its day: whoever opens a tour that was planned for another one would take it for that day's danger. */
function dangerOf({
  day,
  levels,
  avyEstimated,
  isGroundUnread,
  isPartUnrated,
}: TourViewRecord): readonly [levels: HTMLElement, about: HTMLElement | false] | [] {
  if (!levels && !avyEstimated && !isPartUnrated) return [];
  const over = day && overText(day);
  const told = h(
    'div',
    'tv-levels',
    day && h('small', '', t('Avalanche danger on {d}', { d: fmtDate(day) })),
    over && h('p', 'tv-caution', over),
    ...(levels ? dangerRows(levels.danger, isGroundUnread) : []),
    !levels && isPartUnrated && h('p', '', t('Avalanche danger unknown')),
  );
  const isEstimate = avyEstimated || levels?.about === '';
  const about = [
    levels?.about,
    isEstimate && t(levels?.about ? ESTIMATE_IN_PART : ESTIMATE),
  ].flatMap((words) => (words ? [h('small', '', words)] : []));
  return [told, about.length > 0 && h('div', 'tv-levels', ...about)];
}

export function keyNumbers(view: TourViewRecord): HTMLElement | null {
  const { sum, timeText, closed, cliff, notes } = view;
  const isReading = view.danger === 'reading';
  if (!sum) return null;
  const [up, down] = climbAndDescent(sum);
  const time = timeText && h('b', '', `≈ ${timeText}`);
  if (time) time.title = t('estimate, DAV rule: 350 m up or 4 km an hour');
  const [danger, aboutDanger] = dangerOf(view);
  const numbers = h(
    'div',
    'tv-numbers',
    h(
      'div',
      'tv-stats',
      h('b', '', up),
      time,
      h('span', '', h('span', '', fmtDist(sum.length)), h('span', '', down)),
    ),
    // Ahead of the rest: a panel at the foot of the map has room for little more.
    danger,
    h(
      'div',
      'tv-risks',
      steepest(sum, view),
      slopes(sum, view),
      knownHazards(view),
      // The author of a shared tour warns in them of what no source knows.
      notes.length > 0 && listed(t('notes'), 'tv-notes', notes),
    ),
    !!closed && h('p', 'tv-caution', closed),
    !!cliff && h('p', 'tv-caution', cliff, isReading && ` ${t('reading …')}`),
    aboutDanger,
  );
  numbers.role = 'group';
  numbers.ariaLabel = t('the numbers of this tour');
  return numbers;
}
