// The numbers of a tour on show, row by row.
import { fmtDate } from '../../core/days/dates.ts';
import { joined } from '../../core/joined.ts';
import { number, t } from '../../core/language/i18n.ts';
import { fmtDist, fmtH } from '../../core/language/measures.ts';
import { row } from '../number-row.ts';
import type { LegRow, TourSummaryRecord } from '../summary.ts';
import { slopeRisk } from './slope-risk.ts';
import type { TourViewRecord } from './tour-record.ts';

const KIND_WORD: Readonly<Record<LegRow['kind'], string>> = {
  skin: 'skin up',
  ski: 'ski down',
  boot: 'bootpack',
  walk: 'walk',
  lift: 'lift',
};

/** A way down may climb too, and the rows add up to the tour's own climb. A lift has one direction. */
export function legHeights({ kind, up, down }: Pick<LegRow, 'kind' | 'up' | 'down'>): string {
  const isDown = kind === 'ski' || (kind !== 'skin' && down > up);
  const [most, rest] = isDown ? [down, up] : [up, down];
  const [arrow, back] = isDown ? ['↓', '↑'] : ['↑', '↓'];
  const hasBoth = kind !== 'lift' && Math.round(rest) > 0;
  if (!hasBoth) return `${arrow} ${fmtH(most)}`;
  return `${arrow} ${number(Math.round(most))} ${back} ${fmtH(rest)}`;
}

/** The ground has cut the legs of a published tour: how many there are tells nothing. */
const legRow = (leg: LegRow, isPublished: boolean): HTMLElement =>
  row(t(KIND_WORD[leg.kind]), isPublished ? '' : `${leg.n}×`, legHeights(leg), fmtDist(leg.length));

/** A short steep stretch of a long tour is not none. */
export function steepShare(share: number): string {
  if (!Number.isFinite(share)) return '–';
  const percent = Math.round(100 * share);
  return `${share > 0 && percent === 0 ? '<\u00a01' : percent}\u00a0%`;
}

function slopeRiskRow(sum: TourSummaryRecord, view: TourViewRecord): HTMLElement {
  const { inFull, where, half } = slopeRisk(sum, view);
  const when = [view.day && fmtDate(view.day), half].filter(Boolean).join(' ');
  return row(t('slope risk'), joined(where, when), inFull);
}

/** Less is a lake. */
const LEAST_GAP = 0.02;

/** Without what the key numbers above them tell already. */
export function tourRows(view: TourViewRecord): HTMLElement[] {
  const { sum, noSnowDataM = 0 } = view;
  if (!sum || view.empty) return [];
  const steep = [...sum.over.values()].map(steepShare).join(' · ');
  const limits = [...sum.over.keys()].map((deg) => `${deg}°`);
  return [
    row(t('high · low point'), '', `${fmtH(sum.hmax)} · ${fmtH(sum.hmin)}`),
    ...sum.legs.map((leg) => legRow(leg, Boolean(view.source))),
    row(t('terrain steeper than'), joined(...limits, view.isRough && t('coarse')), steep),
    slopeRiskRow(sum, view),
    ...(noSnowDataM > LEAST_GAP * sum.length
      ? [row(t('no snow data'), '', fmtDist(noSnowDataM))]
      : []),
  ];
}
