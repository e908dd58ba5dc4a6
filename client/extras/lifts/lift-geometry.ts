// All ropes and pylons in one geometry, and all stations in another.
import { BufferAttribute, BufferGeometry, type InterleavedBufferAttribute, Sphere } from 'three';
import { hasMoved } from '../../ground/draped/drawn-heights.ts';
import { stripGeometry, writeTriangles } from '../../ground/draped/strips.ts';
import { type LiftLine, POINT_SIZE } from './lift-lines.ts';

/** A line's own numbers, then its side, colour, width and whether it is a pylon's. */
const STRIDE = POINT_SIZE + 6;
/**
 * Each point is written twice, once for each side of the strip: 2 × 16 = 32 numbers.
 */
const POINT = 2 * STRIDE;
/**
 * The same numbers are read at three offsets, 0, 32 and 64, so each vertex sees the point before
 * it, its own and the next without further copies. The offsets must follow the order in which
 * `writeLift` writes.
 */
const ATTRIBUTES = {
  pPrev: [0, 3],
  hungPrev: [3, 4],
  asidePrev: [7, 3],
  position: [POINT, 3],
  hung: [POINT + 3, 4],
  aside: [POINT + 7, 3],
  side: [POINT + 10, 1],
  pcol: [POINT + 11, 3],
  aw: [POINT + 14, 2],
  pNext: [2 * POINT, 3],
  hungNext: [2 * POINT + 3, 4],
  asideNext: [2 * POINT + 7, 3],
} as const;

const PYLON_WIDTH = 1.1;

/** 0xRRGGBB as displayed. */
const channels = (color: number) =>
  [color >> 16, (color >> 8) & 255, color & 255].map((c) => c / 255);

export interface DrawnLift {
  readonly lines: readonly LiftLine[];
  readonly color: number;
  /** Times the layer's width. */
  readonly wmul: number;
}

const pointsOf = ({ points }: LiftLine) => points.length / POINT_SIZE;
/**
 * Two points more than the line has, for the repeated ends: a line of 21 points takes 23 × 32 =
 * 736 numbers.
 */
const numbersOf = ({ lines }: DrawnLift) =>
  lines.reduce((sum, line) => sum + (pointsOf(line) + 2) * POINT, 0);

/** In slices, one lift at least each. */
export function* liftGeometry(
  lifts: readonly DrawnLift[],
  isLate: () => boolean,
): Generator<void, BufferGeometry> {
  const size = lifts.reduce((sum, lift) => sum + numbersOf(lift), 0);
  const segments = lifts
    .flatMap(({ lines }) => lines)
    .reduce((sum, line) => sum + pointsOf(line) - 1, 0);
  const numbers = new Float32Array(size);
  // Two triangles, so six corners, for each stretch between neighbouring points.
  const index = new Uint32Array(6 * segments);
  if (isLate()) yield;
  let [at, corner] = [0, 0];
  for (const lift of lifts) {
    // Counted in vertices. Vertex 0 reads its own position one point further on, which skips the
    // repeated start and lands on the first real point.
    let first = at / STRIDE;
    for (const line of lift.lines) {
      const end = corner + 6 * (pointsOf(line) - 1);
      writeTriangles(index, corner, end, first);
      // Steps over the repeated ends too, so that no triangle joins one line to the next.
      first += 2 * (pointsOf(line) + 2);
      corner = end;
    }
    writeLift(lift, numbers, at);
    at += numbersOf(lift);
    if (isLate()) yield;
  }
  return stripGeometry(numbers, STRIDE, ATTRIBUTES).setIndex(new BufferAttribute(index, 1));
}

function writeLift({ lines, color, wmul }: DrawnLift, numbers: Float32Array, start: number): void {
  const rgb = channels(color);
  let at = start;
  for (const line of lines) {
    const last = pointsOf(line) - 1;
    const width = line.isPylon ? wmul * PYLON_WIDTH : wmul;
    for (let place = -1; place <= last + 1; place++) {
      // Places before the first and after the last point take the end itself, so that the ends
      // have neighbours to read. With two points, places -1 to 2 read points 0, 0, 1 and 1.
      const from = POINT_SIZE * Math.min(last, Math.max(0, place));
      for (let side = -1; side < 2; side += 2) {
        for (let n = 0; n < POINT_SIZE; n++) numbers[at++] = line.points[from + n] as number;
        numbers[at++] = side;
        for (let c = 0; c < 3; c++) numbers[at++] = rgb[c] as number;
        numbers[at++] = width;
        numbers[at++] = Number(line.isPylon);
      }
    }
  }
}

/**
 * Equal counts, line by line, mean that every number keeps its place and the index remains valid.
 */
const isAlike = (lift: DrawnLift, other: DrawnLift | undefined) =>
  lift.lines.length === other?.lines.length &&
  lift.lines.every(({ points }, i) => points.length === other.lines[i]?.points.length);

/** Writes those lifts anew that changed in place. False when others are drawn, or one has more points or fewer. */
export function patchLifts(
  geometry: BufferGeometry,
  drawn: readonly DrawnLift[],
  lifts: readonly DrawnLift[],
): boolean {
  // Checked for all lifts before anything is written, so a refusal leaves the geometry untouched.
  if (lifts.length !== drawn.length || !lifts.every((lift, i) => isAlike(lift, drawn[i]))) {
    return false;
  }
  // All attributes look into this one buffer, so it is enough to mark it once.
  const { data } = geometry.getAttribute('position') as InterleavedBufferAttribute;
  let [from, to] = [Number.POSITIVE_INFINITY, 0];
  let at = 0;
  for (const [i, lift] of lifts.entries()) {
    const { lines, color, wmul } = drawn[i] as DrawnLift;
    const end = at + numbersOf(lift);
    // Another `lines` array counts as a change even with equal numbers. `drawn` must be in the
    // order in which the geometry was written, as `at` is only counted up from it.
    if (lift.lines !== lines || lift.color !== color || lift.wmul !== wmul) {
      writeLift(lift, data.array as Float32Array, at);
      from = Math.min(from, at);
      // One range spans from the first changed lift to the last: if the first and the third
      // change, the second is uploaded again as well.
      to = end;
    }
    at = end;
  }
  // One range: while nothing is drawn, nothing clears them.
  for (const { start, count } of data.updateRanges) {
    from = Math.min(from, start);
    to = Math.max(to, start + count);
  }
  data.clearUpdateRanges();
  data.addUpdateRange(from, to - from);
  data.needsUpdate = true;
  return true;
}

export interface StationSign {
  /** World metres, the height not exaggerated. */
  readonly x: number;
  readonly y: number;
  readonly z: number;
  readonly kind: 'valley' | 'mountain' | 'star';
  readonly color: number;
  /** Metres that a rope hangs there above the ground; 0 for stations on the ground. */
  readonly ropeM: number;
}

/**
 * The place in this list is the number that the shader gets: 0, 1 or 2.
 */
const KINDS = ['valley', 'mountain', 'star'] as const;
const ROPE_LIFT = 0.35;
const GROUND_LIFT = 0.3;

/**
 * A missing `b` already fails at `x`, so the later lines can read it. Heights have a tolerance
 * through `hasMoved`, while place, kind and colour must match exactly.
 */
export const isSameSign = (a: StationSign, b: StationSign | undefined) =>
  a.x === b?.x &&
  a.z === b.z &&
  a.kind === b.kind &&
  a.color === b.color &&
  !hasMoved(b.y, a.y) &&
  !hasMoved(b.ropeM, a.ropeM);

/**
 * Here `hung` has the order of a rope's point: share of the least height, share of the least sag,
 * true sag, true height. Stations have no sag, and a `ropeM` of 0 selects the lift for those on
 * the ground.
 */
export function stationGeometry(signs: readonly StationSign[]): BufferGeometry {
  const attribute = (size: number, of: (sign: StationSign) => number[]) =>
    new BufferAttribute(new Float32Array(signs.flatMap(of)), size);
  const geometry = new BufferGeometry()
    .setAttribute(
      'position',
      attribute(3, ({ x, y, z }) => [x, y, z]),
    )
    .setAttribute(
      'hung',
      attribute(4, ({ ropeM }) => [ropeM ? ROPE_LIFT : GROUND_LIFT, 0, 0, ropeM]),
    )
    .setAttribute(
      'kind',
      attribute(1, ({ kind }) => [KINDS.indexOf(kind)]),
    )
    .setAttribute(
      'pcol',
      attribute(3, ({ color }) => channels(color)),
    );
  // Set by hand, so three doesn't work one out from the positions.
  geometry.boundingSphere = new Sphere();
  return geometry;
}
