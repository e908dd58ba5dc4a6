// Where a flight is at a share of its time. Pure, so that downloads are planned for a view to come without
// moving the camera.
import { MathUtils, Vector3 } from 'three';
import type { Flight, PlannedView, PoseFlight } from './flight.ts';

const { clamp, smoothstep } = MathUtils;

/** Metres of a short way and of a long one. */
const SHORT_M = 1500;
const LONG_M = 15_000;
/** What a long flight adds to its time and to its arc. */
const FLY_SLOW = 0.2;
const FLY_HIGH = 0.13;
const HIGHEST_M = 28_000;
/** How far ahead of the camera a view is planned, and how often in a flight. */
export const LOOK_AHEAD_MS = 250;

export const easeInOut = (k: number): number => (k < 0.5 ? 4 * k ** 3 : 1 - (2 - 2 * k) ** 3 / 2);

/** For a way of so many metres, level. */
export function flightShape(wayM: number, ms: number): { dur: number; hop: number } {
  const far = smoothstep(wayM, SHORT_M, LONG_M);
  return {
    dur: ms * (1 + FLY_SLOW * far),
    hop: Math.min(HIGHEST_M, 0.25 * wayM * (1 + FLY_HIGH * far)),
  };
}

/** Share of the time that has passed; a frame's time may lie before the event that started the flight. */
export const flightShare = ({ t0, dur }: Pick<Flight, 't0' | 'dur'>, now: number): number =>
  now - t0 >= dur ? 1 : Math.max(0, (now - t0) / dur);

function flyAt({ p0, q0, p1, t1, hop }: PoseFlight, k: number): PlannedView {
  const e = easeInOut(clamp(k, 0, 1));
  const cp = new Vector3().lerpVectors(p0, p1, e);
  cp.y += Math.sin(Math.PI * e) * hop;
  return { cp, t: new Vector3().lerpVectors(q0, t1, e) };
}

/** Views worth loading for, the most wanted first: where the flight ends, and where it is soon. */
export function viewsAhead(fly: Flight | null, now: number): PlannedView[] {
  if (!fly || fly.arc) return [];
  const soon = flightShare(fly, now + LOOK_AHEAD_MS);
  return soon < 1 ? [flyAt(fly, 1), flyAt(fly, soon)] : [flyAt(fly, 1)];
}
