// How a pan that ends in full motion runs out: a pointer that nobody holds goes on and slows down. Screen
// positions are CSS pixels. Pure.

export interface PointerSample {
  readonly x: number;
  readonly y: number;
  /** Milliseconds. */
  readonly t: number;
}

export interface Glide {
  x: number;
  y: number;
  /** Pixels a millisecond. */
  vx: number;
  vy: number;
  t: number;
}

/** The speed is taken over so much of the pan's end, and a finger that rested so long has stopped. */
const TRAIL_MS = 80;
const RESTED_MS = 60;
/** A step after a pause is no longer than this. */
const LONGEST_STEP_MS = 50;
/** What is left of the speed after 16 ms, and the speed that ends it. */
const KEPT_SHARE = 0.94;
const LEAST_SPEED = 0.02;

/** Adds a sample and forgets the old ones. */
export function leaveTrail(trail: PointerSample[], sample: PointerSample): void {
  trail.push(sample);
  while (trail[0] && sample.t - trail[0].t > TRAIL_MS) trail.shift();
}

export function glideFrom(trail: readonly PointerSample[], now: number): Glide | null {
  const first = trail[0];
  const last = trail.at(-1);
  if (!first || !last || now - last.t >= RESTED_MS || last.t <= first.t) return null;
  const ms = last.t - first.t;
  return { x: last.x, y: last.y, vx: (last.x - first.x) / ms, vy: (last.y - first.y) / ms, t: now };
}

/** Moves it on; false when it has run out. */
export function moveGlide(glide: Glide, now: number): boolean {
  const ms = Math.min(LONGEST_STEP_MS, Math.max(0, now - glide.t));
  glide.t = now;
  glide.x += glide.vx * ms;
  glide.y += glide.vy * ms;
  const kept = KEPT_SHARE ** (ms / 16);
  glide.vx *= kept;
  glide.vy *= kept;
  return Math.hypot(glide.vx, glide.vy) >= LEAST_SPEED;
}
