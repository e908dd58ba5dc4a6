// Which drawn lines lie near a point of the screen.
import { type PerspectiveCamera, Vector3 } from 'three';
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
}

/** How far above the ground a rope may hang, and how many pixels it is raised from afar. */
const MOST_ROPE_M = 150;
const MOST_LIFT_PX = 9;
const SIGHT_SAMPLES = 48;

const ray = new Vector3();
const matrix = new Float64Array(16);

/** The square of a point's distance to a line between two others. */
function squaredDistance(
  px: number,
  py: number,
  ax: number,
  ay: number,
  bx: number,
  by: number,
): number {
  const dx = bx - ax;
  const dy = by - ay;
  const size = dx * dx + dy * dy;
  const t = size ? Math.min(1, Math.max(0, ((px - ax) * dx + (py - ay) * dy) / size)) : 0;
  const offX = px - ax - t * dx;
  const offY = py - ay - t * dy;
  return offX * offX + offY * offY;
}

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
  let lastX = 0;
  let lastY = 0;
  let hasLast = false;
  function measure(wx: number, wy: number, wz: number): void {
    const w = m![3]! * wx + m![7]! * wy + m![11]! * wz + m![15]!;
    const depth = m![2]! * wx + m![6]! * wy + m![10]! * wz + m![14]!;
    if (!(w > 0 && depth <= w)) {
      hasLast = false;
      return;
    }
    const sx = ((m![0]! * wx + m![4]! * wy + m![8]! * wz + m![12]!) / w + 1) * 0.5 * width;
    const sy = (1 - (m![1]! * wx + m![5]! * wy + m![9]! * wz + m![13]!) / w) * 0.5 * height;
    const square = squaredDistance(x, y, hasLast ? lastX : sx, hasLast ? lastY : sy, sx, sy);
    if (square < nearest) nearest = square;
    lastX = sx;
    lastY = sy;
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
    if (nearest <= radius * radius) found.push({ index, dist: Math.sqrt(nearest) });
  }
  return found.sort((a, b) => a.dist - b.dist);
}

/** Whether the terrain stands before the middle of a line. What runs underground is seen through it. */
export function isHidden(
  { x, z, h, chord }: DrapedPolyState,
  rope: DrawnPath | null,
  { camera, exag }: ScreenView,
  ground: Pick<GroundQuestions, 'sightHeightAt'>,
): boolean {
  if (chord || !x || !z) return false;
  const middle = (rope ? rope.length / 3 : x.length) >> 1;
  const [tx, ty, tz] = rope
    ? [rope[3 * middle], rope[3 * middle + 1], rope[3 * middle + 2]]
    : [x[middle], (h[middle] as number) * exag, z[middle]];
  if (tx === undefined || ty === undefined || tz === undefined || Number.isNaN(ty)) return false;
  return lineBlocked(camera.position, tx, ty, tz, exag, ground, SIGHT_SAMPLES).blocked;
}
