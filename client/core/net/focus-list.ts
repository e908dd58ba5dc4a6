// What the user just asked for by name: its downloads go before all others for a while.

import { type DecodedPriority, decodePriority, FOCUS_RANKS } from './job-priority.ts';
import type { JobTag } from './job-tag.ts';

/** True, or a rank above 1, for a job that belongs to the wish. */
export type FocusMatch = (tag: JobTag | undefined, keys: DecodedPriority) => boolean | number;

export interface Focus {
  readonly label: string;
  readonly match: FocusMatch;
  readonly until: number;
  /** Whether running downloads may be put back for it. */
  readonly preempt: boolean;
}

export class FocusList {
  #focuses: Focus[] = [];

  set(focus: Focus): void {
    this.#focuses = [...this.#focuses.filter(({ label }) => label !== focus.label), focus];
  }

  /** All without a label. Tells whether any went. */
  clear(label?: string): boolean {
    const before = this.#focuses.length;
    this.#focuses =
      label === undefined ? [] : this.#focuses.filter((focus) => focus.label !== label);
    return this.#focuses.length < before;
  }

  live(nowMs: number): readonly Focus[] {
    if (this.#focuses.some(({ until }) => until <= nowMs)) {
      this.#focuses = this.#focuses.filter(({ until }) => until > nowMs);
    }
    return this.#focuses;
  }
}

/** How strongly the focuses lift a job: 0 to `FOCUS_RANKS`. Off screen nothing is lifted. */
export function focusRank(
  focuses: readonly Focus[],
  tag: JobTag | undefined,
  priority: number,
): number {
  const keys = decodePriority(priority);
  if (!keys?.inView) return 0;
  return Math.max(0, ...focuses.map(({ match }) => rankOf(match, tag, keys)));
}

function rankOf(match: FocusMatch, tag: JobTag | undefined, keys: DecodedPriority): number {
  let answer: boolean | number;
  try {
    answer = match(tag, keys);
  } catch {
    return 0;
  }
  if (typeof answer === 'number' && answer > 1) return Math.min(FOCUS_RANKS, Math.floor(answer));
  return answer ? 1 : 0;
}
