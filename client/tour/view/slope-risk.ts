// What the search for avalanche danger along a tour lets one say of its slopes. It is the risk of the worst of them,
// which is no danger level. Pure.
import { inHalf } from '../../avalanche/risk-words.ts';
import { joined } from '../../core/joined.ts';
import { t } from '../../core/language/i18n.ts';
import { AVY_CLASSES, type AvyClass } from '../../shading/avy-classes.ts';
import type { TourSummaryRecord } from '../summary.ts';
import type { TourViewRecord } from './tour-record.ts';

export interface SlopeRisk {
  /** The greater of both, on the route and above it; null while there is none to tell. */
  readonly worst: AvyClass | null;
  /** Only slopes above the route have it. */
  readonly isAbove: boolean;
  /** Its name; empty for none. */
  readonly text: string;
  /** Why it may be greater; empty where it cannot be. */
  readonly lack: string;
  /** The route's own first, then what lies above it; while more may be found, the greater of both, and why. */
  readonly inFull: string;
  /** What `inFull` is told of. */
  readonly where: string;
  /** The half of the day that was searched for; empty where both are alike. */
  readonly half: string;
}

const WARNINGS: ReadonlySet<string> = new Set(['elevated', 'high']);

/** What a part of the route has found holds, but that a part is safe says nothing of the rest. */
export function slopeRisk(
  { avy: { on, under, read } }: Pick<TourSummaryRecord, 'avy'>,
  {
    danger = 'known',
    isGroundUnread,
    unsearched = [],
    avyEstimated,
    isPartUnrated,
    half: searched,
  }: TourViewRecord,
): SlopeRisk {
  const half = searched ? inHalf(searched) : '';
  const isRead = danger === 'known' && !isGroundUnread;
  // What is left to say then is that its heights lie far apart: mostly there are no finer ones.
  const isRough = isRead && unsearched.length > 0;
  const isWhole = isRead && !isRough && !isPartUnrated;
  const own = on && (isWhole || WARNINGS.has(on.key)) ? on : null;
  const worst = AVY_CLASSES.findLast(({ key }) => key === own?.key || key === under) ?? null;
  const isAbove = isWhole && worst !== null && worst.key !== own?.key;
  const star = avyEstimated ? '*' : '';
  if (isWhole && worst) {
    const onRoute = own ? t(own.label) + star : '–';
    const above = under ? t(under) + star : t('none directly above');
    const inFull = `${onRoute} · ${above}`;
    const where = t('on the route · above it');
    return { worst, isAbove, text: t(worst.label) + star, lack: '', inFull, where, half };
  }
  const where = t('on the route and above it');
  let why = t(on ? 'rated in part' : 'not rated here');
  if (danger === 'reading') why = t('reading …');
  else if (isRough && !isPartUnrated) why = t('searched roughly');
  else if (!isRead) why = t(read ? 'searched in part' : 'not searched');
  if (!worst) return { worst, isAbove, text: '', lack: why, inFull: why, where, half };
  const risk = t(worst.label) + star;
  const isWorst = worst === AVY_CLASSES.at(-1);
  const text = isWorst ? risk : t('at least {risk}', { risk });
  return { worst, isAbove, text, lack: isWorst ? '' : why, inFull: joined(text, why), where, half };
}
