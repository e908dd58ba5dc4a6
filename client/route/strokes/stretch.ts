// Whether a stretch between two objectives was painted as one climb, one descent, or both.
import type { Mode } from '../document/types.ts';
import { segmentUpDown } from '../stats/up-down.ts';

/** Metres, and shares of the stretch's height range. */
const STOP_INTENT = {
  /** A stretch leads up or down from this difference between its ends … */
  MIN_NET_M: 60,
  /** … and is one climb or descent when the difference is most of its range, … */
  NET_SHARE: 0.55,
  /** … unless it runs past an end by this share and by `DELIB_MIN_M`. */
  OVER_SHARE: 0.35,
  /** Smaller turns of the profile are no turns. */
  BASE_THR_M: 60,
  THR_FRAC: 0.18,
  /** Nobody paints a counter-climb this big by accident. */
  DELIB_FRAC: 0.4,
  DELIB_MIN_M: 180,
} as const;

type IntentNumbers = { readonly [Key in keyof typeof STOP_INTENT]: number };

/** 1 climbs, -1 descends, 0 is neither. */
export type Direction = -1 | 0 | 1;

export interface StretchPlan {
  readonly intent: Direction;
  /** Worth a route in one piece first. */
  readonly tryContinuous: boolean;
  /** Its turns were meant: a route in one piece has to follow `intent`. */
  readonly deliberate: boolean;
  /** Samples at which the profile turns, each with the direction that leads there. */
  readonly stops: readonly { readonly i: number; readonly dir: Direction }[];
  /** Metres: the height range, the end above the start, and the biggest move against the direction. */
  readonly rng: number;
  readonly net: number;
  readonly maxRev: number;
}

export interface StretchOptions extends Partial<IntentNumbers> {
  /** Metres of climb that end a descent. */
  readonly strokeClimbM?: number;
  /** Heights of the places where the route really starts and ends. */
  readonly hStart?: number;
  readonly hEnd?: number;
}

/** Below this many metres the ends of a stretch are level. */
const LEVEL_M = 5;

const signOf = (rise: number): Direction => (rise > 0 ? 1 : rise < 0 ? -1 : 0);

/** `h`: a height for each sample of the paint, in metres, NaN where unknown. */
export function strokeStretchPlan(
  h: ArrayLike<number> = [],
  { strokeClimbM = 25, hStart = Number.NaN, hEnd = Number.NaN, ...changes }: StretchOptions = {},
): StretchPlan {
  const rules: IntentNumbers = { ...STOP_INTENT, ...changes };
  const painted = Array.from(h).filter(Number.isFinite);
  const h0 = Number.isFinite(hStart) ? hStart : painted[0];
  const h1 = Number.isFinite(hEnd) ? hEnd : painted.at(-1);
  const known = [...painted, hStart, hEnd].filter(Number.isFinite);
  const lo = Math.min(...known);
  const hi = Math.max(...known);
  const rng = Math.max(0, hi - lo);
  const net = h0 === undefined || h1 === undefined ? 0 : h1 - h0;

  const last = Math.max(0, h.length - 1);
  const band = rules.THR_FRAC * rng;
  const segments =
    h.length > 2
      ? segmentUpDown(h, Math.max(rules.BASE_THR_M, band), {
          riseThr: Math.max(strokeClimbM, band),
        })
      : [];
  const turns = segments.slice(0, -1).map(({ i1, dir }) => ({ i: i1, dir }));
  const stops = [...turns, { i: last, dir: segments.at(-1)?.dir ?? 0 }];
  if (stops.length === 1) {
    const intent = stops[0]!.dir || (Math.abs(net) > LEVEL_M ? signOf(net) : 0);
    return { intent, tryContinuous: true, deliberate: false, stops, rng, net, maxRev: 0 };
  }

  const direction = Math.abs(net) >= rules.MIN_NET_M ? signOf(net) : 0;
  const over = Math.max(0, hi - Math.max(h0!, h1!), Math.min(h0!, h1!) - lo);
  const runsPast = over >= rules.DELIB_MIN_M && over >= rules.OVER_SHARE * rng;
  const isOneWay = direction !== 0 && Math.abs(net) >= rules.NET_SHARE * rng && !runsPast;
  const against = segments.filter(({ dir }) => direction !== 0 && dir === -direction);
  const maxRev = Math.max(0, ...against.map(({ dh }) => Math.abs(dh)));
  const isBigTurn = maxRev >= rules.DELIB_MIN_M && maxRev >= rules.DELIB_FRAC * rng;
  return {
    intent: isOneWay ? direction : 0,
    tryContinuous: isOneWay,
    deliberate: !isOneWay || isBigTurn,
    stops,
    rng,
    net,
    maxRev,
  };
}

/** Whether a route in one piece goes the way that the stretch was painted. */
export function isSameModeRoute(pieces: readonly { readonly mode: Mode }[], dir: Direction) {
  if (pieces.length === 0 || dir === 0) return false;
  return pieces.every(({ mode }) => (mode === 'ski') === dir < 0);
}
