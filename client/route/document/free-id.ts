import type { TourDocument } from './types.ts';

/** The prefix with the first number that is free, so an id can come back after its owner is gone. */
export function firstFree(prefix: string, taken: Iterable<{ readonly id?: unknown }>): string {
  const ids = new Set<unknown>();
  for (const { id } of taken) ids.add(id);
  let number = 1;
  while (ids.has(`${prefix}${number}`)) number++;
  return `${prefix}${number}`;
}

export const freeId = (
  { features, velmora }: TourDocument,
  prefix: 'n' | 'l' | 'note' | 'v',
): string => firstFree(prefix, [...features, ...velmora.variants]);
