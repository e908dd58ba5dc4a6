// About how much a plan's files weigh.
import type { FileKind, PlanEntry } from '../../records.ts';

/** Bytes, measured over two saves of tours. */
const MEAN_BYTES: Partial<Record<FileKind, number>> = {
  index: 289_000,
  terrain: 14_000,
  picture: 16_500,
  forecast: 28_000,
  avalanche: 123_000,
  overlay: 70_000,
};

export interface PlanEstimate {
  readonly bytes: number;
  readonly files: number;
  readonly perKind: Partial<Record<FileKind, number>>;
}

export function planCounts(entries: readonly PlanEntry[]): Partial<Record<FileKind, number>> {
  const counts: Partial<Record<FileKind, number>> = {};
  for (const { kind } of entries) counts[kind] = (counts[kind] ?? 0) + 1;
  return counts;
}

export function estimatePlan(entries: readonly PlanEntry[]): PlanEstimate {
  const bytes = entries.reduce((sum, { kind }) => sum + (MEAN_BYTES[kind] ?? 0), 0);
  return { bytes, files: entries.length, perKind: planCounts(entries) };
}
