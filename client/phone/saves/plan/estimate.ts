// About how much a plan's files weigh.
import type { FileKind, PlanEntry } from '../../records.ts';

/** Bytes of those that nothing is known of, measured over two saves of tours. */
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

/** `heldBytes`: of a file that the phone has already. */
export function estimatePlan(
  entries: readonly PlanEntry[],
  heldBytes: (url: string) => number | undefined = () => undefined,
): PlanEstimate {
  const known = entries.map(({ url, bytes }) => heldBytes(url) ?? bytes);
  // Sources differ fourfold in how much they pack their pictures.
  const pictures = known.filter((size, i) => entries[i].kind === 'picture' && size !== undefined);
  const means = {
    ...MEAN_BYTES,
    ...(pictures.length && { picture: sum(pictures) / pictures.length }),
  };
  const bytes = sum(known.map((size, i) => size ?? means[entries[i].kind]));
  return { bytes: Math.round(bytes), files: entries.length, perKind: planCounts(entries) };
}

const sum = (sizes: readonly (number | undefined)[]): number =>
  sizes.reduce<number>((all, size = 0) => all + size, 0);
