// The numbers of a tour on show, row by row.
import { inHalf } from '../../avalanche/half-words.ts';
import { t } from '../../core/language/i18n.ts';
import { fmtDeg, fmtDist, fmtH } from '../../route/line/line-format.ts';
import { dayText } from '../../weather/clock/clock-text.ts';
import { row } from '../number-row.ts';
import type { LegRow, TourSummaryRecord } from '../summary.ts';
import { isGroundKnown } from './ground-note.ts';
import type { TourViewRecord } from './tour-record.ts';

const STEEP_M = 20;
const KIND_WORD: Readonly<Record<LegRow['kind'], string>> = {
  skin: 'skin up',
  ski: 'ski down',
  boot: 'bootpack',
  walk: 'walk',
  lift: 'lift',
};

export const climbAndDescent = ({ up, down }: Pick<TourSummaryRecord, 'up' | 'down'>) =>
  [`↑ ${fmtH(up)}`, `↓ ${fmtH(down)}`] as const;

/** The ground has cut the legs of a published tour: how many there are tells nothing. */
function legRow({ kind, n, up, down, length }: LegRow, isPublished: boolean): HTMLElement {
  const height = { ski: `↓ ${fmtH(down)}`, walk: '' }[kind as string] ?? `↑ ${fmtH(up)}`;
  return row(
    t(KIND_WORD[kind]),
    isPublished ? '' : `${n}×`,
    ...[height, fmtDist(length)].filter(Boolean),
  );
}

const percent = (share = Number.NaN) =>
  Number.isFinite(share) ? `${Math.round(100 * share)} %` : '–';

const WARNINGS: ReadonlySet<string> = new Set(['elevated', 'high']);
function avalancheRow(
  { avy: { on, under, read } }: TourSummaryRecord,
  { avyEstimated, day, levels, danger = 'known', groundShare = 1 }: TourViewRecord,
): HTMLElement {
  const isWhole = danger === 'known' && isGroundKnown(groundShare);
  let unknown = 'no bulletin or estimate here';
  if (danger === 'reading') unknown = 'reading …';
  else if (!isWhole && danger !== 'unrated') unknown = read ? 'searched in part' : 'not searched';
  // What a part of the route has found holds, but that a part is safe says nothing of the rest.
  const isOnTold = on && (isWhole || WARNINGS.has(on.key));
  const own = (isOnTold ? t(on.label) : '–') + (avyEstimated ? '*' : '');
  // Where nobody rates the route itself, none above it would pass for safe.
  const above = t(under ?? (isWhole ? 'none' : '–'));
  const value = isOnTold || under ? `${own} · ${above}` : t(unknown);
  const half = levels?.danger.halves.length ? inHalf(levels.half) : '';
  const when = [day && dayText(day), half].filter(Boolean).join(' ');
  const qualifier = [t('on the route · above it'), when].filter(Boolean).join(' · ');
  return row(t('avalanche'), qualifier, value);
}

/** Without what the chips above them tell already. */
export function tourRows(view: TourViewRecord, hasChips: boolean): HTMLElement[] {
  const { sum, timeText } = view;
  if (!sum || view.empty) return [];
  const own = hasChips
    ? []
    : [
        row(t('distance'), '', fmtDist(sum.length)),
        row(t('up · down'), t('on your own'), ...climbAndDescent(sum)),
      ];
  const time = hasChips ? [] : [row(t('time'), t('estimate, DAV rule'), `≈ ${timeText}`)];
  const steep = [...sum.over.values()].map(percent).join(' · ');
  const limits = [...sum.over.keys()].map((deg) => `${deg}°`).join(' · ');
  return [
    ...own,
    row(t('high · low point'), '', `${fmtH(sum.hmax)} · ${fmtH(sum.hmin)}`),
    ...time,
    ...sum.legs.map((leg) => legRow(leg, Boolean(view.source))),
    row(t('steepest stretch'), t('over {m} m', { m: STEEP_M }), fmtDeg(sum.steepest)),
    row(t('terrain steeper than'), limits, steep),
    avalancheRow(sum, view),
  ];
}
