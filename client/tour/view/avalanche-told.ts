// What the check for avalanches along a tour lets one say. Pure.
import { AVY_CLASSES, type AvyClass } from '../../shading/avy-classes.ts';
import type { TourSummaryRecord } from '../summary.ts';
import { isGroundKnown } from './ground-note.ts';
import type { TourViewRecord } from './tour-record.ts';

export interface AvalancheTold {
  readonly on: { readonly key: string; readonly label: string } | null;
  /** `–` where nobody rates the route itself: none above it would pass for safe. */
  readonly above: string;
  /** The greater danger of both; null while there is none to tell. */
  readonly worst: AvyClass | null;
  /** Why there is none. */
  readonly unknown: string;
}

const WARNINGS: ReadonlySet<string> = new Set(['elevated', 'high']);

/** What a part of the route has found holds, but that a part is safe says nothing of the rest. */
export function avalancheTold(
  { avy: { on, under, read } }: Pick<TourSummaryRecord, 'avy'>,
  { danger = 'known', groundShare = 1 }: Pick<TourViewRecord, 'danger' | 'groundShare'>,
): AvalancheTold {
  const isWhole = danger === 'known' && isGroundKnown(groundShare);
  let unknown = 'no bulletin or estimate here';
  if (danger === 'reading') unknown = 'reading …';
  else if (!isWhole && danger !== 'unrated') unknown = read ? 'searched in part' : 'not searched';
  const told = on && (isWhole || WARNINGS.has(on.key)) ? on : null;
  const worst = AVY_CLASSES.findLast(({ key }) => key === told?.key || key === under) ?? null;
  return { on: told, above: under ?? (isWhole ? 'none' : '–'), worst, unknown };
}
