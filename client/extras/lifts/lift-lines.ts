// The lines that a lift is drawn with: its ropes, pylons and cross-beams. Pure.
import { type Rope, type Support, topOf } from './rope.ts';

/**
 * Numbers a point: x, height, z; how much of the least height and of the least sag on the screen it takes part in,
 * the true sag and the true height above the ground; the way to the side, east and south, and how far to the side
 * it truly lies.
 */
export const POINT_SIZE = 10;

export interface LiftLine {
  readonly isPylon: boolean;
  readonly points: Float32Array;
}

/** A pylon's beam reaches this many times as far to the side as the rope it carries. */
const BEAM = 1.6;
const STATION_LIFT = 0.35;

type Side = readonly [x: number, z: number];

/** To the left of the way from one point to another. */
function leftOf(dx: number, dz: number): Side {
  const size = Math.hypot(dx, dz) || 1;
  return [-dz / size, dx / size];
}

interface Centre {
  readonly points: readonly (readonly number[])[];
  readonly sides: readonly Side[];
  /** Where along the line each support stands. */
  readonly supportAt: ReadonlyMap<Support, number>;
}

function centreOf({ spans }: Rope): Centre {
  const points: number[][] = [];
  const supportAt = new Map<Support, number>();
  const liftOf = ({ isStation }: Support) => (isStation ? STATION_LIFT : 1);
  for (const { from, to, sagM, x, z } of spans) {
    const count = x.length - 1;
    const mix = (of: (support: Support) => number, t: number) => of(from) + t * (of(to) - of(from));
    if (!points.length) supportAt.set(from, 0);
    for (let i = points.length ? 1 : 0; i <= count; i++) {
      const t = i / count;
      const sag = 4 * t * (1 - t);
      points.push([
        x[i] as number,
        mix(topOf, t) - sagM * sag,
        z[i] as number,
        mix(liftOf, t),
        sag,
        sagM,
        mix((support) => support.heightM, t),
      ]);
    }
    supportAt.set(to, points.length - 1);
  }
  const sides = points.map((_, i) => {
    const before = points[Math.max(0, i - 1)] as number[];
    const after = points[Math.min(points.length - 1, i + 1)] as number[];
    return leftOf(
      (after[0] as number) - (before[0] as number),
      (after[2] as number) - (before[2] as number),
    );
  });
  return { points, sides, supportAt };
}

export function linesOfLift(rope: Rope): LiftLine[] {
  const { supports, halfGapM } = rope;
  const { points, sides, supportAt } = centreOf(rope);
  const ropes = (halfGapM ? [-1, 1] : [0]).map((hand): LiftLine => {
    const list = new Float32Array(points.length * POINT_SIZE);
    for (const [i, [x = 0, height = 0, z = 0, ...hung]] of points.entries()) {
      const [sx, sz] = (sides[i] as Side).map((part) => part * hand) as [number, number];
      const place = [x + sx * halfGapM, height, z + sz * halfGapM];
      list.set([...place, ...hung, sx, sz, halfGapM], i * POINT_SIZE);
    }
    return { isPylon: false, points: list };
  });
  const pylons = supports
    .filter(({ isStation }) => !isStation)
    .flatMap((support): LiftLine[] => {
      const { x, z, groundM, heightM } = support;
      const top = topOf(support);
      const hung = [1, 0, 0, heightM];
      const stem = [x, groundM, z, 0, 0, 0, 0, 0, 0, 0, x, top, z, ...hung, 0, 0, 0];
      const lines = [stem];
      if (halfGapM) {
        const side = sides[supportAt.get(support) as number] as Side;
        const end = (reach: number) => {
          const [sx, sz] = [side[0] * reach, side[1] * reach];
          return [x + sx * halfGapM, top, z + sz * halfGapM, ...hung, sx, sz, halfGapM];
        };
        lines.push([...end(-BEAM), ...end(BEAM)]);
      }
      return lines.map((line) => ({ isPylon: true, points: new Float32Array(line) }));
    });
  return [...ropes, ...pylons];
}
