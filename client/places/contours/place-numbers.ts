// Decides which contour numbers a frame shows, where they lie on the screen and how strongly. Who stood there
// in the last frame comes first, so that numbers don't take turns.
import { type PerspectiveCamera, Vector3 } from 'three';
import type { ScreenBox } from '../../map/ports/glass.ts';
import { overlaps } from '../labels/room.ts';
import type { ContourAnchor, DrawnNumber } from './number-state.ts';
import { type Pose, readingAngle, type Stillness, stabilizePose } from './pose.ts';

/** Least cosine between the ground's normal and the way to the camera. */
const FACE_MIN = 0.12;
/** How short a step along the line may look, of the CSS pixels that it would take seen from above. */
const SHORTEST_PX = 7;
const STEEPEST = Math.PI / 4;
const MARGIN_PX = 5;
const LEAST_SIGHT = 0.5;
/** Opacity below which nothing is drawn. */
const FAINT = 0.01;

/** What one frame holds fixed. Sizes are CSS pixels. */
export interface NumberFrame {
  readonly camera: PerspectiveCamera;
  readonly w: number;
  readonly h: number;
  /** Device pixels a CSS pixel. */
  readonly ratio: number;
  readonly exag: number;
  /** Ground metres of the step by which a line's direction is measured. */
  readonly stepM: number;
  /** By how much an opacity may change. */
  readonly fade: number;
  readonly still: Stillness;
  /** Between two numbers. */
  readonly apartPx: number;
  readonly insetTop: number;
  readonly insetBottom: number;
  readonly taken: readonly ScreenBox[];
  halfWidth(levelM: number): number;
  /** How well the anchor is seen past the ground, 0 to 1. */
  sightOf(anchor: ContourAnchor): number;
}

export interface PlacedNumbers {
  readonly numbers: readonly DrawnNumber[];
  /** One of them has not reached its opacity. */
  readonly isFading: boolean;
}

interface Candidate {
  readonly anchor: ContourAnchor;
  readonly last: DrawnNumber | null;
}

/** `mem` holds the last frame's numbers. Of the same level and nearer than `cellM` to an anchor, one goes on. */
export function placeNumbers(
  anchors: readonly ContourAnchor[],
  mem: readonly DrawnNumber[],
  cellM: number,
  frame: NumberFrame,
): PlacedNumbers {
  const room = new Room(frame);
  const numbers: DrawnNumber[] = [];
  let isFading = false;
  for (const candidate of inOrder(anchors, mem, cellM)) {
    const number = showAnchor(candidate, frame, room);
    if (!number) continue;
    if (number.a !== Number(number.won)) isFading = true;
    if (number.a > FAINT) numbers.push(number);
  }
  for (const last of mem) {
    if (last.used || last.a <= frame.fade) continue;
    const seen = project(last, frame);
    if (!seen) continue;
    numbers.push(shownAt(last, last, seen.pose, false, frame));
    isFading = true;
  }
  return { numbers, isFading };
}

function inOrder(
  anchors: readonly ContourAnchor[],
  mem: readonly DrawnNumber[],
  cellM: number,
): Candidate[] {
  const candidates = anchors.map((anchor) => {
    const last = nearestOf(mem, anchor, cellM);
    if (last) last.used = true;
    return { anchor, last };
  });
  const hadWon = ({ last }: Candidate) => Number(last?.won ?? false);
  return candidates.sort((a, b) => hadWon(b) - hadWon(a) || b.anchor.rank - a.anchor.rank);
}

function nearestOf(
  mem: readonly DrawnNumber[],
  { x, z, v }: ContourAnchor,
  withinM: number,
): DrawnNumber | null {
  let nearest: DrawnNumber | null = null;
  let leastM = withinM;
  for (const number of mem) {
    if (number.used || number.v !== v) continue;
    const offM = Math.hypot(number.x - x, number.z - z);
    if (offM < leastM) [nearest, leastM] = [number, offM];
  }
  return nearest;
}

/** Null for a number that neither shows nor fades. */
function showAnchor(
  { anchor, last }: Candidate,
  frame: NumberFrame,
  room: Room,
): DrawnNumber | null {
  const { fade } = frame;
  const before = last?.a ?? 0;
  const isLeaving = before > fade;
  const facesCamera = facing(anchor, frame) >= FACE_MIN;
  if (!facesCamera && !isLeaving) return null;
  const seen = project(anchor, frame);
  if (!seen) return isLeaving ? shownAt(anchor, last, null, false, frame) : null;
  const won = facesCamera && room.take(anchor, seen);
  return won || isLeaving ? shownAt(anchor, last, seen.pose, won, frame) : null;
}

function shownAt(
  { x, z, v, tx, tz }: Pick<ContourAnchor, 'x' | 'z' | 'v' | 'tx' | 'tz'>,
  last: DrawnNumber | null,
  pose: Pose | null,
  won: boolean,
  { fade, still, ratio }: NumberFrame,
): DrawnNumber {
  const before = last?.a ?? 0;
  return {
    x,
    z,
    v,
    tx,
    tz,
    a: won ? Math.min(1, before + fade) : Math.max(0, before - fade),
    won,
    pose: pose && stabilizePose(pose, last?.pose, still, ratio),
    used: false,
  };
}

/** The room that is left on the screen, which each number takes a part of. */
class Room {
  readonly #frame: NumberFrame;
  readonly #boxes: ScreenBox[];
  readonly #numbers: Pose[] = [];

  constructor(frame: NumberFrame) {
    this.#frame = frame;
    this.#boxes = [...frame.taken];
  }

  /** False where the number finds no room or can't be read. */
  take(anchor: ContourAnchor, { pose, stepPx }: Projected): boolean {
    const { apartPx, sightOf, halfWidth } = this.#frame;
    const isNear = ({ sx, sy }: Pose) => Math.hypot(pose.sx - sx, pose.sy - sy) < apartPx;
    if (this.#numbers.some(isNear)) return false;
    if (stepPx < SHORTEST_PX || Math.abs(pose.angle) > STEEPEST) return false;
    const box = boxOf(pose, halfWidth(anchor.v));
    if (!this.#isInside(box) || this.#boxes.some((other) => overlaps(box, other))) return false;
    if (sightOf(anchor) < LEAST_SIGHT) return false;
    this.#boxes.push(box);
    this.#numbers.push(pose);
    return true;
  }

  /** The window's left and right edges may cut a number. */
  #isInside([left, top, right, bottom]: ScreenBox): boolean {
    const { w, h, insetTop, insetBottom } = this.#frame;
    const isBetween = top >= insetTop + MARGIN_PX && bottom <= h - insetBottom - MARGIN_PX;
    return isBetween && right >= 0 && left <= w;
  }
}

/** Cosine between the normal of the ground, as exaggerated, and the way to the camera. */
function facing({ x, z, v, gx, gz }: ContourAnchor, { camera, exag }: NumberFrame): number {
  const eye = camera.position;
  const [nx, nz] = [-gx * exag, -gz * exag];
  const [cx, cy, cz] = [eye.x - x, eye.y - v * exag, eye.z - z];
  return (nx * cx + cy + nz * cz) / (Math.hypot(nx, 1, nz) * Math.hypot(cx, cy, cz));
}

interface Projected {
  readonly pose: Pose;
  /** CSS pixels that the step along the line takes up. */
  readonly stepPx: number;
}

const point = new Vector3();
const beside = new Vector3();

/** Null outside the range of depths that is drawn. */
function project(
  { x, z, v, tx, tz }: Pick<ContourAnchor, 'x' | 'z' | 'v' | 'tx' | 'tz'>,
  { camera, w, h, exag, stepM }: NumberFrame,
): Projected | null {
  point.set(x, v * exag, z).project(camera);
  if (!(Math.abs(point.z) <= 1)) return null;
  beside.set(x + tx * stepM, v * exag, z + tz * stepM).project(camera);
  const right = ((beside.x - point.x) * w) / 2;
  const down = ((point.y - beside.y) * h) / 2;
  const [sx, sy] = [((point.x + 1) * w) / 2, ((1 - point.y) * h) / 2];
  return {
    pose: { sx, sy, angle: readingAngle(right, down) },
    stepPx: Math.hypot(right, down),
  };
}

function boxOf({ sx, sy, angle }: Pose, halfWidth: number): ScreenBox {
  const [cos, sin] = [Math.cos(angle), Math.abs(Math.sin(angle))];
  const across = halfWidth * cos + 5 * sin + 7;
  const down = halfWidth * sin + 5 * cos + 7;
  return [sx - across, sy - down, sx + across, sy + down];
}
