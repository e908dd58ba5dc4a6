// The ring's scale of time. Pure. A place on the ring is its share of the way round, clockwise from the top:
// 0 noon, 0.25 sunset, 0.5 midnight, 0.75 sunrise. Each quarter is linear, so day and night have half each.
import { clamp } from '../../core/clamp.ts';
import { sunPosition } from '../../core/days/sun-position.ts';
import { viennaInstant } from '../../core/days/vienna-clock.ts';

const NOON = 720;
const DAY = 1440;
const STEP_MIN = 5;
const TWILIGHT_BAND = 0.07;

/** Minutes of the day in Vienna. */
export interface SunWindow {
  readonly rise: number;
  readonly set: number;
}

/** Null where the sun does not both rise and set. */
export function sunWindow(iso: string, lat: number, lon: number): SunWindow | null {
  let [rise, set]: (number | null)[] = [null, null];
  let before = Number.NaN;
  for (let minute = 0; minute <= DAY; minute += STEP_MIN) {
    const { el } = sunPosition(viennaInstant(iso, minute), lat, lon);
    const crossing = minute - (STEP_MIN * el) / (el - before);
    if (before < 0 && el >= 0) rise ??= crossing;
    if (before >= 0 && el < 0) set = crossing;
    before = el;
  }
  return rise === null || set === null ? null : { rise, set };
}

/** From 6 to 18 hours without a sunrise. */
const ringDay = (sun: SunWindow | null): SunWindow => ({
  rise: clamp(sun?.rise ?? 360, 1, NOON - 1),
  set: clamp(sun?.set ?? 1080, NOON + 1, DAY - 1),
});

export function ringFraction(minutes: number, sun: SunWindow | null): number {
  const { rise, set } = ringDay(sun);
  const m = clamp(minutes, 0, DAY);
  if (m > set) return 0.25 + (0.25 * (m - set)) / (DAY - set);
  if (m >= NOON) return (0.25 * (m - NOON)) / (set - NOON);
  if (m <= rise) return 0.5 + (0.25 * m) / rise;
  return 0.75 + (0.25 * (m - rise)) / (NOON - rise);
}

const wrap = (s: number) => s - Math.floor(s);

/** Whole minutes of a day, for any place on any turn. */
export function ringMinutes(at: number, sun: SunWindow | null): number {
  const { rise, set } = ringDay(sun);
  const s = wrap(at);
  const quarter = Math.floor(4 * s);
  const k = 4 * s - quarter;
  const [from, to] = [
    [NOON, set],
    [set, DAY],
    [0, rise],
    [rise, NOON],
  ][quarter];
  return clamp(Math.round(from + k * (to - from)), 0, DAY - 1);
}

/** How near dawn or dusk is, 0 to 1, and which. */
export function twilightNear(s: number): { w: number; s: 0.25 | 0.75 } {
  const distance = (to: number) => Math.abs(wrap(s - to + 0.5) - 0.5);
  const [dusk, dawn] = [distance(0.25), distance(0.75)];
  const u = Math.max(0, 1 - Math.min(dusk, dawn) / TWILIGHT_BAND);
  return { w: u * u * (3 - 2 * u), s: dusk <= dawn ? 0.25 : 0.75 };
}

/** A drag around the ring. */
export interface Winding {
  /** Turns since noon of the day on which it began. */
  readonly turns: number;
  /** Where the hand was last. */
  readonly last: number;
}

export const startWinding = (s: number): Winding => ({ turns: s < 0.5 ? s : s - 1, last: s });

/** By the shorter way, so that midnight is crossed and not sprung over. */
export function wind({ turns, last }: Winding, s: number): Winding & { readonly days: number } {
  const step = wrap(s - last);
  const next = turns + (step > 0.5 ? step - 1 : step);
  return { turns: next, last: s, days: Math.floor(next + 0.5) };
}
