// Leads the brush over the ground after the pointer. Where the pointer has slipped over a crest, onto ground far
// behind it, the brush does not jump there: it walks on over what can be seen. Pure, given the ground.
import { apart } from '../../geo/segment.ts';
import type { GroundPoint } from '../map/drawn-ground.ts';
import type { BrushGround } from './brush-ground.ts';

export interface BrushStroke {
  /** Metres, the same for the whole stroke. */
  readonly radius: number;
  readonly pts: GroundPoint[];
  dot: GroundPoint;
  /** Metres walked. */
  length: number;
  /** How often the brush was kept from jumping. */
  guarded: number;
}

/** A step as it is added to the path; `walked` metres at its end. */
export type Stamp = (from: GroundPoint, to: GroundPoint, walked: number) => void;

const STEPS = 10;
const DIRECTIONS = 12;
/** Pixels that a step must come nearer to the pointer. */
const NEARER_PX = 0.75;
/** A hit farther than this share of the radius may be on other ground. */
const FAR = 0.6;
/** Metres of a ridge or a gully between the brush and the hit, and as a share of their distance. */
const RIDGE = { leastM: 12, share: 0.35 };
const SAMPLES = 7;

export const beginStroke = (at: GroundPoint, radius: number): BrushStroke => ({
  radius,
  pts: [at],
  dot: at,
  length: 0,
  guarded: 0,
});

function put(stroke: BrushStroke, at: GroundPoint, stamp: Stamp, leastM: number): void {
  stroke.dot = at;
  const last = stroke.pts[stroke.pts.length - 1];
  const stepM = apart(last, at);
  if (stepM < leastM) return;
  stroke.length += stepM;
  stamp(last, at, stroke.length);
  stroke.pts.push(at);
}

/** Whether a ridge or a gully lies between two places. */
function isBeyond({ heightAt }: BrushGround, from: GroundPoint, to: GroundPoint): boolean {
  const [h0, h1] = [heightAt(...from), heightAt(...to)];
  if (!Number.isFinite(h0 + h1)) return false;
  let most = 0;
  for (let i = 1; i <= SAMPLES; i++) {
    const t = i / (SAMPLES + 1);
    const height = heightAt(from[0] + t * (to[0] - from[0]), from[1] + t * (to[1] - from[1]));
    if (Number.isFinite(height)) most = Math.max(most, Math.abs(height - h0 - t * (h1 - h0)));
  }
  return most > Math.max(RIDGE.leastM, RIDGE.share * apart(from, to));
}

/** Whether the ground under the pointer is what the pointer's move should have led to. */
function isDoubtful(
  stroke: BrushStroke,
  hit: GroundPoint,
  [px, py]: readonly [number, number],
  ground: BrushGround,
): boolean {
  const { dot, radius } = stroke;
  if (apart(hit, dot) <= FAR * radius) return false;
  const { toGround } = ground.local(dot);
  const from = ground.toScreen(dot);
  if (toGround && from) {
    const [dx, dz] = toGround(px - from[0], py - from[1]);
    const missM = Math.hypot(hit[0] - dot[0] - dx, hit[1] - dot[1] - dz);
    if (missM > Math.max(radius, 1.5 * Math.hypot(dx, dz))) return true;
  }
  return isBeyond(ground, dot, hit);
}

/** The pointer has moved to a point of the window. */
export function moveStroke(
  stroke: BrushStroke,
  pointer: readonly [x: number, y: number],
  ground: BrushGround,
  stamp: Stamp,
): void {
  const { radius } = stroke;
  const leastM = Math.max(3, radius / 8);
  const hit = ground.pick(...pointer);
  if (hit && apart(hit, stroke.dot) < 1) return;
  if (hit && !isDoubtful(stroke, hit, pointer, ground)) {
    put(stroke, hit, stamp, leastM);
    return;
  }
  stroke.guarded++;
  const stepM = Math.max(4, radius / 4);
  const awayPx = (at: GroundPoint) => {
    const shown = ground.toScreen(at);
    return shown ? Math.hypot(shown[0] - pointer[0], shown[1] - pointer[1]) : Infinity;
  };
  let bestPx = awayPx(stroke.dot);
  for (let step = 0; step < STEPS; step++) {
    const [x, z] = stroke.dot;
    let next: GroundPoint | null = null;
    for (let k = 0; k < DIRECTIONS; k++) {
      const angle = (2 * Math.PI * k) / DIRECTIONS;
      const at: GroundPoint = [x + stepM * Math.cos(angle), z + stepM * Math.sin(angle)];
      const px = awayPx(at);
      if (px >= bestPx - NEARER_PX || ground.isHidden(at)) continue;
      next = at;
      bestPx = px;
    }
    if (!next) return;
    put(stroke, next, stamp, leastM);
  }
}

/** False for a mere dab. */
export function endStroke(stroke: BrushStroke): boolean {
  put(stroke, stroke.dot, () => {}, 0.5);
  return stroke.length > Math.max(20, stroke.radius / 2);
}
