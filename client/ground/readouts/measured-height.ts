// Heights that people are told. From afar coarser ones are loaded, which are off by tens of metres.
import type { GroundHit, GroundQuestions } from '../ground-questions.ts';

/** Metres between heights: farther apart, they are too far off to judge a place by. */
const COARSEST_M = 75;

/** Metres above the sea; NaN where the loaded heights are too coarse. */
export function measuredHeightAt(
  ground: Pick<GroundQuestions, 'sightHeightAt' | 'finestResAt'> | null,
  x: number,
  z: number,
): number {
  if (!ground || !(ground.finestResAt(x, z) <= COARSEST_M)) return Number.NaN;
  return ground.sightHeightAt(x, z);
}

/**
 * Metres above the sea of ground that a ray has met, however coarse; NaN where the loaded heights have a hole. The mesh
 * is drawn at 0 m there, and the hit says so. Only where no heights are loaded does it know more: it lies on the relief
 * that is seen from afar.
 */
export function heightOfHit(
  ground: Pick<GroundQuestions, 'sightHeightAt' | 'finestResAt'> | null,
  { x, z, h }: GroundHit,
): number {
  return ground && ground.finestResAt(x, z) > 0 ? ground.sightHeightAt(x, z) : h;
}

/**
 * Tells one place's height by the finest heights that were loaded there so far: it stays when somebody zooms out.
 * `spacingAt` answers the metres between them.
 */
export function finestSoFar(
  place: readonly [number, number],
  heightAt: (...place: readonly [number, number]) => number,
  spacingAt: (...place: readonly [number, number]) => number,
): () => number {
  let heightM = Number.NaN;
  let finestM = Infinity;
  return () => {
    const spacingM = spacingAt(...place);
    if (spacingM <= finestM) {
      const foundM = heightAt(...place);
      if (!Number.isNaN(foundM)) heightM = foundM;
      finestM = spacingM;
    }
    return heightM;
  };
}
