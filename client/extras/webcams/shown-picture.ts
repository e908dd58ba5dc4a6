// Which of a camera's pictures its card shows, and what to try where one is missing. Pure.
import { archiveKey, type DayMinute, stepBack } from './webcam-pictures.ts';

export interface ShownPicture {
  /** Null is the live picture. */
  readonly sel: DayMinute | null;
  readonly big: boolean;
  /** What was asked for, and earlier times that may stand in for it. */
  readonly want: DayMinute | null;
  readonly queue: readonly DayMinute[];
  /** Kept pictures that are not there. */
  readonly miss: ReadonlySet<string>;
  /** Nothing could be had in its place either. */
  readonly isGone: boolean;
  /** The live picture's address takes nothing added, as a signed one. */
  readonly isPlain: boolean;
}

export const LIVE: ShownPicture = {
  sel: null,
  want: null,
  queue: [],
  big: false,
  miss: new Set(),
  isGone: false,
  isPlain: false,
};

export function choose(shown: ShownPicture, want: DayMinute | null): ShownPicture {
  const times = want ? stepBack(want).filter((time) => !shown.miss.has(archiveKey(time))) : [];
  const [sel = want, ...queue] = times;
  return { ...shown, want, sel, queue, isGone: want !== null && times.length === 0 };
}

/** `hasSizes`: the same picture may be there in another size. */
export function afterFailure(shown: ShownPicture, hasSizes: boolean): ShownPicture {
  const { sel, want, queue, big, isPlain } = shown;
  if (big && hasSizes) return { ...shown, big: false };
  if (!sel && !hasSizes && !isPlain) return { ...shown, isPlain: true };
  if (!sel) return { ...shown, isGone: true, isPlain: false };
  const miss = new Set(shown.miss).add(archiveKey(sel));
  const [next, ...others] = queue;
  return next
    ? { ...shown, miss, sel: next, queue: others }
    : { ...shown, miss, sel: want, isGone: true };
}
