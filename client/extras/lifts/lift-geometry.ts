// All ropes and pylons in one geometry, and all stations in another.
import { BufferAttribute, BufferGeometry, Sphere } from 'three';
import { stripGeometry, writeTriangles } from '../../ground/draped/strips.ts';
import { type LiftLine, POINT_SIZE } from './lift-lines.ts';

/** A line's own numbers, then its side, colour, width and whether it is a pylon's. */
const STRIDE = POINT_SIZE + 6;
const POINT = 2 * STRIDE;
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

/** In slices, one lift at least each. */
export function* liftGeometry(
  lifts: readonly DrawnLift[],
  isLate: () => boolean,
): Generator<void, BufferGeometry> {
  let [points, segments] = [0, 0];
  for (const line of lifts.flatMap(({ lines }) => lines)) {
    points += pointsOf(line) + 2;
    segments += pointsOf(line) - 1;
  }
  const numbers = new Float32Array(points * POINT);
  const index = new Uint32Array(6 * segments);
  let [at, corner] = [0, 0];
  for (const { lines, color, wmul } of lifts) {
    const rgb = channels(color);
    for (const line of lines) {
      const last = pointsOf(line) - 1;
      writeTriangles(index, corner, corner + 6 * last, at / STRIDE);
      corner += 6 * last;
      const width = line.isPylon ? wmul * PYLON_WIDTH : wmul;
      for (let place = -1; place <= last + 1; place++) {
        const from = POINT_SIZE * Math.min(last, Math.max(0, place));
        for (const side of [-1, 1]) {
          for (let n = 0; n < POINT_SIZE; n++) numbers[at++] = line.points[from + n] as number;
          numbers[at++] = side;
          for (let c = 0; c < 3; c++) numbers[at++] = rgb[c] as number;
          numbers[at++] = width;
          numbers[at++] = Number(line.isPylon);
        }
      }
    }
    if (isLate()) yield;
  }
  return stripGeometry(numbers, STRIDE, ATTRIBUTES).setIndex(new BufferAttribute(index, 1));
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

const KINDS = ['valley', 'mountain', 'star'] as const;
const ROPE_LIFT = 0.35;
const GROUND_LIFT = 0.3;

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
  geometry.boundingSphere = new Sphere();
  return geometry;
}
