// Which note lies under the pointer, and what a drawing is. Pure; screen points are CSS pixels of the window.
import type { LonLat } from '../../geo/lon-lat.ts';
import { isInRing } from '../../geo/ring.ts';
import { apart, toSegment } from '../../geo/segment.ts';

export const NOTE = {
  /** A drawn point is kept so far from the last one. */
  STEP_PX: 4,
  /** A shorter stroke is a press, which a ring is drawn around. */
  MIN_PX: 14,
  PRESS_PX: 22,
  /** A stroke that ends so near to its start may be a loop; the share is of its size. */
  CLOSE_PX: 28,
  CLOSE_FRAC: 0.18,
  MAX_PTS: 800,
  /** How near a line must be; twice that for fingers. */
  HIT_PX: 10,
  /** The pointer has so long to go from the drawing up to its text. */
  LINGER_MS: 220,
} as const;

/** Smaller loops are dabs, and a loop goes so many times round its gap and its size. */
const LOOP = { leastPx: 20, gaps: 2.5, sizes: 2 };

export type ScreenPoint = readonly [x: number, y: number];

export const lengthPx = (points: readonly ScreenPoint[]): number =>
  points.slice(1).reduce((sum, point, i) => sum + apart(points[i], point), 0);

export const ringAround = ([x, y]: ScreenPoint): ScreenPoint[] =>
  Array.from({ length: 16 }, (_, i) => {
    const angle = (i * Math.PI) / 8;
    return [x + NOTE.PRESS_PX * Math.cos(angle), y + NOTE.PRESS_PX * Math.sin(angle)];
  });

export function isLoop(points: readonly ScreenPoint[]): boolean {
  if (points.length < 4) return false;
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)];
  const extent = (values: readonly number[]) => Math.max(...values) - Math.min(...values);
  const size = Math.hypot(extent(xs), extent(ys));
  const gap = apart(points[0], points[points.length - 1]);
  const length = lengthPx(points);
  return (
    size >= LOOP.leastPx &&
    gap <= Math.max(NOTE.CLOSE_PX, NOTE.CLOSE_FRAC * size) &&
    length >= LOOP.gaps * Math.max(gap, 1) &&
    length >= LOOP.sizes * size
  );
}

export interface DrawnNote {
  readonly id: string;
  readonly area: boolean;
  /** An area's end on the first. */
  readonly pts: readonly LonLat[];
}

/** For comparing areas with each other. */
function sizeOf(ring: readonly LonLat[]): number {
  const shrink = Math.cos((ring[0][1] * Math.PI) / 180);
  const sum = ring.reduce((total, [lon, lat], i) => {
    const [nextLon, nextLat] = ring[(i + 1) % ring.length];
    return total + shrink * (lon * nextLat - nextLon * lat);
  }, 0);
  return Math.abs(sum) / 2;
}

/** A line or a rim under the pointer is meant before an area around it, and of two areas the smaller one. */
export function noteAt(
  drawn: readonly DrawnNote[],
  /** The ground under the pointer; null for the sky. */
  at: LonLat | null,
  pointer: ScreenPoint,
  toScreen: (lon: number, lat: number) => ScreenPoint | null,
  px: number = NOTE.HIT_PX,
): string | null {
  let rim: { readonly id: string; readonly d: number } | undefined;
  let inside: { readonly id: string; readonly size: number } | undefined;
  for (const { id, area, pts } of drawn) {
    const points = pts.map((each) => toScreen(...each));
    for (let i = 1; i < points.length; i++) {
      const [a, b] = [points[i - 1], points[i]];
      if (!a || !b) continue;
      const { d } = toSegment(pointer, a, b);
      if (d < (rim?.d ?? px)) rim = { id, d };
    }
    if (!area || !at || !isInRing(pts, ...at)) continue;
    const size = sizeOf(pts);
    if (!inside || size < inside.size) inside = { id, size };
  }
  return rim?.id ?? inside?.id ?? null;
}

/** After a tap: a second one on the same note lets it go, as does one beside all notes. */
export const nextSelected = (selected: string | null, hit: string | null): string | null =>
  hit === selected ? null : hit;
