// How pistes, lifts and tours look, and what each kind is called. Colours are 0xRRGGBB as displayed.
import type { DrapedPoly } from '../../ground/draped-line.ts';

/** How one line is drawn: the members of `DrapedPoly` that are not its course. */
export interface LineStyle extends Pick<DrapedPoly, 'dash' | 'halo' | 'chord'> {
  readonly color: number;
  /** Times the layer's width. At 0 nothing is drawn on the ground, and the line can still be picked. */
  readonly wmul: number;
  /** Of a lift whose rope hangs in the air: times the rope's width. */
  readonly cable?: number;
}

export interface DifficultyStyle extends LineStyle {
  /** A message key. */
  readonly label: string;
}

const BLACK = 0x111827;

export const DIFFICULTY: Readonly<Record<string, DifficultyStyle>> = {
  novice: { label: 'Beginner', color: 0x86efac, wmul: 1 },
  easy: { label: 'Easy', color: 0x60a5fa, wmul: 1 },
  intermediate: { label: 'Intermediate', color: 0xf87171, wmul: 1 },
  advanced: { label: 'Advanced', color: BLACK, wmul: 1, halo: true },
  expert: { label: 'Expert', color: BLACK, wmul: 1.15, halo: true },
  extreme: { label: 'Extreme', color: BLACK, wmul: 1.15, halo: true },
  freeride: { label: 'Freeride', color: 0xfb923c, wmul: 1, dash: true },
  skiroute: { label: 'Ski route', color: 0xfb923c, wmul: 1, dash: true },
};

export const UNGRADED: DifficultyStyle = {
  label: 'Difficulty not mapped',
  color: 0xa8b3c4,
  wmul: 0.8,
};

/** Message keys by kind of lift, in the order in which they are listed. */
export const LIFT_LABEL: Readonly<Record<string, string>> = {
  gondola: 'Gondola',
  cable_car: 'Cable car',
  chair_lift: 'Chairlift',
  mixed_lift: 'Chair / gondola',
  funicular: 'Funicular',
  railway: 'Mountain railway',
  't-bar': 'T-bar',
  'j-bar': 'J-bar',
  platter: 'Platter lift',
  drag_lift: 'Drag lift',
  rope_tow: 'Rope tow',
  magic_carpet: 'Magic carpet',
};

/** Lifts whose rope hangs between pylons. */
const AERIAL: ReadonlySet<string> = new Set(['chair_lift', 'gondola', 'mixed_lift', 'cable_car']);

export const LIFT_COLOR = 0xf8fafc;

export function liftStyle(kind: string, isInTunnel: boolean): LineStyle {
  const color = LIFT_COLOR;
  if (isInTunnel) return { color, wmul: 0.55, dash: 6, chord: true };
  if (AERIAL.has(kind)) return { color, wmul: 0, cable: 1 };
  if (kind === 'funicular') return { color, wmul: 2.5, dash: 5 };
  if (kind === 'railway') return { color, wmul: 1.5, dash: 3 };
  return { color, wmul: 1.7, dash: 2 };
}

/** Any name from the data may come, that of an object's own member too. */
export const difficultyStyle = (difficulty: string): DifficultyStyle =>
  (Object.hasOwn(DIFFICULTY, difficulty) && DIFFICULTY[difficulty]) || UNGRADED;

export const liftLabel = (kind: string): string =>
  (Object.hasOwn(LIFT_LABEL, kind) && LIFT_LABEL[kind]) || 'Lift';

export const TOUR_STYLE: LineStyle = { color: 0xfbbf24, wmul: 0.9 };
