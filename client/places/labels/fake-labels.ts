// The label engine under a clock that moves from frame to frame, for tests and benchmarks.
import type { PerspectiveCamera } from 'three';
import type { HeightFunction } from '../../ground/ground-questions.ts';
import { Labels } from './engine.ts';
import type { LabelSheet } from './label-sheet.ts';

export function steppedLabels(
  sheet: LabelSheet,
  camera: PerspectiveCamera,
  heightAt: HeightFunction,
) {
  let nowMs = 0;
  const labels = new Labels({
    sheet,
    camera,
    heightAt,
    groundRevision: () => 1,
    clock: { ticksMs: () => nowMs },
    isCoarse: () => false,
  });
  return {
    labels,
    /** One frame, so long after the last. */
    step(ms: number, exag = 1, w = innerWidth, h = innerHeight): void {
      nowMs += ms;
      camera.updateMatrixWorld();
      labels.update(w, h, exag);
    },
  };
}
