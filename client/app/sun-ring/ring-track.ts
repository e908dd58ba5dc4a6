// The way that the sun takes around the date pill: a rounded rectangle, clockwise from its top. Pure.
import { toSegment } from '../../geo/segment.ts';

type Point = readonly [x: number, y: number];

export interface RingTrack {
  at(s: number): Point;
  /** `d` in the track's pixels. */
  nearest(x: number, y: number): { readonly s: number; readonly d: number };
}

const CORNER_STEPS = 12;

export function ringTrack(x: number, y: number, w: number, h: number, radius: number): RingTrack {
  // Capped at half the shorter side: 200 by 40 with a radius of 999 gets 20, so the short sides
  // become half circles.
  const r = Math.min(Math.max(0, radius), w / 2, h / 2);
  const corner = (cx: number, cy: number, fromDeg: number): Point[] =>
    Array.from({ length: CORNER_STEPS + 1 }, (_, k) => {
      const angle = ((fromDeg + (90 * k) / CORNER_STEPS) * Math.PI) / 180;
      return [cx + r * Math.cos(angle), cy + r * Math.sin(angle)];
    });
  const top: Point = [x + w / 2, y];
  // With y pointing down, a growing angle runs clockwise. Straight sides need no points of their
  // own, as each corner's last point joins the next one's first. The top stands at both ends to
  // close the loop.
  const points = [
    top,
    ...corner(x + w - r, y + r, -90),
    ...corner(x + w - r, y + h - r, 0),
    ...corner(x + r, y + h - r, 90),
    ...corner(x + r, y + r, 180),
    top,
  ];
  const ends = [0];
  for (const [i, [px, py]] of points.entries()) {
    if (i) ends.push(ends[i - 1] + Math.hypot(px - points[i - 1][0], py - points[i - 1][1]));
  }
  const total = ends[ends.length - 1];

  return {
    at(s) {
      // Whole turns drop out, so 1 is the top again and -0.25 is 0.75.
      const way = (s - Math.floor(s)) * total;
      // A way of 0 finds index 0, which has no segment before it.
      const i = Math.max(
        1,
        ends.findIndex((end) => end >= way),
      );
      const k = (way - ends[i - 1]) / (ends[i] - ends[i - 1] || 1);
      const [a, b] = [points[i - 1], points[i]];
      return [a[0] + k * (b[0] - a[0]), a[1] + k * (b[1] - a[1])];
    },

    nearest(px, py) {
      let best = { s: 0, d: Number.POSITIVE_INFINITY };
      for (let i = 1; i < points.length; i++) {
        const { d, t } = toSegment([px, py], points[i - 1], points[i]);
        // The end of the last segment counts as 0, not 1.
        if (d < best.d) best = { s: ((ends[i - 1] + t * (ends[i] - ends[i - 1])) / total) % 1, d };
      }
      return best;
    },
  };
}
