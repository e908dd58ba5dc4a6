// Where a body that is out of the picture gets its mark, and what the mark says. Pure.
import type { SkyPosition } from '../core/days/sun-position.ts';
import { t } from '../core/language/i18n.ts';

export const MARK_PX = 30;
const MARGIN_PX = MARK_PX / 2 + 12;
const POINTS = ['N', 'NE', 'E', 'SE', 'S', 'SW', 'W', 'NW'] as const;

/** The edge to which a body beside or behind the view pushes its mark; empty for its own direction. */
export type MarkSide = '' | 'l' | 'r';

export interface MarkView {
  readonly widthPx: number;
  readonly heightPx: number;
  /** Up to where panels cover the sky. */
  readonly topPx: number;
  /** Tangents of half the view's height and width. */
  readonly tanV: number;
  readonly tanH: number;
}

/** `body` points to it in the camera's axes: x right, y up, z back. Null while the sky itself shows it. */
export function markPlace(
  body: { readonly x: number; readonly y: number; readonly z: number },
  { widthPx, heightPx, topPx, tanV, tanH }: MarkView,
): { readonly leftPx: number; readonly side: MarkSide } | null {
  const isAhead = body.z < -0.001;
  const x = isAhead ? body.x / -body.z / tanH : 0;
  const y = isAhead ? body.y / -body.z / tanV : 0;
  if (!isAhead || Math.abs(x) > 1) {
    return body.x < 0
      ? { leftPx: MARGIN_PX, side: 'l' }
      : { leftPx: Math.round(widthPx - MARGIN_PX), side: 'r' };
  }
  if (y >= -1 && y <= 1 - (2 * topPx) / heightPx) return null;
  const leftPx = Math.min(widthPx - MARGIN_PX, Math.max(MARGIN_PX, ((x + 1) / 2) * widthPx));
  return { leftPx: Math.round(leftPx), side: '' };
}

/** `lit` is the share of the disc, for the moon. */
export function markWords(name: string, { az, el }: Readonly<SkyPosition>, lit?: number) {
  const azimuth = Math.round(az) % 360;
  const word = t(POINTS[Math.round(az / 45) % 8]);
  const up = t('{n}° up', { n: Math.round(el) });
  const share = lit === undefined ? '' : ` · ${Math.round(100 * lit)} %`;
  return {
    title: `${name} ${azimuth}° ${word} · ${up}${share}`,
    label: `${name} ${word} ${azimuth}° · ${up}`,
  };
}
