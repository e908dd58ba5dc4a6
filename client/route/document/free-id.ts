import type { TourDocument } from './types.ts';

/** The prefix with the first number that is free, so an id can come back after its owner is gone. */
export function firstFree(prefix: string, taken: readonly { readonly id?: unknown }[]): string {
  let number = 1;
  let id = `${prefix}1`;
  const next = () => (id = `${prefix}${++number}`);
  // Mostly they stand in order: a set of them all for each new one would take seconds in a long tour.
  for (const each of taken) if (each.id === id) next();
  if (!taken.some((each) => each.id === id)) return id;
  const ids = new Set(taken.map((each) => each.id));
  while (ids.has(id)) next();
  return id;
}

export const freeId = (
  { features, velmora }: TourDocument,
  prefix: 'n' | 'l' | 'note' | 'v',
): string => firstFree(prefix, [...features, ...velmora.variants]);
