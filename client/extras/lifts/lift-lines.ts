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

/** The middle between the ropes: how far to the side they lie is not in it yet, only the way there. */
interface Centre {
  readonly points: Float32Array;
  /** Where along the line each support stands. */
  readonly supportAt: ReadonlyMap<Support, number>;
}

const liftOf = ({ isStation }: Support) => (isStation ? STATION_LIFT : 1);

function centreOf({ spans }: Rope): Centre {
  const count = spans.reduce((sum, { x }) => sum + x.length - 1, 1);
  const points = new Float32Array(count * POINT_SIZE);
  const supportAt = new Map<Support, number>();
  let first = 0;
  for (const { from, to, sagM, x, z } of spans) {
    const steps = x.length - 1;
    const [topM, lift] = [topOf(from), liftOf(from)];
    const [riseM, liftStep] = [topOf(to) - topM, liftOf(to) - lift];
    if (!first) supportAt.set(from, 0);
    for (let i = first ? 1 : 0; i <= steps; i++) {
      const t = i / steps;
      const sag = 4 * t * (1 - t);
      const at = (first + i) * POINT_SIZE;
      points[at] = x[i] as number;
      points[at + 1] = topM + t * riseM - sagM * sag;
      points[at + 2] = z[i] as number;
      points[at + 3] = lift + t * liftStep;
      points[at + 4] = sag;
      points[at + 5] = sagM;
      points[at + 6] = from.heightM + t * (to.heightM - from.heightM);
    }
    first += steps;
    supportAt.set(to, first);
  }
  for (let i = 0; i < count; i++) {
    const [before, after] = [Math.max(0, i - 1), Math.min(count - 1, i + 1)];
    writeAside(points, before * POINT_SIZE, after * POINT_SIZE, i * POINT_SIZE + 7);
  }
  return { points, supportAt };
}

/** Writes the way to the side of the one between two points. */
function writeAside(points: Float32Array, from: number, to: number, into: number): void {
  const dx = (points[to] as number) - (points[from] as number);
  const dz = (points[to + 2] as number) - (points[from + 2] as number);
  const size = Math.sqrt(dx * dx + dz * dz) || 1;
  points[into] = -dz / size;
  points[into + 1] = dx / size;
}

/** `hand`: -1 and 1 for the ropes on either side, 0 for one in the middle. */
function ropeBeside(centre: Float32Array, hand: number, gapM: number): Float32Array {
  const points = centre.slice();
  for (let at = 0; at < points.length; at += POINT_SIZE) {
    const sx = (points[at + 7] as number) * hand;
    const sz = (points[at + 8] as number) * hand;
    points[at] = (centre[at] as number) + sx * gapM;
    points[at + 2] = (centre[at + 2] as number) + sz * gapM;
    points[at + 7] = sx;
    points[at + 8] = sz;
    points[at + 9] = gapM;
  }
  return points;
}

export function linesOfLift(rope: Rope): LiftLine[] {
  const { supports, halfGapM } = rope;
  const { points, supportAt } = centreOf(rope);
  const ropes = (halfGapM ? [-1, 1] : [0]).map(
    (hand): LiftLine => ({ isPylon: false, points: ropeBeside(points, hand, halfGapM) }),
  );
  const pylons = supports
    .filter(({ isStation }) => !isStation)
    .flatMap((support): LiftLine[] => {
      const { x, z, groundM, heightM } = support;
      const top = topOf(support);
      const hung = [1, 0, 0, heightM];
      const stem = [x, groundM, z, 0, 0, 0, 0, 0, 0, 0, x, top, z, ...hung, 0, 0, 0];
      const lines = [stem];
      if (halfGapM) {
        const at = (supportAt.get(support) as number) * POINT_SIZE;
        const end = (reach: number) => {
          const sx = (points[at + 7] as number) * reach;
          const sz = (points[at + 8] as number) * reach;
          return [x + sx * halfGapM, top, z + sz * halfGapM, ...hung, sx, sz, halfGapM];
        };
        lines.push([...end(-BEAM), ...end(BEAM)]);
      }
      return lines.map((line) => ({ isPylon: true, points: new Float32Array(line) }));
    });
  return [...ropes, ...pylons];
}
