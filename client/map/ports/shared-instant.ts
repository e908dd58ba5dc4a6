// The one day and hour that the map and every clock on the page show.
import { viennaMinutes } from '../../core/days/vienna-clock.ts';
import type { Clock } from '../../core/runtime.ts';

/** One clock's hold on it. */
export interface SharedInstant {
  /** Minutes of the day in Vienna. */
  when(): { readonly date: string | null; readonly minutes: number };
  /** Calls back when day or hour change; the answer ends that. */
  onWhen(changed: () => void): () => void;
  /** Null goes back to the present. `user` false: the clock settled there by itself. */
  setMinutes(minutes: number | null, options?: { user?: boolean }): void;
  hasDate(iso: string): boolean;
  setDate(iso: string): void;
  /** The clock is on the screen, and off it. */
  hold(): void;
  release(): void;
}

/** The present hour of no day, which nobody can set. */
export const noSharedInstant = (clock: Pick<Clock, 'nowMs'>): SharedInstant => ({
  when: () => ({ date: null, minutes: viennaMinutes(clock.nowMs()) }),
  onWhen: () => () => {},
  setMinutes: () => {},
  hasDate: () => false,
  setDate: () => {},
  hold: () => {},
  release: () => {},
});
