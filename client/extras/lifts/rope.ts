// How the rope of a lift hangs between its pylons. Pure. World metres, x east and z south; heights are true, not
// exaggerated.
import { hasMoved, stepM } from '../../ground/draped/drawn-heights.ts';
import type { HeightFunction } from '../../ground/ground-questions.ts';

interface LiftKind {
  /** Metres from pylon to pylon, and how tall they are. */
  readonly spacingM: number;
  readonly pylonM: number;
  /** From the middle to each of two ropes; 0 for one rope. */
  readonly halfGapM: number;
}

const CHAIRLIFT: LiftKind = { spacingM: 210, pylonM: 12, halfGapM: 0 };
const KINDS: Readonly<Record<string, LiftKind>> = {
  chair_lift: CHAIRLIFT,
  gondola: { spacingM: 260, pylonM: 15, halfGapM: 2.2 },
  mixed_lift: { spacingM: 240, pylonM: 14, halfGapM: 2 },
  cable_car: { spacingM: 800, pylonM: 22, halfGapM: 2.6 },
};

const SHORTEST_M = 30;
const STATION_M = 6;
/** The rope sags by this share of a span's length, and keeps this far off the ground. */
const SAG = 0.03;
const CLEARANCE_M = 5;
const STEP_M = 25;
/** A pylon whose top lies this far under the line between its neighbours' stands in a hollow that the rope spans. */
const HOLLOW_M = 35;
const RAISES = 3;

export interface Support {
  /** Along the lift. */
  readonly alongM: number;
  readonly x: number;
  readonly z: number;
  readonly groundM: number;
  readonly isStation: boolean;
  /** Of the rope above the ground. */
  heightM: number;
}

export interface Span {
  readonly from: Support;
  readonly to: Support;
  readonly sagM: number;
  /** Points at even distances from support to support, and the ground there: NaN where none is loaded. */
  readonly x: readonly number[];
  readonly z: readonly number[];
  readonly groundM: readonly number[];
}

export interface Rope {
  readonly supports: readonly Support[];
  readonly spans: readonly Span[];
  readonly halfGapM: number;
}

interface Course {
  readonly x: ArrayLike<number>;
  readonly z: ArrayLike<number>;
}

/** Level metres from the start to each point. */
export function alongCourse({ x, z }: Course): number[] {
  const along = [0];
  for (let i = 1; i < x.length; i++) {
    along.push((along[i - 1] as number) + stepM(x, z, i));
  }
  return along;
}

export function pointAt(
  { x, z }: Course,
  along: readonly number[],
  atM: number,
): [x: number, z: number] {
  const next = along.findIndex((metres) => metres >= atM);
  const i = Math.max(1, next < 0 ? along.length - 1 : next);
  const [from, to] = [along[i - 1] as number, along[i] as number];
  const t = to > from ? Math.min(1, (atM - from) / (to - from)) : 0;
  const mix = (list: ArrayLike<number>) =>
    (list[i - 1] as number) + t * ((list[i] as number) - (list[i - 1] as number));
  return [mix(x), mix(z)];
}

/** Each gap takes the ground before it, and a gap at the start the first ground there is. Null without any. */
function fillGaps(heights: readonly number[]): number[] | null {
  let last = heights.find(Number.isFinite);
  if (last === undefined) return null;
  return heights.map((height) => {
    if (Number.isFinite(height)) last = height;
    return last as number;
  });
}

export const topOf = ({ groundM, heightM }: Support) => groundM + heightM;

function liesInHollow(before: Support, pylon: Support, after: Support): boolean {
  const t = (pylon.alongM - before.alongM) / (after.alongM - before.alongM);
  const straightM = topOf(before) + t * (topOf(after) - topOf(before));
  return straightM - topOf(pylon) > HOLLOW_M;
}

function spanHollows(supports: readonly Support[]): Support[] {
  const kept = [...supports];
  for (let i = 1; i < kept.length - 1; ) {
    const [before, pylon, after] = kept.slice(i - 1, i + 2) as [Support, Support, Support];
    if (liesInHollow(before, pylon, after)) {
      kept.splice(i, 1);
      i = 1;
    } else {
      i++;
    }
  }
  return kept;
}

/** Metres by which the span comes too close to the ground. */
function missingM({ from, to, sagM, groundM }: Span): number {
  const count = groundM.length - 1;
  let most = 0;
  for (let i = 1; i < count; i++) {
    const t = i / count;
    const ropeM = topOf(from) + t * (topOf(to) - topOf(from)) - 4 * sagM * t * (1 - t);
    const gap = (groundM[i] as number) + CLEARANCE_M - ropeM;
    if (gap > most) most = gap;
  }
  return most;
}

function raise(spans: readonly Span[]): void {
  for (let pass = 0; pass < RAISES; pass++) {
    let hasRaised = false;
    for (const span of spans) {
      const missing = missingM(span);
      if (missing <= 0.05) continue;
      span.from.heightM += missing;
      span.to.heightM += missing;
      hasRaised = true;
    }
    if (!hasRaised) return;
  }
}

/** Null for a lift too short to show, and while no ground under it has come. */
export function ropeOf(kind: string, course: Course, heightAt: HeightFunction): Rope | null {
  const { spacingM, pylonM, halfGapM } = (Object.hasOwn(KINDS, kind) && KINDS[kind]) || CHAIRLIFT;
  if (course.x.length < 2) return null;
  const along = alongCourse(course);
  const lengthM = along.at(-1) as number;
  if (lengthM < SHORTEST_M) return null;

  const count = Math.max(1, Math.round(lengthM / spacingM));
  const places = Array.from({ length: count + 1 }, (_, i) => {
    const alongM = (lengthM * i) / count;
    const [x, z] = pointAt(course, along, alongM);
    return { alongM, x, z };
  });
  const ground = fillGaps(places.map(({ x, z }) => heightAt(x, z)));
  if (!ground) return null;
  const supports = spanHollows(
    places.map((place, i) => {
      const isStation = i === 0 || i === count;
      const heightM = isStation ? STATION_M : pylonM;
      return { ...place, groundM: ground[i] as number, isStation, heightM };
    }),
  );

  const spans = supports.slice(1).map((to, i): Span => {
    const from = supports[i] as Support;
    const spanM = to.alongM - from.alongM;
    const steps = Math.max(4, Math.ceil(spanM / STEP_M));
    const points = Array.from({ length: steps + 1 }, (_, step) =>
      pointAt(course, along, from.alongM + (spanM * step) / steps),
    );
    return {
      from,
      to,
      sagM: SAG * spanM,
      x: points.map(([x]) => x),
      z: points.map(([, z]) => z),
      groundM: points.map(([x, z]) => heightAt(x, z)),
    };
  });
  raise(spans);
  return { supports, spans, halfGapM };
}

/** Also between the pylons, where a hump may have come up to the rope. */
export const hasNewGround = ({ supports, spans }: Rope, heightAt: HeightFunction): boolean =>
  supports.some(({ x, z, groundM }) => hasMoved(groundM, heightAt(x, z))) ||
  spans.some(({ x, z, groundM }) =>
    groundM.some((metres, i) => hasMoved(metres, heightAt(x[i] as number, z[i] as number))),
  );
