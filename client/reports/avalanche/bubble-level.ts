// Draws the bubble level: rings for each ten degrees, and the band in which most slabs release.
import { svg } from '../../core/dom.ts';
import type { TiltSample } from './tilt-sensor.ts';

const MIDDLE = 95;
const RIM = 88;
/** Where the bubble stops, and at how many degrees it gets there. */
const FARTHEST = 74;
const FARTHEST_DEG = 50;
const AMBER = '#fbbf24';

export const slopeZone = (deg: number | null): string => {
  if (deg === null) return '#94a3b8';
  if (deg < 30) return '#60a5fa';
  return deg <= 45 ? AMBER : '#f472b6';
};

const radiusOf = (deg: number) => (Math.min(deg, FARTHEST_DEG) / FARTHEST_DEG) * FARTHEST;

/** By the angle, not its sine, in the direction of the high side. */
export function bubblePlace({ tiltDeg, bubble }: TiltSample): { x: number; y: number } {
  const length = Math.hypot(bubble.x, bubble.y) || 1;
  const radius = radiusOf(tiltDeg);
  return {
    x: MIDDLE + (bubble.x / length) * radius,
    y: MIDDLE + (bubble.y / length) * radius,
  };
}

export function bubbleSVG(): { drawing: SVGSVGElement; move(sample: TiltSample): void } {
  const centre = { cx: MIDDLE, cy: MIDDLE, fill: 'none' };
  const bubble = svg('circle', { cx: MIDDLE, cy: MIDDLE, r: 14, fill: AMBER });
  const rings = [10, 20, 30, 40].map((deg) =>
    svg('circle', {
      ...centre,
      r: radiusOf(deg),
      stroke: deg === 30 ? AMBER : 'currentColor',
      'stroke-dasharray': deg === 30 ? 'none' : '3 4',
    }),
  );
  const drawing = svg(
    'svg',
    {
      viewBox: `0 0 ${2 * MIDDLE} ${2 * MIDDLE}`,
      class: 'rp-bubble',
      role: 'img',
      'aria-label': 'Bubble level',
    },
    svg('circle', { ...centre, r: RIM, stroke: 'currentColor', 'stroke-width': 2 }),
    svg('circle', {
      ...centre,
      r: (radiusOf(30) + radiusOf(45)) / 2,
      stroke: AMBER,
      'stroke-width': radiusOf(45) - radiusOf(30),
      opacity: 0.22,
    }),
    ...rings,
    svg('path', { d: `M${MIDDLE} 7v176M7 ${MIDDLE}h176`, stroke: 'currentColor', opacity: 0.4 }),
    bubble,
  );
  return {
    drawing,
    move(sample) {
      const { x, y } = bubblePlace(sample);
      bubble.setAttribute('cx', x.toFixed(1));
      bubble.setAttribute('cy', y.toFixed(1));
      bubble.setAttribute('fill', slopeZone(Math.round(sample.tiltDeg)));
    },
  };
}
