// Heights that people are told. Seen from afar the ground is drawn coarser, and its heights are off by tens of metres.
import type { GroundQuestions } from '../ground-questions.ts';

/** Metres between heights: farther apart, they are too far off to judge a place by. */
const COARSEST_M = 75;

/** Metres above the sea; NaN where the loaded heights are too coarse. */
export function measuredHeightAt(
  ground: Pick<GroundQuestions, 'finestHeightAt' | 'finestResAt'> | null,
  x: number,
  z: number,
): number {
  if (!ground || !(ground.finestResAt(x, z) <= COARSEST_M)) return Number.NaN;
  return ground.finestHeightAt(x, z);
}

/**
 * Tells one place's height off the finest ground that was drawn there so far: it stays when somebody zooms out. `stepAt`
 * answers the metres between drawn points.
 */
export function finestSoFar(
  place: readonly [number, number],
  heightAt: (...place: readonly [number, number]) => number,
  stepAt: (...place: readonly [number, number]) => number,
): () => number {
  let heightM = Number.NaN;
  let finestM = Infinity;
  return () => {
    const stepM = stepAt(...place);
    if (stepM <= finestM) {
      heightM = heightAt(...place);
      finestM = stepM;
    }
    return heightM;
  };
}
