// What the user just asked for by name goes before all other downloads for a while, and a gate holds
// back what can wait.
import type { Clock } from '../runtime.ts';
import { type DecodedPriority, decodePriority, FOCUS_RANKS } from './job-priority.ts';
import type { JobTag } from './job-tag.ts';

/** True, or a rank above 1, for a job that belongs to the wish. */
export type FocusMatch = (tag: JobTag | undefined, keys: DecodedPriority) => boolean | number;

export interface Focus {
  readonly label: string;
  readonly match: FocusMatch;
  readonly untilMs: number;
  /** Whether running downloads may be put back for it. */
  readonly preempt: boolean;
}

export interface FocusGateParts {
  now(): number;
  after: Clock['after'];
  /**
   * How long the gate stays shut after the last focused job: between an index file and the tiles that
   * it lists, work of the view being left would start.
   */
  lingerMs: number;
  /** Called when the gate may have opened by itself. */
  opened(): void;
}

export class FocusGate {
  readonly #parts: FocusGateParts;
  #focuses: readonly Focus[] = [];
  #jobs = 0;
  #lingersFromMs = -Infinity;
  #wake: { atMs: number; cancel: () => void } | undefined;

  constructor(parts: FocusGateParts) {
    this.#parts = parts;
  }

  /** In place of the focus with the same label. */
  set(label: string, match: FocusMatch, ms: number, preempt: boolean): void {
    const nowMs = this.#parts.now();
    const others = this.#focuses.filter((focus) => focus.label !== label);
    this.#focuses = [...others, { label, match, untilMs: nowMs + Math.max(0, ms), preempt }];
    this.#lingersFromMs = nowMs;
  }

  /** All without a label. Tells whether any went. */
  clear(label?: string): boolean {
    const before = this.#focuses.length;
    this.#focuses = this.#focuses.filter((focus) => label !== undefined && focus.label !== label);
    return this.#focuses.length < before;
  }

  live(): readonly Focus[] {
    const nowMs = this.#parts.now();
    if (this.#focuses.some(({ untilMs }) => untilMs <= nowMs)) {
      this.#focuses = this.#focuses.filter(({ untilMs }) => untilMs > nowMs);
    }
    return this.#focuses;
  }

  /** Focused jobs whose consumer waits. */
  get jobs(): number {
    return this.#jobs;
  }

  /** A job came into focus, or left it. */
  count(change: 1 | -1): void {
    this.#jobs += change;
    this.#lingersFromMs = this.#parts.now();
  }

  isShut(): boolean {
    if (!this.live().length) return false;
    return this.#jobs > 0 || this.#parts.now() < this.#lingersFromMs + this.#parts.lingerMs;
  }

  /** Nothing else would start held work at the moment the gate opens by itself. */
  wakeAtEnd(): void {
    const ends = this.live().map(({ untilMs }) => untilMs);
    if (this.#jobs === 0) ends.push(this.#lingersFromMs + this.#parts.lingerMs);
    const atMs = Math.min(...ends);
    if (!Number.isFinite(atMs) || (this.#wake && this.#wake.atMs <= atMs)) return;
    this.#wake?.cancel();
    const cancel = this.#parts.after(Math.max(5, atMs - this.#parts.now() + 5), () => {
      this.#wake = undefined;
      this.#parts.opened();
    });
    this.#wake = { atMs, cancel };
  }
}

/** How strongly the focuses lift a job: 0 to `FOCUS_RANKS`. Off screen nothing is lifted. */
export function focusRank(
  focuses: readonly Focus[],
  tag: JobTag | undefined,
  priority: number,
): number {
  const keys = focuses.length ? decodePriority(priority) : undefined;
  if (!keys?.inView) return 0;
  let rank = 0;
  for (const { match } of focuses) rank = Math.max(rank, rankOf(match, tag, keys));
  return rank;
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
