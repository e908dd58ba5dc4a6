// A small picture of the ways that a descent faces: the brighter a petal, the larger its share.
import './mini-rose.css';
import { svg } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { NAMES, STATE_NAMES } from '../core/aspects.ts';
import type { AspectStates } from '../core/finder-filter.ts';
import { petalPath } from './petals.ts';

export interface MiniRoseOptions {
  readonly size?: number;
  /** What the reader wants: those petals get an outline. */
  readonly marks?: AspectStates;
  readonly title?: string;
}

const MIDDLE = 12;
const INNER = 3.2;
const OUTER = 11;
const GAP_DEG = 5;

/** Of the largest share: what is smaller is not worth a word. */
const MAIN = 0.5;

/** For who cannot see the petals. */
function inWords(shares: readonly number[], most: number): string {
  const main = NAMES.filter((_, octant) => (shares[octant] ?? 0) >= MAIN * most);
  return `${t('aspects of the descent')}: ${main.map((name) => t(name)).join(', ')}`;
}

const outlines = NAMES.map((_, octant) => petalPath(octant, MIDDLE, MIDDLE, INNER, OUTER, GAP_DEG));

export function miniRoseSvg(
  shares: readonly number[] | null | undefined,
  { size = 22, marks, title }: MiniRoseOptions = {},
): SVGSVGElement {
  const most = shares?.length === NAMES.length ? Math.max(...shares) : 0;
  const hasData = most > 0;
  const petals = outlines.map((d, octant) => {
    const opacity = hasData ? 0.1 + (0.85 * (shares?.[octant] ?? 0)) / most : 0.12;
    const mark = marks?.[octant];
    return svg('path', {
      d,
      'fill-opacity': Number(opacity.toFixed(2)),
      ...(mark && { class: STATE_NAMES[mark] }),
    });
  });
  return svg(
    'svg',
    {
      class: hasData ? 'mini-rose' : 'mini-rose empty',
      viewBox: `0 0 ${2 * MIDDLE} ${2 * MIDDLE}`,
      width: size,
      height: size,
      role: 'img',
      'aria-label': title || (hasData ? inWords(shares!, most) : t('no aspect data')),
    },
    ...petals,
  );
}
