// What the avalanche model needs of a region's bulletin: one texel of the day's table.
import type { Bulletin, DangerEstimate, PeriodKey } from './day-file.ts';

export const FLAG = {
  /** A bound names the treeline. */
  TREELINE: 1,
  /** The critical zone lies below `ce`. */
  BELOW: 2,
  /** Wet or gliding snow only. */
  WET: 4,
  LEVEL5: 8,
  /** A preview of the day before, which has the level only. */
  OUTLOOK: 16,
  /** The critical zone is a default, not the bulletin's. */
  DEFAULT_L1: 32,
  ESTIMATED: 64,
  /** No level at all: only the steepness counts. */
  TERRAIN_ONLY: 128,
} as const;

export interface ModelInputs {
  /** The danger level, with a third more or less for its sub-level. */
  readonly dl: number;
  /** Critical elevation in metres, 0 without one. */
  readonly ce: number;
  /** Critical octants, a bit each from north over east. */
  readonly aspMask: number;
  readonly flags: number;
}

export interface BulletinInputsRow extends ModelInputs {
  /** The service's id, or "estimate". */
  readonly src: string;
  readonly period: PeriodKey | null;
  readonly bulletin: Bulletin | null;
  readonly estimate?: DangerEstimate;
}
