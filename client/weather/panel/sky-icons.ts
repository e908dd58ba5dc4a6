// The sky of a day as a small picture.
import { svg } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import type { SkyKind } from '../day-glance.ts';

const SUN = '#fcd34d';
const LIGHT = '#e2e8f0';
const GREY = '#94a3b8';
const WATER = '#7dd3fc';

/**
 * An empty `move` spreads to nothing, so the path gets no `transform` attribute at all.
 */
const cloud = (fill: string, move = '') =>
  svg('path', {
    d: 'M7.2 18h9.4a3.9 3.9 0 0 0 .5-7.8 5.4 5.4 0 0 0-10.4-.9A4.4 4.4 0 0 0 7.2 18z',
    fill,
    ...(move && { transform: move }),
  });

/**
 * Eight rays, 45 degrees apart, from 1.8 to 4 beyond the disc. For a radius of 4.6 around 12 the
 * first runs from 18.4 to 20.6.
 */
const sun = (x: number, y: number, r: number) => {
  const rays = Array.from({ length: 8 }, (_, i) => {
    const [c, s] = [Math.cos((i * Math.PI) / 4), Math.sin((i * Math.PI) / 4)];
    const [a, b] = [r + 1.8, r + 4];
    return `M${x + a * c} ${y + a * s}L${x + b * c} ${y + b * s}`;
  }).join('');
  return svg(
    'g',
    {},
    svg('circle', { cx: x, cy: y, r, fill: SUN }),
    svg('path', { d: rays, stroke: SUN, 'stroke-width': 1.7, 'stroke-linecap': 'round' }),
  );
};

/**
 * The flake in the middle hangs lower than its neighbours.
 */
const flake = (x: number) =>
  svg('circle', { cx: x, cy: x === 12 ? 22 : 20.6, r: 1.1, fill: '#fff' });
const streak = (x: number) =>
  svg('path', {
    d: `M${x} 19.6l-1.1 2.9`,
    stroke: WATER,
    'stroke-width': 1.6,
    'stroke-linecap': 'round',
  });

/**
 * Lifts the cloud's flat bottom from 18 to 15.6, which makes room for flakes and streaks in the
 * box of 24.
 */
const UP = 'translate(0 -2.4)';

/**
 * Functions rather than finished elements, because a DOM node can stand in one place only and
 * several days may share a sky. Later parts lie over earlier ones.
 */
const PARTS: Record<Exclude<SkyKind, ''>, () => SVGElement[]> = {
  sun: () => [sun(12, 12, 4.6)],
  partly: () => [sun(8.4, 9, 3.4), cloud(LIGHT, 'translate(4.4 4.6) scale(.8)')],
  cloudy: () => [cloud(LIGHT)],
  overcast: () => [
    cloud('#64748b', 'translate(4.6 -1.6) scale(.82)'),
    cloud(GREY, 'translate(-.6 1.4)'),
  ],
  snow: () => [cloud(LIGHT, UP), flake(8), flake(12), flake(16)],
  rain: () => [cloud(GREY, UP), streak(8.6), streak(12.4), streak(16.2)],
  mix: () => [cloud(LIGHT, UP), streak(9.6), flake(14.6)],
};

/**
 * Untranslated keys: whoever shows one passes it through `t`, so the language is taken at that
 * moment.
 */
export const SKY_WORD: Record<SkyKind, string> = {
  sun: 'sunny',
  partly: 'some cloud',
  cloudy: 'mostly cloudy',
  overcast: 'overcast',
  snow: 'snow',
  rain: 'rain',
  mix: 'rain and snow',
  '': '',
};

export function skyIcon(kind: Exclude<SkyKind, ''>): SVGSVGElement {
  const look = { viewBox: '0 0 24 24', width: 30, height: 30, role: 'img' };
  return svg('svg', { ...look, 'aria-label': t(SKY_WORD[kind]) }, ...PARTS[kind]());
}
