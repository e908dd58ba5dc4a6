// The page's one download queue, and the reads that go through it on the page's own thread.
import { type Alive, Consumers } from './consumers.ts';
import { fetchJSON } from './fetches.ts';
import { Scheduler } from './scheduler.ts';

/** "sched=0" in the address lets every read start at once, to tell whether the order is at fault. */
export const SCHED_ON = new URLSearchParams(globalThis.location?.search).get('sched') !== '0';

/** A phone by its screen, in CSS pixels. */
const PHONE_SIDE_PX = 600;

/** A stack is a dozen downloads at once. */
export function laneSizes(shorterSidePx: number | undefined): Record<string, number> {
  const isPhone = shorterSidePx !== undefined && shorterSidePx < PHONE_SIDE_PX;
  return isPhone
    ? { heights: 8, merc: 8, stacks: 1, imagery: 8, vector: 4 }
    : { heights: 12, merc: 24, stacks: 2, imagery: 16, vector: 4 };
}

const { screen } = globalThis;

export const sched = new Scheduler({
  lanes: laneSizes(screen && Math.min(screen.width, screen.height)),
  now: () => performance.now(),
});

export interface VectorRequest {
  lon?: number;
  lat?: number;
  alive?: () => boolean;
  /** The map extra it belongs to, such as "pistes". */
  layer?: string;
}

const consumers = new Consumers((key) => sched.jobs.has(key));

/** A small file of lines or outlines. Once started, it runs to its end. */
export async function fetchVec(
  url: string,
  label?: string,
  { alive, ...place }: VectorRequest = {},
): Promise<unknown> {
  if (!SCHED_ON) return fetchJSON(url, label);
  const key = `vec:${url}`;
  const isWanted = consumers.add(key, alive);
  try {
    return await sched.request({
      key,
      lane: 'vector',
      tag: { kind: 'vec', url, ...place },
      alive: isWanted,
      start: () => fetchJSON(url, label),
    });
  } finally {
    consumers.end(key);
  }
}

/** What the newest plan wants a cell to draw: the day's field, and the base day's or none. */
export interface WishingCell {
  fieldWish?: readonly [fieldA: string, fieldB: string | null | undefined] | null;
}

/** Whether a field's read is still wanted: its cell is here, and still wishes for this very field. */
export function fieldReadAlive(
  tile: WishingCell,
  key: string,
  here: () => boolean,
): NonNullable<Alive> {
  return () => here() && (tile.fieldWish?.includes(key) ?? false);
}
