// Computes more of the avalanche layer than the view needs while the map rests: outward from what is
// seen, one job at a time, under a limit of memory. The first touch stops it.
import { cancelIdle, type IdleHandle, scheduleIdle } from '../../core/idle.ts';
import type { IdleCandidate } from '../../merc/scene/avalanche/idle.ts';

/**
 * Quiet time after a touch or a camera move, unless the caller of pause gives another.
 */
const DEFAULT_IDLE_DELAY_MS = 350;
const DEFAULT_IDLE_TIMEOUT_MS = 600;
const DEFAULT_MAX_INFLIGHT = 1;
/**
 * How often a busy queue is looked at again.
 */
const DEFAULT_YIELD_RETRY_MS = 250;
export const DESKTOP_IDLE_MAX_BYTES = 32 * 1024 * 1024;
export const PHONE_IDLE_MAX_BYTES = 12 * 1024 * 1024;
const FAILURE_COOLDOWN_MS = 15_000;

/** A job that gave up though it was wanted rests this long. */
const GAVE_UP_MS = 1000;

/** Less than this much idle time is not worth starting in. */
const LEAST_LEFT_MS = 1;

/**
 * Where timeRemaining is missing, the time left counts as unlimited.
 */
interface IdleDeadline {
  timeRemaining?(): number;
}

/**
 * Leave an option out to get its default: one given as undefined would replace it.
 */
export interface IdleExtenderOptions {
  readonly enabled?: boolean;
  readonly idleDelayMs?: number;
  readonly idleTimeoutMs?: number;
  readonly maxInflight?: number;
  /** 0 switches it off. */
  readonly maxBytes?: number;
  readonly now?: () => number;
  readonly scheduleIdle?: (step: (deadline: IdleDeadline) => void, timeoutMs: number) => unknown;
  readonly cancelIdle?: (handle: unknown) => void;
  readonly setTimeoutFn?: (callback: () => void, ms: number) => unknown;
  readonly clearTimeoutFn?: (handle: unknown) => void;
  readonly isActive?: () => boolean;
  readonly isCameraBusy?: () => boolean;
  readonly isQueueBusy?: () => boolean;
  /** Bytes that its results hold now. */
  readonly usedBytes?: () => number;
  /**
   * Asked anew in each slice, so finished work should no longer be listed. Null and empty entries
   * are allowed.
   */
  readonly collectCandidates?: () => readonly (IdleCandidate | null | undefined)[] | null;
  readonly onPauseChange?: ((isPaused: boolean) => void) | null;
  readonly onProgress?: ((candidate: IdleCandidate) => void) | null;
}

const DEFAULTS: Required<IdleExtenderOptions> = {
  enabled: true,
  idleDelayMs: DEFAULT_IDLE_DELAY_MS,
  idleTimeoutMs: DEFAULT_IDLE_TIMEOUT_MS,
  maxInflight: DEFAULT_MAX_INFLIGHT,
  maxBytes: DESKTOP_IDLE_MAX_BYTES,
  now: () => performance.now(),
  scheduleIdle,
  cancelIdle: (handle) => cancelIdle(handle as IdleHandle),
  setTimeoutFn: (callback, ms) => setTimeout(callback, ms),
  clearTimeoutFn: (handle) => clearTimeout(handle as ReturnType<typeof setTimeout>),
  isActive: () => true,
  isCameraBusy: () => false,
  isQueueBusy: () => false,
  usedBytes: () => 0,
  collectCandidates: () => null,
  onPauseChange: null,
  onProgress: null,
};

export class AvyIdleExtender {
  readonly #o: Required<IdleExtenderOptions>;
  readonly #maxInflight: number;
  #maxBytes: number;
  #isEnabled: boolean;
  #isDisposed = false;
  #isPaused = false;
  /** Bytes in use when the limit was met; infinite while it is not. */
  #cappedAt = Infinity;
  /** Raised by whatever makes running work unwanted. */
  #generation = 0;
  /**
   * On the clock of now(); before this moment no slice may start work.
   */
  #quietUntilMs = 0;
  #idleHandle: unknown = null;
  #delayTimer: unknown = null;
  #yieldTimer: unknown = null;
  /**
   * Running jobs by key, with the bytes each is expected to add. A stopped job stays here until
   * its promise settles, and holds its slot until then.
   */
  readonly #inflight = new Map<string, number>();
  /**
   * Keys that may not start again before the given time, after a failure or after giving up.
   */
  readonly #restingUntilMs = new Map<string, number>();
  /**
   * Sum of the estimates in #inflight; added to the bytes in use, so that jobs under way count
   * towards the limit before their results exist.
   */
  #pendingBytes = 0;
  readonly #counts = {
    slices: 0,
    started: 0,
    completed: 0,
    failed: 0,
    yielded: 0,
    pauses: 0,
    cappedStops: 0,
  };

  constructor(options: IdleExtenderOptions = {}) {
    this.#o = { ...DEFAULTS, ...options };
    // At least one whole job: 0 becomes 1, and 2.9 becomes 2.
    this.#maxInflight = Math.max(1, Math.floor(this.#o.maxInflight));
    this.#maxBytes = Math.max(0, this.#o.maxBytes);
    this.#isEnabled = this.#o.enabled;
  }

  /** Stops at once, and stays quiet for a while. */
  pause(delayMs = this.#o.idleDelayMs): void {
    if (this.#isDisposed) return;
    // Running jobs are not aborted from here. Their alive check turns false, and it is up to them
    // to look at it.
    this.#generation++;
    this.#counts.pauses++;
    this.#cappedAt = Infinity;
    // The later end wins, so a short pause cannot cut a longer one: quiet until 360, paused for
    // 350 at 310, gives 660.
    this.#quietUntilMs = Math.max(this.#quietUntilMs, this.#o.now() + Math.max(0, delayMs));
    // Must come before arming: _armDelay keeps a timer that is already set, and that one would
    // wake too early.
    this._cancelPendingTimers();
    this._setPaused(true);
    if (this.#mayWork()) this._armDelay();
  }

  onInput(): void {
    this.pause();
  }

  onCameraMove(): void {
    this.pause();
  }

  /** Steps aside for what the map waits for. */
  yieldToQueue(): void {
    if (this.#isDisposed || !this.#isEnabled) return;
    // A retry that finds everything already stopped neither raises the generation nor counts as
    // another yield.
    if (!this.#isPaused || this.#idleHandle || this.#delayTimer || this.#inflight.size) {
      this.#generation++;
      this.#counts.yielded++;
    }
    this.#cancelIdle();
    this.#clearDelay();
    this._setPaused(true);
    // One retry at a time. If work is switched off or inactive none is set, and a later kick has
    // to start it again.
    if (this.#yieldTimer || !this.#mayWork()) return;
    this.#yieldTimer = this.#o.setTimeoutFn(() => {
      this.#yieldTimer = null;
      this.kick();
    }, DEFAULT_YIELD_RETRY_MS);
  }

  setEnabled(isOn: boolean): void {
    if (this.#isEnabled === isOn) return;
    this.#isEnabled = isOn;
    if (isOn) {
      this.#cappedAt = Infinity;
      this.kick();
      return;
    }
    this.#generation++;
    this._cancelPendingTimers();
    this._setPaused(true);
  }

  setMaxBytes(bytes: number): void {
    this.#maxBytes = Math.max(0, bytes);
    this.#cappedAt = Infinity;
    const used = this.#o.usedBytes();
    // Running jobs go on when there is still room under the new limit; otherwise they become
    // unwanted below.
    if (this.#maxBytes > 0 && used < this.#maxBytes) {
      this.kick();
      return;
    }
    this.#generation++;
    this._cancelPendingTimers();
    // Remembers the usage, so that kicks are refused until some of it is freed. This is not
    // counted as a capped stop.
    if (this.#maxBytes > 0) this.#cappedAt = used;
    this._setPaused(true);
  }

  /** Asks for the next slice; true when there is one, or as many jobs run as may. */
  kick(): boolean {
    if (this.#isDisposed || !this.#isEnabled || this.#maxBytes === 0) return false;
    // This kick takes the place of the waiting retry; #mustWait sets a new one if the queue is
    // still busy.
    this.#clearYield();
    if (!this.#o.isActive()) {
      this._cancelPendingTimers();
      return false;
    }
    if (this.#mustWait()) return false;
    const used = this.#o.usedBytes();
    const isFull = used + this.#pendingBytes >= this.#maxBytes;
    // After a stop, usage must fall below what it was then. Otherwise, at 31.95 of 32 MiB, each
    // kick would schedule a slice that stops at the same too large job.
    if (isFull || used >= this.#cappedAt) {
      this.#cap(used);
      this._setPaused(true);
      return false;
    }
    this.#cappedAt = Infinity;
    this._setPaused(false);
    // At most one slice is scheduled at a time. With all slots taken none is needed, since a job
    // that ends kicks again.
    if (!this.#idleHandle && this.#inflight.size < this.#maxInflight) this.#schedule();
    return true;
  }

  stats() {
    return {
      enabled: this.#isEnabled,
      paused: this.#isPaused,
      capped: this.#cappedAt < Infinity,
      inflight: this.#inflight.size,
      pendingBytes: this.#pendingBytes,
      usedBytes: this.#o.usedBytes(),
      maxBytes: this.#maxBytes,
      ...this.#counts,
    };
  }

  dispose(): void {
    // Set first, so that jobs settling later neither kick nor note a rest. As #inflight is emptied
    // too, their estimates are not subtracted again.
    this.#isDisposed = true;
    this.#generation++;
    this._cancelPendingTimers();
    this.#inflight.clear();
    this.#restingUntilMs.clear();
    this.#pendingBytes = 0;
    this._setPaused(true);
  }

  _cancelPendingTimers(): void {
    this.#cancelIdle();
    this.#clearDelay();
    this.#clearYield();
  }

  _setPaused(isPaused: boolean): void {
    // Tells the listener of changes only, so callers may set the same state repeatedly.
    if (this.#isPaused === isPaused) return;
    this.#isPaused = isPaused;
    this.#o.onPauseChange?.(isPaused);
  }

  _armDelay(): void {
    if (this.#delayTimer || this.#isDisposed || !this.#isEnabled || this.#maxBytes === 0) return;
    // Rounded up, so that the timer does not aim at a moment just before the quiet ends.
    const ms = Math.max(0, Math.ceil(this.#quietUntilMs - this.#o.now()));
    this.#delayTimer = this.#o.setTimeoutFn(() => {
      // Cleared before the kick, which may have to arm a new delay and could not while this handle
      // stood.
      this.#delayTimer = null;
      this.kick();
    }, ms);
  }

  /** One slice: chooses work and starts it. */
  _step(deadline: IdleDeadline): void {
    this.#idleHandle = null;
    // The state may have changed between scheduling and now, so the checks of kick are made again.
    if (this.#isDisposed || !this.#mayWork() || this.#mustWait()) return;
    if ((deadline.timeRemaining?.() ?? Infinity) <= LEAST_LEFT_MS) {
      this.#schedule();
      return;
    }
    this._setPaused(false);
    this.#counts.slices++;
    const startMs = this.#o.now();
    // Listing and starting work call out to other code, which may pause the extender; the loop
    // compares this number to notice.
    const generation = this.#generation;
    for (const candidate of inOrder(this.#o.collectCandidates() ?? [])) {
      const isResting = (this.#restingUntilMs.get(candidate.key) ?? 0) > startMs;
      // Skipped before the limits are checked, so that a resting or running job does not end the
      // slice for those behind it.
      if (isResting || this.#inflight.has(candidate.key)) continue;
      // Holds within the loop as well, because #start enters its job in #inflight before it first
      // waits.
      if (this.#inflight.size >= this.#maxInflight) return;
      if (this.#o.isCameraBusy() || this.#o.isQueueBusy()) return;
      if (generation !== this.#generation) return;
      const used = this.#o.usedBytes() + this.#pendingBytes;
      const estimate = Math.max(0, candidate.estBytes ?? 0);
      // A job may fill the limit exactly. One without an estimate starts as long as anything is
      // free. One that does not fit ends the slice, so smaller jobs behind it do not overtake it.
      if (used >= this.#maxBytes || (estimate > 0 && used + estimate > this.#maxBytes)) {
        this.#cap(this.#o.usedBytes());
        return;
      }
      // Not awaited: with more than one slot, the loop goes on to fill the others.
      void this.#start(candidate, estimate, generation);
    }
  }

  async #start(candidate: IdleCandidate, estimate: number, generation: number): Promise<void> {
    const { key } = candidate;
    this.#inflight.set(key, estimate);
    this.#pendingBytes += estimate;
    this.#counts.started++;
    const alive = () =>
      !this.#isDisposed &&
      this.#isEnabled &&
      generation === this.#generation &&
      this.#o.isActive() &&
      !this.#o.isCameraBusy() &&
      !this.#o.isQueueBusy();
    try {
      // Only false means giving up; a job that returns nothing counts as done. A plain value works
      // as well as a promise.
      const isDone = (await candidate.run(alive)) !== false;
      this.#forget(key);
      if (isDone) {
        this.#counts.completed++;
        this.#o.onProgress?.(candidate);
      } else {
        this.#counts.yielded++;
        // A job stopped by a touch or the queue gets no rest, so it can be taken up again as soon
        // as work resumes.
        if (alive()) this.#restingUntilMs.set(key, this.#o.now() + GAVE_UP_MS);
      }
    } catch {
      this.#forget(key);
      this.#counts.failed++;
      if (!this.#isDisposed) {
        this.#restingUntilMs.set(key, this.#o.now() + FAILURE_COOLDOWN_MS);
      }
    }
    // Keeps the chain going, one slice after another, until a slice finds nothing to start. During
    // a quiet time this kick only waits.
    if (!this.#isDisposed && this.#isEnabled && this.#o.isActive()) this.kick();
  }

  #forget(key: string): void {
    const estimate = this.#inflight.get(key);
    // Compared with undefined, since an estimate of 0 is valid. Nothing is found once dispose has
    // emptied the map.
    if (estimate === undefined) return;
    this.#inflight.delete(key);
    this.#pendingBytes = Math.max(0, this.#pendingBytes - estimate);
  }

  /** Puts itself off while the camera, the queue or a recent touch goes first. */
  #mustWait(): boolean {
    if (this.#o.isCameraBusy()) {
      // Starts the quiet time afresh, so work resumes only a full delay after the last check that
      // found the camera moving.
      this.pause();
      return true;
    }
    if (this.#o.isQueueBusy()) {
      this.yieldToQueue();
      return true;
    }
    if (this.#o.now() >= this.#quietUntilMs) return false;
    this._setPaused(true);
    this._armDelay();
    return true;
  }

  #mayWork = () => this.#isEnabled && this.#maxBytes > 0 && this.#o.isActive();

  #cap(used: number): void {
    // The first figure stands until the cap is lifted, so repeated stops count once.
    if (this.#cappedAt < Infinity) return;
    this.#cappedAt = used;
    this.#counts.cappedStops++;
  }

  #schedule(): void {
    this.#idleHandle = this.#o.scheduleIdle(
      (deadline) => this._step(deadline),
      this.#o.idleTimeoutMs,
    );
  }

  #cancelIdle(): void {
    if (this.#idleHandle) this.#o.cancelIdle(this.#idleHandle);
    this.#idleHandle = null;
  }

  #clearDelay(): void {
    if (this.#delayTimer) this.#o.clearTimeoutFn(this.#delayTimer);
    this.#delayTimer = null;
  }

  #clearYield(): void {
    if (this.#yieldTimer) this.#o.clearTimeoutFn(this.#yieldTimer);
    this.#yieldTimer = null;
  }
}

/** What is seen first, then the nearest. */
function inOrder(candidates: readonly (IdleCandidate | null | undefined)[]): IdleCandidate[] {
  // The filter makes a copy, so neither sorting nor a job that edits the caller's list disturbs
  // the loop. Without a distance a candidate counts as 0, the nearest; equals keep their order.
  return candidates
    .filter((candidate) => candidate != null)
    .sort(
      (a, b) =>
        Number(b.inView ?? false) - Number(a.inView ?? false) || (a.dist ?? 0) - (b.dist ?? 0),
    );
}
