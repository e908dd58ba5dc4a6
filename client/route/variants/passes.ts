// Up a valley and down it again, the main line passes the same place twice: finds the pass that paint
// belongs to.
import type { LonLat } from '../../geo/lon-lat.ts';
import {
  projectOnRoute,
  type RouteProfile,
  type RouteProjection,
  sampleBefore,
} from '../bends/route-profile.ts';

/** The nearest place of each pass of the main line within `reach` metres, in travel order. */
export function passesNear(main: RouteProfile, at: LonLat, reach: number): RouteProjection[] {
  const passes: RouteProjection[] = [];
  let isOpen = false;
  for (let i = 0; i < main.n - 1; i++) {
    const place = projectOnRoute(main, at, [i, i + 1])!;
    if (place.d > reach) isOpen = false;
    else if (!isOpen) {
      passes.push(place);
      isOpen = true;
    } else if (place.d < passes.at(-1)!.d) passes[passes.length - 1] = place;
  }
  return passes;
}

/** An end of the paint that lies on the main line. */
export interface PaintedEnd {
  /** The end itself, and the last sample before the paint leaves the main line. */
  readonly tip: LonLat;
  readonly edge: LonLat;
  /** Metres around them in which the main line is touched. */
  readonly reach: number;
  /** Metres along the main line within which it is one pass. */
  readonly span: number;
}

export function touchedPasses(
  main: RouteProfile,
  { tip, edge, reach, span }: PaintedEnd,
): RouteProjection[] {
  const passes = passesNear(main, tip, reach);
  for (const pass of passesNear(main, edge, reach)) {
    if (passes.every(({ s }) => Math.abs(s - pass.s) >= span)) passes.push(pass);
  }
  return passes;
}

/** Where the paint leaves the pass. */
export function edgeOnPass(
  main: RouteProfile,
  pass: RouteProjection,
  { edge, span }: PaintedEnd,
): RouteProjection {
  const first = sampleBefore(main.s, pass.s - span);
  const last = sampleBefore(main.s, pass.s + span) + 1;
  return projectOnRoute(main, edge, [first, last])!;
}
