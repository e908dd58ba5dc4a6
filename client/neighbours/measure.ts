// Measuring between two points of the ground.
import type { GroundHit } from '../ground/ground-questions.ts';

export interface MeasureTool {
  readonly state: 'idle' | 'picking' | 'done';
  /** False without a point to start from. */
  start(hit: GroundHit | null): boolean;
  /** True when the tap was taken. */
  consume(hit: GroundHit | null): boolean;
  /** Both answer whether something was being measured. */
  end(): boolean;
  escape(): boolean;
}

export const NO_MEASURE_TOOL: MeasureTool = {
  state: 'idle',
  start: () => false,
  consume: () => false,
  end: () => false,
  escape: () => false,
};
