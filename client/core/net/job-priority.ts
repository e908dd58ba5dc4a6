// The order of the downloads: four keys packed into one whole number, smaller first, so that one
// comparison sorts every job. Pure.

export const CLS = {
  /** Ground with nothing drawn yet. */
  HOLE: 0,
  /** The snow of drawn ground, and heights that fill no hole. */
  SNOW: 1,
  /** Pistes, lifts, outlines and other overlay files. */
  VECTOR: 2,
  /** A node's first picture. */
  IMAGE: 3,
  /** Finer versions of what is drawn. */
  REFINE: 4,
  /** What nobody sees now. */
  SPECULATIVE: 5,
} as const;

const CLS_SPAN = 8;
export const PRIO_ERR_MAX = 100_000;
const ERR_STEPS = 16;
const ERR_Q_MAX = PRIO_ERR_MAX * ERR_STEPS;
export const PRIO_DIST_MAX = 10_000_000;
// One wider than the largest value of their key, so that none carries into the key above.
const ERR_BUCKET = ERR_Q_MAX + 1;
const DIST_BUCKET = PRIO_DIST_MAX + 1;
const CLS_STEP = ERR_BUCKET * DIST_BUCKET;
/** Numbers below are on screen. */
export const ON_SCREEN = CLS_SPAN * CLS_STEP;
/** Taken off once for each rank of a focus, 1 to `FOCUS_RANKS`. */
export const FOCUS_LIFT = 1e15;
export const FOCUS_RANKS = 4;

export interface PriorityKeys {
  cls?: number;
  inView?: boolean;
  /** Error on the screen in pixels: the larger goes first. */
  errPx?: number;
  /** Metres from the camera. */
  dist?: number;
}

const within = (value: number, most: number) => Math.min(most, Math.max(0, Number(value) || 0));

export function priorityOf({
  cls = CLS.VECTOR,
  inView = true,
  errPx = 0,
  dist = 0,
}: PriorityKeys = {}): number {
  const top = (inView ? 0 : CLS_SPAN) + Math.round(within(cls, CLS_SPAN - 1));
  const error = Math.round(within(errPx, PRIO_ERR_MAX) * ERR_STEPS);
  const metres = Math.floor(within(dist, PRIO_DIST_MAX));
  return (top * ERR_BUCKET + (ERR_Q_MAX - error)) * DIST_BUCKET + metres;
}

export interface DecodedPriority {
  inView: boolean;
  cls: number;
  focused: boolean;
}

/** The keys that rules read back; none for a job that nobody wants. */
export function decodePriority(priority: number | null | undefined): DecodedPriority | undefined {
  if (priority == null || !Number.isFinite(priority)) return undefined;
  const focused = priority < 0;
  const lifts = focused ? Math.ceil(-priority / FOCUS_LIFT) : 0;
  const top = Math.floor((priority + lifts * FOCUS_LIFT) / CLS_STEP);
  return { inView: top < CLS_SPAN, cls: top % CLS_SPAN, focused };
}

/** Whether a job waits while the user's own wish is being read. */
export function yieldsToFocus(priority: number | null | undefined): boolean {
  const keys = decodePriority(priority);
  return keys !== undefined && !keys.focused && (!keys.inView || keys.cls >= CLS.REFINE);
}

/** The class that a load focus gives a job; holes stay first. */
export function focusClass(
  cls: number,
  what: 'vec' | 'ground',
  near: boolean,
  focus: { kind?: string } | null | undefined,
): number {
  if (!focus || cls === CLS.HOLE) return cls;
  if (focus.kind === 'ski' && what === 'vec') return CLS.SNOW;
  if (focus.kind === 'peak' && what === 'ground' && near) return CLS.SNOW;
  return cls;
}

/**
 * Milliseconds for which a node keeps about its size on screen while the camera moves: until it has
 * gone sideways by the node's width, or by half the way to it.
 */
export function holdMs({
  speedMps,
  widthM,
  distM,
}: {
  speedMps: number;
  widthM: number;
  distM: number;
}): number {
  if (!(speedMps > 0.5)) return Infinity;
  return (1000 * Math.min(Math.max(widthM, 0), 0.5 * Math.max(distM, 1))) / speedMps;
}
