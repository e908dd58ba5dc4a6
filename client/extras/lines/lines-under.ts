// Which drawn lines lie near a point of the screen.
import { type PerspectiveCamera, Vector3, type Vector3Like } from 'three';
import { nearestShare } from '../../geo/segment.ts';
import type { DrapedPolyState } from '../../ground/draped-line.ts';
import type { GroundQuestions } from '../../ground/ground-questions.ts';
import { cameraPV, lineBlocked } from '../../ground/readouts/line-of-sight.ts';

/** World coordinates as drawn, in threes. */
export type DrawnPath = ArrayLike<number>;

export interface ScreenView {
  readonly camera: PerspectiveCamera;
  /** CSS pixels. */
  readonly width: number;
  readonly height: number;
  readonly exag: number;
  /** What lines on the ground are drawn above it by, in metres, and in metres a metre of distance. */
  readonly liftBase: number;
  readonly liftDist: number;
}

export interface NearLine {
  readonly index: number;
  /** CSS pixels. */
  readonly dist: number;
  /** Where it is nearest, in world coordinates as drawn. */
  readonly at: Vector3Like;
}

/** How far above the ground a rope may hang, and how many pixels it is raised from afar. */
const MOST_ROPE_M = 150;
const MOST_LIFT_PX = 9;
const SIGHT_SAMPLES = 48;

const ray = new Vector3();
const matrix = new Float64Array(16);

/** A point of a line: in the world, on the screen, and how deep in the picture it lies. */
interface Seen {
  x: number;
  y: number;
  z: number;
  sx: number;
  sy: number;
  w: number;
}
const seen = (): Seen => ({ x: 0, y: 0, z: 0, sx: 0, sy: 0, w: 1 });

/** The nearest first. `ropeOf` answers where a line is drawn that does not lie on the ground. */
export function linesUnder(
  lines: readonly DrapedPolyState[],
  ropeOf: (index: number) => DrawnPath | null,
  view: ScreenView,
  x: number,
  y: number,
  radius: number,
): NearLine[] {
  const { camera, width, height, exag, liftBase, liftDist } = view;
  const eye = camera.position;
  const m = cameraPV(camera, matrix);
  if (!m) return [];
  ray.set((2 * x) / width - 1, 1 - (2 * y) / height, 0.5).unproject(camera);
  ray.sub(eye).normalize();
  const pixelAngle = 2 / ((camera.projectionMatrix.elements[5] as number) * height);

  /** Whether the ray through the point passes the box around a line, grown by what the radius covers there. */
  function mayBeNear({ _bbox: box }: DrapedPolyState): boolean {
    if (!box || !Number.isFinite(box[2])) return true;
    const top = box[3] * exag + MOST_ROPE_M;
    const bottom = box[2] * exag;
    const farX = Math.max(Math.abs(box[0] - eye.x), Math.abs(box[1] - eye.x));
    const farY = Math.max(Math.abs(bottom - eye.y), Math.abs(top - eye.y));
    const farZ = Math.max(Math.abs(box[4] - eye.z), Math.abs(box[5] - eye.z));
    const far = Math.sqrt(farX * farX + farY * farY + farZ * farZ);
    const grown = liftBase + far * (liftDist + (radius + MOST_LIFT_PX) * pixelAngle);
    // Where along the ray it is between each two sides.
    const x0 = (box[0] - grown - eye.x) / ray.x;
    const x1 = (box[1] + grown - eye.x) / ray.x;
    const y0 = (bottom - grown - eye.y) / ray.y;
    const y1 = (top + grown - eye.y) / ray.y;
    const z0 = (box[4] - grown - eye.z) / ray.z;
    const z1 = (box[5] + grown - eye.z) / ray.z;
    const enters = Math.max(Math.min(x0, x1), Math.min(y0, y1), Math.min(z0, z1), 0);
    return enters <= Math.min(Math.max(x0, x1), Math.max(y0, y1), Math.max(z0, z1));
  }

  /** A square of pixels. */
  let nearest = Infinity;
  const at = { x: 0, y: 0, z: 0 };
  let last = seen();
  let next = seen();
  let hasLast = false;
  function measure(wx: number, wy: number, wz: number): void {
    const w = m![3]! * wx + m![7]! * wy + m![11]! * wz + m![15]!;
    const depth = m![2]! * wx + m![6]! * wy + m![10]! * wz + m![14]!;
    if (!(w > 0 && depth <= w)) {
      hasLast = false;
      return;
    }
    next.x = wx;
    next.y = wy;
    next.z = wz;
    next.w = w;
    next.sx = ((m![0]! * wx + m![4]! * wy + m![8]! * wz + m![12]!) / w + 1) * 0.5 * width;
    next.sy = (1 - (m![1]! * wx + m![5]! * wy + m![9]! * wz + m![13]!) / w) * 0.5 * height;
    const from = hasLast ? last : next;
    const share = nearestShare(x, y, from.sx, from.sy, next.sx, next.sy);
    const offX = x - from.sx - share * (next.sx - from.sx);
    const offY = y - from.sy - share * (next.sy - from.sy);
    const square = offX * offX + offY * offY;
    if (square < nearest) {
      nearest = square;
      // The far half of a stretch takes less of the screen than the near one.
      const way = (share * from.w) / (share * from.w + (1 - share) * w);
      at.x = from.x + way * (wx - from.x);
      at.y = from.y + way * (wy - from.y);
      at.z = from.z + way * (wz - from.z);
    }
    [last, next] = [next, last];
    hasLast = true;
  }

  const found: NearLine[] = [];
  for (let index = 0; index < lines.length; index++) {
    const line = lines[index] as DrapedPolyState;
    if (!mayBeNear(line)) continue;
    nearest = Infinity;
    hasLast = false;
    const rope = ropeOf(index);
    if (rope) {
      for (let i = 0; i < rope.length; i += 3) measure(rope[i]!, rope[i + 1]!, rope[i + 2]!);
    } else if (line.x && line.z && line.hd) {
      for (let i = 0; i < line.x.length; i++) {
        const wx = line.x[i]!;
        const wy = line.hd[i]! * exag;
        const wz = line.z[i]!;
        const distM = Math.sqrt((wx - eye.x) ** 2 + (wy - eye.y) ** 2 + (wz - eye.z) ** 2);
        measure(wx, wy + liftBase + liftDist * distM, wz);
      }
    }
    if (nearest <= radius * radius) found.push({ index, dist: Math.sqrt(nearest), at: { ...at } });
  }
  return found.sort((a, b) => a.dist - b.dist);
}

/** Whether the terrain stands before a point of a line. What runs underground is seen through it. */
export const isHidden = (
  { chord }: DrapedPolyState,
  { x, y, z }: Vector3Like,
  { camera, exag }: ScreenView,
  ground: Pick<GroundQuestions, 'sightHeightAt'>,
): boolean => !chord && lineBlocked(camera.position, x, y, z, exag, ground, SIGHT_SAMPLES).blocked;
