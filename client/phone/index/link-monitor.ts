// Is the link good enough for work in the background? Judged by how the last answers came.

interface LinkSample {
  readonly t: number;
  readonly startMs: number;
  readonly bytes: number;
  readonly ok: boolean;
}

export interface LinkMonitorOptions {
  readonly now?: () => number;
  readonly windowMs?: number;
  readonly maxSamples?: number;
  /** An answer that begins later than this is a slow one. */
  readonly slowMs?: number;
}

export class LinkMonitor {
  readonly #now: () => number;
  readonly #windowMs: number;
  readonly #maxSamples: number;
  readonly #slowMs: number;
  #samples: readonly LinkSample[];

  constructor({
    now = Date.now,
    windowMs = 60_000,
    maxSamples = 12,
    slowMs = 2000,
  }: LinkMonitorOptions = {}) {
    this.#now = now;
    this.#windowMs = windowMs;
    this.#maxSamples = maxSamples;
    this.#slowMs = slowMs;
    this.#samples = [];
  }

  /** `startMs`: how long the answer took to begin, or the request to fail. */
  record({ startMs = 0, bytes = 0, ok = true }: Partial<Omit<LinkSample, 't'>>): void {
    const sample = {
      t: this.#now(),
      startMs: Math.max(0, startMs || 0),
      bytes: Math.max(0, bytes || 0),
      ok,
    };
    this.#samples = this.#recent([...this.#samples, sample]);
  }

  /** Until an answer of the last minute was a good one, the link counts as poor. */
  isPoor({
    onLine = true,
    effectiveType = null,
    forced = false,
  }: {
    readonly onLine?: boolean;
    readonly effectiveType?: string | null;
    readonly forced?: boolean;
  } = {}): boolean {
    if (forced || !onLine || effectiveType === 'slow-2g' || effectiveType === '2g') return true;
    this.#samples = this.#recent(this.#samples);
    const delaysMs = this.#samples
      .filter(({ ok }) => ok)
      .map(({ startMs }) => startMs)
      .sort((a, b) => a - b);
    if (!delaysMs.length) return true;
    const newest = this.#samples.slice(-2);
    if (newest.length === 2 && newest.every(({ ok }) => !ok)) return true;
    return delaysMs[Math.floor(delaysMs.length / 2)] > this.#slowMs;
  }

  #recent(samples: readonly LinkSample[]): readonly LinkSample[] {
    const oldest = this.#now() - this.#windowMs;
    return samples.filter(({ t }) => t >= oldest).slice(-this.#maxSamples);
  }
}
