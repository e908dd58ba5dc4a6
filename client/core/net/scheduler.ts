// The one queue before every heavy download. Lanes bound how many reads run at once; what goes first
// is said by a priority function from outside and by what the user just asked for. Time comes from
// the clock it is given.
import { type Focus, FocusList, type FocusMatch, focusRank } from './focus-list.ts';
import { FOCUS_LIFT, ON_SCREEN, yieldsToFocus } from './job-priority.ts';
import type { JobTag } from './job-tag.ts';

export const ABANDON_TIMEOUT_MS = 30_000;
export const FOCUS_LINGER_MS = 1500;
export const GATE_OTHERS = 3;
/** Reads as on screen and of the first class. */
export const DEFAULT_PRIO = 1e12;

/** How a read ends that nobody wants any more: no failure, and no reason to wait before asking again. */
export interface StaleError extends Error {
  readonly stale: true;
  readonly key: string;
  readonly reason: StaleReason;
}

export type StaleReason = 'dropped' | 'jump' | 'aborted';

export function staleError(reason: StaleReason, key: string): StaleError {
  return Object.assign(new Error(`${reason}: ${key}`), { stale: true as const, key, reason });
}

export const isStale = (error: unknown): error is StaleError =>
  error instanceof Error && (error as Partial<StaleError>).stale === true;

/** A whole number, smaller first; null or undefined when nobody wants the job. */
export type PriorityFunction = (
  tag: JobTag | undefined,
  job: SchedulerJob,
) => number | null | undefined;

export interface SchedulerRequest<Value> {
  /** Identity of the read: requests for one key share it. */
  key: string;
  lane: string;
  tag?: JobTag;
  /** May be called again, with a fresh signal, after the read was put back. */
  start(signal: AbortSignal): Value | Promise<Value>;
  alive?(): boolean;
  /** Counts only while no priority function is installed. */
  prio?: number;
  /** Receives a value that came after its consumer was gone. */
  disposeResult?(value: Value): void;
}

export interface SchedulerJob {
  readonly key: string;
  readonly lane: string;
  readonly tag: JobTag | undefined;
  readonly state: 'queued' | 'inflight' | 'settled';
}

interface Job extends SchedulerJob {
  tag: JobTag | undefined;
  state: SchedulerJob['state'];
  readonly home: Lane;
  readonly start: (signal: AbortSignal) => unknown;
  alive: (() => boolean) | undefined;
  readonly disposeResult: ((value: never) => void) | undefined;
  /** Background work, by its tag: waits until nothing else is wanted. */
  idle: boolean;
  /** With the focus's lift, and without it. Infinity: nobody wants it. */
  prio: number;
  basePrio: number;
  focused: boolean;
  readonly seq: number;
  /** Its consumer has been answered. */
  gone: boolean;
  op: JobAttempt | undefined;
  readonly promise: Promise<unknown>;
  readonly resolve: (value: unknown) => void;
  readonly reject: (error: unknown) => void;
}

/** One start of a job. It holds its slot until its read settles, also when it was aborted. */
interface JobAttempt {
  readonly job: Job;
  readonly controller: AbortController;
  settled: boolean;
  released: boolean;
  /** Cut loose: its outcome no longer answers the consumer directly. */
  orphan: boolean;
  idle: boolean;
  cancelRelease: (() => void) | undefined;
}

type Outcome = { value: unknown } | { error: unknown };

interface Lane {
  readonly name: string;
  readonly max: number;
  /** Always in job order. */
  queued: Job[];
  inflight: number;
  started: number;
}

export interface SchedulerOptions {
  lanes?: Record<string, number>;
  net?: number;
  reserve?: number;
  slow?: boolean;
  now?: () => number;
  after?: (waitMs: number, run: () => void) => () => void;
  abandonTimeoutMs?: number;
  focusLingerMs?: number;
  gateOthers?: number;
  idleMax?: number;
}

const cap = (limit: number) => (Number.isFinite(limit) ? Math.max(0, Math.floor(limit)) : Infinity);

const isIdle = (tag: JobTag | undefined) => tag?.avyIdle === true;

function byPriority(a: Job, b: Job): number {
  if (a.idle !== b.idle) return a.idle ? 1 : -1;
  return a.prio - b.prio || a.seq - b.seq;
}

const platformAfter = (waitMs: number, run: () => void) => {
  const timer = setTimeout(run, waitMs);
  return () => clearTimeout(timer);
};

const COUNTERS = {
  requested: 0,
  started: 0,
  done: 0,
  failed: 0,
  dropped: 0,
  aborted: 0,
  dedup: 0,
  forceReleased: 0,
  abandonedBytes: 0,
  abandonedDone: 0,
  requeued: 0,
  focusSet: 0,
  focusedStarts: 0,
  jumps: 0,
  jumpDropped: 0,
};

const TALLY = {
  requested: 0,
  started: 0,
  done: 0,
  failed: 0,
  dropped: 0,
  aborted: 0,
  abandonedDone: 0,
  requeued: 0,
};

export class Scheduler {
  /** Jobs whose consumer waits, by key. */
  readonly jobs: ReadonlyMap<string, SchedulerJob>;
  /** Told true with each new foreground job, and false whenever a change leaves none. */
  onForegroundChange: ((busy: boolean) => void) | undefined;

  readonly #jobs = new Map<string, Job>();
  readonly #lanes: Lane[];
  readonly #net: number;
  readonly #reserve: number;
  readonly #now: () => number;
  readonly #after: NonNullable<SchedulerOptions['after']>;
  readonly #abandonTimeoutMs: number;
  readonly #focusLingerMs: number;
  readonly #gateOthers: number;
  readonly #idleMax: number;

  /** Jobs in flight whose consumer waits. */
  readonly #running = new Set<Job>();
  /** Abandoned attempts that still hold their slot. */
  readonly #releasing = new Set<JobAttempt>();
  readonly #focuses = new FocusList();
  readonly #counters = { ...COUNTERS };
  readonly #byKind: Record<string, typeof TALLY> = {};
  #slow: boolean;
  #inflightTotal = 0;
  #idleInflight = 0;
  #seq = 0;
  #prioFn: PriorityFunction | undefined;
  #focusedJobs = 0;
  #focusSeenAt = -Infinity;
  #wake: { atMs: number; cancel: () => void } | undefined;
  #filling = false;
  #fillAgain = false;
  #hasWarned = false;

  constructor({
    lanes = {},
    net = Infinity,
    reserve = 1,
    slow = false,
    now = Date.now,
    after = platformAfter,
    abandonTimeoutMs = ABANDON_TIMEOUT_MS,
    focusLingerMs = FOCUS_LINGER_MS,
    gateOthers = GATE_OTHERS,
    idleMax = 1,
  }: SchedulerOptions = {}) {
    this.jobs = this.#jobs;
    this.#lanes = Object.entries(lanes).map(([name, max]) => ({
      name,
      max: cap(max),
      queued: [],
      inflight: 0,
      started: 0,
    }));
    this.#net = cap(net);
    this.#reserve = Math.max(0, reserve);
    this.#slow = slow;
    this.#now = now;
    this.#after = after;
    this.#abandonTimeoutMs = Math.max(0, abandonTimeoutMs);
    this.#focusLingerMs = focusLingerMs;
    this.#gateOthers = gateOthers;
    this.#idleMax = cap(idleMax);
  }

  request<Value>(ask: SchedulerRequest<Value>): Promise<Value> {
    const home = this.#lanes.find(({ name }) => name === ask.lane);
    if (!home) throw new Error(`sched: unknown lane "${ask.lane}" for key "${ask.key}"`);
    if (typeof ask.start !== 'function') {
      throw new Error(`sched: start must be a function for key "${ask.key}"`);
    }
    const known = this.#jobs.get(ask.key);
    const job = known ?? this.#enter(ask, home);
    if (known) this.#join(known, ask);
    return job.promise as Promise<Value>;
  }

  /** Re-sorts nothing by itself. */
  setPriority(rule: PriorityFunction | null | undefined): void {
    this.#prioFn = typeof rule === 'function' ? rule : undefined;
  }

  setSlow(on: boolean): void {
    if (this.#slow === on) return;
    this.#slow = on;
    this.pump();
  }

  /** Starts what may start. A call from within a callback makes the running pump go round again. */
  pump(): void {
    if (this.#filling) {
      this.#fillAgain = true;
      return;
    }
    this.#filling = true;
    try {
      do {
        this.#fillAgain = false;
        this.#fill();
      } while (this.#fillAgain);
    } finally {
      this.#filling = false;
    }
    this.#notifyIdle();
  }

  clear(): void {
    for (const lane of this.#lanes) for (const job of lane.queued.splice(0)) this.#drop(job);
    for (const job of [...this.#running]) this.#abort(job);
    this.#notifyIdle();
  }

  hasForegroundWork(): boolean {
    if (this.#gate().isShut) return true;
    for (const job of this.#jobs.values()) if (!job.idle) return true;
    return false;
  }

  /** What the user just asked for goes first; without a `match` the label's focus ends. */
  setFocus({
    label = 'focus',
    match,
    ms = 20_000,
    preempt = true,
  }: {
    label?: string;
    match?: FocusMatch;
    ms?: number;
    preempt?: boolean;
  }) {
    if (typeof match !== 'function') return this.clearFocus(label);
    const nowMs = this.#now();
    this.#focuses.set({ label, match, until: nowMs + Math.max(0, ms), preempt });
    this.#focusSeenAt = nowMs;
    this.#counters.focusSet++;
    return this.resort();
  }

  clearFocus(label?: string) {
    const result = this.#focuses.clear(label) ? this.resort() : undefined;
    this.#notifyIdle();
    return result;
  }

  /** Drops the queued work of a view that the user leaves; tells how much. */
  jump(droppable?: (tag: JobTag | undefined, job: SchedulerJob) => boolean): number {
    const isLeft = (job: Job) => {
      if (job.gone || job.focused) return false;
      try {
        return droppable ? droppable(job.tag, job) : true;
      } catch {
        return false;
      }
    };
    const left = this.#lanes.flatMap((lane) => lane.queued.filter(isLeft));
    this.#takeOut(left);
    for (const job of left) this.#drop(job, 'jump');
    this.#counters.jumps++;
    this.#counters.jumpDropped += left.length;
    this.pump();
    return left.length;
  }

  /** Asks for every job's priority again, and withdraws what nobody wants. */
  resort(): { dropped: number; aborted: number; queued: number; inflight: number } {
    const focuses = this.#focuses.live(this.#now());
    const dropped: Job[] = [];
    const aborted: Job[] = [];
    for (const job of this.#jobs.values()) {
      this.#rate(job, focuses);
      if (!this.#isWanted(job)) (job.state === 'queued' ? dropped : aborted).push(job);
    }
    this.#takeOut(dropped);
    for (const lane of this.#lanes) lane.queued.sort(byPriority);
    for (const job of dropped) this.#drop(job);
    for (const job of aborted) this.#abort(job);
    if (this.#gate().isShut) this.#preempt();
    this.pump();
    const { queued, inflight } = this.#totals();
    return { dropped: dropped.length, aborted: aborted.length, queued, inflight };
  }

  /** For diagnosis only. */
  stats() {
    const gate = this.#gate();
    return {
      ...this.#counters,
      ...this.#totals(),
      idleInflight: this.#idleInflight,
      abandoning: this.#releasing.size,
      byLane: Object.fromEntries(
        this.#lanes.map(({ name, queued, inflight, started }) => [
          name,
          { queued: queued.length, inflight, started },
        ]),
      ),
      byKind: structuredClone(this.#byKind),
      focus: {
        live: this.#focuses.live(this.#now()).map(({ label }) => label),
        gate: gate.isShut,
        focusedOutstanding: gate.focusedJobs,
      },
    };
  }

  #totals() {
    return {
      queued: this.#lanes.reduce((sum, lane) => sum + lane.queued.length, 0),
      inflight: this.#lanes.reduce((sum, lane) => sum + lane.inflight, 0),
    };
  }

  #enter<Value>(ask: SchedulerRequest<Value>, home: Lane): Job {
    let resolve: Job['resolve'] = () => {};
    let reject: Job['reject'] = () => {};
    const promise = new Promise<unknown>((onValue, onError) => {
      resolve = onValue;
      reject = onError;
    });
    const job: Job = {
      key: ask.key,
      lane: home.name,
      home,
      tag: ask.tag,
      idle: isIdle(ask.tag),
      start: ask.start,
      alive: ask.alive,
      disposeResult: ask.disposeResult,
      prio: ask.prio ?? DEFAULT_PRIO,
      basePrio: ask.prio ?? DEFAULT_PRIO,
      focused: false,
      seq: this.#seq++,
      state: 'queued',
      gone: false,
      op: undefined,
      promise,
      resolve,
      reject,
    };
    this.#rate(job);
    this.#count('requested', job);
    this.#jobs.set(job.key, job);
    this.#insert(job);
    if (job.focused) this.#focusArrived();
    if (!job.idle) this.#foregroundArrived();
    this.pump();
    return job;
  }

  #join(job: Job, ask: SchedulerRequest<never> | SchedulerRequest<unknown>): void {
    this.#counters.dedup++;
    const wouldDemote = !job.idle && isIdle(ask.tag);
    const isPromoted = job.idle && ask.tag !== undefined && !isIdle(ask.tag);
    if (ask.tag && !wouldDemote) job.tag = ask.tag;
    if (isPromoted) {
      job.idle = false;
      job.alive = ask.alive;
    }
    if (!wouldDemote) {
      if (ask.prio !== undefined) this.#setPrio(job, ask.prio);
      else if (isPromoted || (ask.tag && this.#prioFn)) this.#rate(job);
    }
    if (job.state === 'queued') {
      this.#unqueue(job);
      this.#insert(job);
    }
    if (isPromoted) {
      if (job.op?.idle) this.#bringForward(job, job.op);
      this.#foregroundArrived();
      this.pump();
    }
    if (job.focused) this.#focusArrived();
  }

  /** A background read that is wanted now goes on in a slot of its lane, or queues for one. */
  #bringForward(job: Job, attempt: JobAttempt): void {
    if (!this.#hasSlot(job.home) || this.#inflightTotal >= this.#net) {
      this.#requeue(job);
      return;
    }
    attempt.idle = false;
    this.#idleInflight--;
    job.home.inflight++;
    this.#inflightTotal++;
  }

  #foregroundArrived(): void {
    this.#tell(true);
    if (this.#idleInflight === 0) return;
    for (const job of [...this.#running]) {
      if (job.op?.idle && !this.#isAlive(job)) this.#abort(job);
    }
  }

  #insert(job: Job): void {
    const { queued } = job.home;
    let low = 0;
    let high = queued.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (byPriority(queued[middle], job) > 0) high = middle;
      else low = middle + 1;
    }
    queued.splice(low, 0, job);
  }

  #unqueue(job: Job): void {
    const { queued } = job.home;
    const place = queued.indexOf(job);
    if (place >= 0) queued.splice(place, 1);
  }

  #takeOut(jobs: readonly Job[]): void {
    if (!jobs.length) return;
    const out = new Set(jobs);
    for (const lane of this.#lanes) lane.queued = lane.queued.filter((job) => !out.has(job));
  }

  #rate(job: Job, focuses?: readonly Focus[]): void {
    let base = job.basePrio;
    if (this.#prioFn) {
      try {
        base = this.#prioFn(job.tag, job) ?? Infinity;
      } catch (error) {
        this.#warn(error); // the job keeps the number it had
      }
    }
    this.#setPrio(job, base, focuses);
  }

  #setPrio(job: Job, base: number, focuses = this.#focuses.live(this.#now())): void {
    // Background work waits for the gate, so lifting it would keep the gate shut for nothing.
    const rank = focuses.length && !job.idle ? focusRank(focuses, job.tag, base) : 0;
    const focused = rank > 0;
    if (focused !== job.focused) this.#focusedJobs += focused ? 1 : -1;
    job.focused = focused;
    job.basePrio = base;
    job.prio = base - rank * FOCUS_LIFT;
  }

  #isAlive(job: Job): boolean {
    if (!job.alive) return true;
    try {
      return job.alive();
    } catch (error) {
      this.#warn(error);
      return true;
    }
  }

  #isWanted = (job: Job) => job.prio < Infinity && this.#isAlive(job);

  /**
   * Shut while focused work is outstanding, and a little longer: between an index file and the tiles
   * that it lists, work of the view being left would start.
   */
  #gate(): { isShut: boolean; focusedJobs: number } {
    const nowMs = this.#now();
    if (!this.#focuses.live(nowMs).length) return { isShut: false, focusedJobs: 0 };
    if (this.#focusedJobs > 0) {
      this.#focusSeenAt = nowMs;
      return { isShut: true, focusedJobs: this.#focusedJobs };
    }
    return { isShut: nowMs - this.#focusSeenAt < this.#focusLingerMs, focusedJobs: 0 };
  }

  #focusArrived(): void {
    this.#focusSeenAt = this.#now();
    this.#preempt();
  }

  #preempt(): void {
    if (!this.#focuses.live(this.#now()).some(({ preempt }) => preempt)) return;
    for (const job of [...this.#running]) {
      if (!job.focused && yieldsToFocus(job.prio)) this.#requeue(job);
    }
  }

  /** Nothing else would start held work at the moment the gate opens by itself. */
  #wakeAtGateEnd(focusedJobs: number): void {
    const nowMs = this.#now();
    const ends = this.#focuses.live(nowMs).map(({ until }) => until);
    if (focusedJobs === 0 && ends.length) ends.push(this.#focusSeenAt + this.#focusLingerMs);
    const atMs = Math.min(...ends);
    if (!Number.isFinite(atMs) || (this.#wake && this.#wake.atMs <= atMs)) return;
    this.#wake?.cancel();
    const cancel = this.#after(Math.max(5, atMs - nowMs + 5), () => {
      this.#wake = undefined;
      this.pump();
    });
    this.#wake = { atMs, cancel };
  }

  /** Devices on a slow link load fewer pictures at once. */
  #slots(lane: Lane): number {
    if (!this.#slow || lane.name !== 'imagery') return lane.max;
    return Math.min(lane.max, lane.max <= 8 ? 3 : 5);
  }

  #hasSlot = (lane: Lane) => lane.inflight < this.#slots(lane);

  /** First pictures on screen pass the gate while their lane is under half full. */
  #bypassesGate(lane: Lane, head: Job): boolean {
    return (
      lane.name === 'imagery' &&
      head.basePrio < ON_SCREEN &&
      !this.#slow &&
      lane.inflight < Math.floor(lane.max / 2)
    );
  }

  /** The foreground job at the head of a lane. */
  #head(lane: Lane): Job | undefined {
    const job = lane.queued.at(0);
    return job?.idle === false ? job : undefined;
  }

  /** Starts jobs, one a turn, until no lane has one that may start. */
  #fill(): void {
    const gate = this.#gate();
    let others = 0;
    if (gate.isShut) for (const job of this.#running) if (!job.focused) others++;
    let hasHeld = false;
    let lastOnScreen: Lane | undefined;

    const isFenced = (lane: Lane, head: Job) =>
      gate.isShut &&
      !head.focused &&
      ((others >= this.#gateOthers && !this.#bypassesGate(lane, head)) || yieldsToFocus(head.prio));

    for (;;) {
      this.#cleanHeads();
      let minHead = Infinity;
      let minFree = Infinity;
      for (const lane of this.#lanes) {
        const head = this.#head(lane);
        if (!head) continue;
        minHead = Math.min(minHead, head.prio);
        if (this.#hasSlot(lane) && !isFenced(lane, head)) {
          minFree = Math.min(minFree, head.prio);
        }
      }

      let winner: Job | undefined;
      for (const lane of this.#lanes) {
        const head = this.#head(lane);
        if (!head || !this.#hasSlot(lane)) continue;
        const isOutranked = head.prio > minFree;
        if (isFenced(lane, head) || (gate.isShut && !head.focused && isOutranked)) {
          hasHeld = true;
          continue;
        }
        const isOnScreen = head.prio < ON_SCREEN;
        const isOthersTurn = lastOnScreen !== undefined && lastOnScreen !== lane;
        if (!isOnScreen && (isOthersTurn || minHead < ON_SCREEN)) continue;
        const reserve =
          isOnScreen && this.#bypassesGate(lane, head)
            ? Math.max(this.#reserve, Math.floor(lane.max / 2))
            : this.#reserve;
        if (lane.inflight >= reserve && isOutranked) continue;
        if (!winner || head.prio < winner.prio) winner = head;
      }

      if (winner && this.#inflightTotal < this.#net) {
        winner.home.queued.shift();
        if (gate.isShut && !winner.focused) others++;
        if (winner.prio < ON_SCREEN) lastOnScreen = winner.home;
        this.#start(winner);
        continue;
      }
      if (hasHeld) this.#wakeAtGateEnd(gate.focusedJobs);
      const idle = winner || minHead < Infinity || gate.isShut ? undefined : this.#nextIdle();
      if (!idle) return;
      idle.home.queued.shift();
      this.#start(idle);
    }
  }

  #cleanHeads(): void {
    for (const lane of this.#lanes) {
      for (let head = lane.queued.at(0); head; head = lane.queued.at(0)) {
        if (!head.gone && this.#isWanted(head)) break;
        this.#unqueue(head);
        this.#drop(head);
      }
    }
  }

  /** Background work starts only when nothing else is wanted. */
  #nextIdle(): Job | undefined {
    const isFull = this.#idleInflight >= this.#idleMax || this.#inflightTotal >= this.#net;
    if (isFull || this.hasForegroundWork()) return undefined;
    return this.#lanes
      .filter(this.#hasSlot)
      .flatMap((lane) => lane.queued.slice(0, 1))
      .sort(byPriority)
      .at(0);
  }

  #start(job: Job): void {
    const attempt: JobAttempt = {
      job,
      controller: new AbortController(),
      settled: false,
      released: false,
      orphan: false,
      idle: job.idle,
      cancelRelease: undefined,
    };
    job.state = 'inflight';
    job.op = attempt;
    this.#running.add(job);
    if (attempt.idle) {
      this.#idleInflight++;
    } else {
      job.home.inflight++;
      this.#inflightTotal++;
    }
    job.home.started++;
    this.#count('started', job);
    if (job.focused) this.#counters.focusedStarts++;
    let read: unknown;
    try {
      read = job.start(attempt.controller.signal);
    } catch (error) {
      this.#settle(attempt, { error });
      return;
    }
    Promise.resolve(read).then(
      (value) => this.#settle(attempt, { value }),
      (error: unknown) => this.#settle(attempt, { error }),
    );
  }

  #settle(attempt: JobAttempt, outcome: Outcome): void {
    attempt.settled = true;
    const { job } = attempt;
    if (attempt.orphan && job.gone) {
      if ('value' in outcome) this.#disposeLate(job, outcome.value);
      this.#release(attempt);
      return;
    }
    // A read that was put back and is still wanted: its failure is nobody's, its value saves a start.
    if (attempt.orphan && 'error' in outcome) {
      this.#release(attempt);
      return;
    }
    if (job.state === 'queued') this.#unqueue(job);
    if (job.op && job.op !== attempt) this.#orphan(job.op);
    this.#leave(job);
    if ('value' in outcome) {
      this.#count('done', job);
      job.resolve(outcome.value);
    } else {
      this.#count('failed', job);
      job.reject(outcome.error);
    }
    this.#release(attempt);
  }

  #disposeLate(job: Job, value: unknown): void {
    this.#count('abandonedDone', job);
    try {
      job.disposeResult?.(value as never);
    } catch (error) {
      this.#warn(error);
    }
  }

  /**
   * Gives the slot back: when the read settled, or when it was given up for lost. A read that lands
   * after that has no slot to give, but its job no longer holds others back.
   */
  #release(attempt: JobAttempt): void {
    if (!attempt.released) {
      attempt.released = true;
      attempt.cancelRelease?.();
      this.#releasing.delete(attempt);
      if (attempt.idle) {
        this.#idleInflight--;
      } else {
        attempt.job.home.inflight--;
        this.#inflightTotal--;
      }
    }
    this.pump();
  }

  #orphan(attempt: JobAttempt): void {
    if (attempt.orphan) return;
    attempt.orphan = true;
    if (attempt.job.op === attempt) attempt.job.op = undefined;
    if (attempt.settled) return;
    if (!attempt.idle) {
      this.#releasing.add(attempt);
      if (Number.isFinite(this.#abandonTimeoutMs)) {
        attempt.cancelRelease = this.#after(this.#abandonTimeoutMs, () => {
          this.#counters.forceReleased++;
          this.#release(attempt);
        });
      }
    }
    attempt.controller.abort();
    if (attempt.idle) this.#release(attempt);
  }

  /** The consumer is about to be answered: the key is free for a new job. */
  #leave(job: Job): void {
    job.gone = true;
    job.state = 'settled';
    this.#running.delete(job);
    if (job.focused) this.#focusedJobs--;
    job.focused = false;
    if (this.#jobs.get(job.key) === job) this.#jobs.delete(job.key);
  }

  /** Withdraws a job in flight. */
  #abort(job: Job): void {
    if (job.gone) return;
    this.#leave(job);
    this.#count('aborted', job);
    this.#counters.abandonedBytes += job.tag?.bytes ?? 0;
    job.reject(staleError('aborted', job.key));
    if (job.op) this.#orphan(job.op);
    this.pump();
  }

  /** Answers a job that was taken from its queue. */
  #drop(job: Job, reason: StaleReason = 'dropped'): void {
    if (job.gone) return;
    this.#leave(job);
    this.#count('dropped', job);
    this.#counters.abandonedBytes += job.tag?.bytes ?? 0;
    job.reject(staleError(reason, job.key));
  }

  /** Puts a job in flight back; its consumer goes on waiting. */
  #requeue(job: Job): void {
    if (job.gone || !job.op) return;
    job.state = 'queued';
    this.#running.delete(job);
    this.#count('requeued', job);
    this.#insert(job);
    this.#orphan(job.op);
  }

  #notifyIdle(): void {
    const gate = this.#gate();
    if (gate.isShut && gate.focusedJobs === 0) this.#wakeAtGateEnd(0);
    else if (!gate.isShut && this.onForegroundChange && !this.hasForegroundWork())
      this.#tell(false);
  }

  #tell(isBusy: boolean): void {
    try {
      this.onForegroundChange?.(isBusy);
    } catch (error) {
      this.#warn(error);
    }
  }

  /** Callbacks must not throw; one that does costs a line, not the queue. */
  #warn(error: unknown): void {
    if (!this.#hasWarned) console.warn('sched: a callback threw', error);
    this.#hasWarned = true;
  }

  #count(what: keyof typeof TALLY, job: Job): void {
    const kind = job.tag?.kind || 'other';
    this.#counters[what]++;
    this.#byKind[kind] ??= { ...TALLY };
    this.#byKind[kind][what]++;
  }
}
