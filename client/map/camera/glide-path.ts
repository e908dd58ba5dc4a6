// How a drag that ends in full motion runs out: the ground goes on at the speed that it had under the
// finger, and slows down. In metres of ground, since near the horizon a pixel is many kilometres. Pure.

/** How far the drag has moved the map until then; metres east and south, and milliseconds. */
export interface DragSample {
  readonly x: number;
  readonly z: number;
  readonly t: number;
}

export interface Glide {
  /** Metres a millisecond. */
  vx: number;
  vz: number;
  t: number;
}

/** The speed is taken over so much of the drag's end, and a finger that rested so long has stopped. */
const TRAIL_MS = 80;
const RESTED_MS = 60;
/** Of a finger that slows down, or comes down from far ground, this last part counts. */
const LAST_MS = 35;
/** A step after a pause is no longer than this. */
const LONGEST_STEP_MS = 50;
/** What is left of the speed after 16 ms. */
const KEPT_SHARE = 0.94;
/** View distances a millisecond: a glide that starts faster would lose the place, a slower one is over. */
const MOST_SPEED = 0.008;
const LEAST_SPEED = 2e-5;

/** Adds a sample and forgets the old ones. */
export function leaveTrail(trail: DragSample[], sample: DragSample): void {
  trail.push(sample);
  while (trail[0] && sample.t - trail[0].t > TRAIL_MS) trail.shift();
}

const speedBetween = (a: DragSample, b: DragSample): number =>
  Math.hypot(b.x - a.x, b.z - a.z) / (b.t - a.t);

/** `viewM` is the distance to the look point. Null for a drag that had come to rest. */
export function glideFrom(
  trail: readonly DragSample[],
  releasedMs: number,
  viewM: number,
): Pick<Glide, 'vx' | 'vz'> | null {
  const first = trail[0];
  const last = trail.at(-1);
  if (!first || !last || releasedMs - last.t >= RESTED_MS || last.t <= first.t) return null;
  const speed = speedBetween(first, last);
  const late = trail.findLast(({ t }) => last.t - t >= LAST_MS) ?? first;
  const kept = Math.min(speed, speedBetween(late, last), MOST_SPEED * viewM);
  if (kept < LEAST_SPEED * viewM) return null;
  const share = kept / speed / (last.t - first.t);
  return { vx: (last.x - first.x) * share, vz: (last.z - first.z) * share };
}

/** Metres that it goes on until `now`; it has run out once it is slower than anybody sees. */
export function moveGlide(
  glide: Glide,
  now: number,
  viewM: number,
): { dx: number; dz: number; goesOn: boolean } {
  const ms = Math.min(LONGEST_STEP_MS, Math.max(0, now - glide.t));
  const [dx, dz] = [glide.vx * ms, glide.vz * ms];
  const kept = KEPT_SHARE ** (ms / 16);
  glide.t = now;
  glide.vx *= kept;
  glide.vz *= kept;
  return { dx, dz, goesOn: Math.hypot(glide.vx, glide.vz) >= LEAST_SPEED * viewM };
}
