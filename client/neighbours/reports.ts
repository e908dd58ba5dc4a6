// Field reports: what somebody saw on the snow.
import type { PositionFix } from '../map/follow/position-fix.ts';

/** A place that was picked on the map has no accuracy. */
export interface ReportFix extends Omit<PositionFix, 'acc'> {
  readonly acc: number | null;
  readonly source: 'gps' | 'map';
}

export interface Reports {
  /** `point` is metres of the range's frame. False when the map has no square there. */
  open(fix: ReportFix, point: { x: number; z: number }): boolean;
  close(): void;
  isOpen(): boolean;
  /** To the form's screen before. False on its first. */
  stepBack(): boolean;
  setBig(tall: boolean): void;
  onFrame(): void;
}

export const NO_REPORTS: Reports = {
  open: () => false,
  close: () => {},
  isOpen: () => false,
  stepBack: () => false,
  setBig: () => {},
  onFrame: () => {},
};

/** Reports that wait to be sent. */
export interface Outbox {
  /** Rejects when they cannot be read. */
  count(): Promise<number>;
}
