// The sign of each kind of place, on the map and in lists.
import { h } from '../../core/dom.ts';

interface KindSign {
  /** How wide it is, in CSS pixels. */
  readonly px: number;
  /** As the name beside it unless given. */
  readonly ink?: string;
  /** Around 0, 0, as SVG writes it; what is enclosed twice stays empty. */
  readonly path: string;
}

const ICE = '#7dd3fc';

const ellipse = (rx: number, ry = rx) =>
  `M${-rx} 0A${rx} ${ry} 0 0 1 ${rx} 0 ${rx} ${ry} 0 0 1 ${-rx} 0Z`;

const PLACE: KindSign = { px: 6, path: ellipse(3) };
const PEAK: KindSign = { px: 8, path: 'M0-3.5 4 3.5H-4Z' };
const SIGNS: Readonly<Record<string, KindSign>> = {
  peak: PEAK,
  summit: PEAK, // as the tours call it
  village: { px: 6, path: ellipse(3) + ellipse(1.5) },
  ski: { px: 8, ink: ICE, path: 'M0-4 4 0 0 4-4 0Z' },
  hut: { px: 8, path: 'M0-4 4-.4V4H-4V-.4Z' },
  pass: { px: 8, path: 'M-4-2.4 0 1.2 4-2.4V0L0 3.6-4 0Z' },
  glacier: { px: 8, ink: '#fff', path: ellipse(4) },
  lake: { px: 8, ink: ICE, path: ellipse(4, 3) },
};

export const kindSign = (kind: string): KindSign => SIGNS[kind] ?? PLACE;

/** For a row of a list, in whose styles its room and its ink lie. */
export function kindMark(kind: string): HTMLElement {
  const { path, ink } = kindSign(kind);
  const stencil = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="-5 -5 10 10"><path fill-rule="evenodd" d="${path}"/></svg>`;
  const mark = h('i', 'sign');
  mark.style.setProperty('--stencil', `url('data:image/svg+xml,${encodeURIComponent(stencil)}')`);
  if (ink) mark.style.setProperty('--ink-own', ink);
  return mark;
}
