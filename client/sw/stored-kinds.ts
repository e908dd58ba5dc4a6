// What there is of ground, snow and pictures on the device, and how much of each may stay. Pure.
import type { Share } from './bounded-store.ts';

/** The folder of a day's run, with its cells and its picture of the whole range. */
const DAY = /\/(\d{4}-\d\d-\d\d)\/\d{10}\//;

export const dayOf = (url: string): string | undefined => DAY.exec(url)?.[1];

/** `release` tells where there is ground: without it none is drawn. */
export type StoredKind = 'past' | 'coming' | 'today' | 'ground' | 'release';

/** `today` as YYYY-MM-DD. */
export function kindOf(url: string, today: string): StoredKind {
  if (url.includes('/terrain/merc/')) return url.endsWith('.json') ? 'release' : 'ground';
  const day = dayOf(url) ?? today;
  if (day === today) return 'today';
  return day < today ? 'past' : 'coming';
}

/** Some thirty days of one place. */
const SNOW: Share<StoredKind> = { limitBytes: 80_000_000, kinds: ['past', 'coming', 'today'] };
/** Some forty places, and at the least those that were seen last. */
const GROUND: Share<StoredKind> = {
  limitBytes: 80_000_000,
  leastBytes: 10_000_000,
  kinds: ['ground'],
};

/** Satellite pictures lie beside what routes are searched on, which is small and stays. */
export const staticKindOf = (url: string): 'picture' | 'other' =>
  url.includes('/terrain/winter_') ? 'picture' : 'other';

/** Some fifteen places. */
export const PICTURES: Share<ReturnType<typeof staticKindOf>> = {
  limitBytes: 150_000_000,
  kinds: ['picture'],
};

/** A day's snow can be had again tomorrow for another day, and no map is drawn without ground. */
export const SHARES = [SNOW, GROUND];
