// The one queue before every heavy download. Lanes bound how many reads run at once; what goes first
// is said by a priority function from outside and by what the user just asked for. Time comes from
// the clock it is given.
import { browserRuntime, type Clock } from '../runtime.ts';
import { type Focus, FocusGate, type FocusMatch, focusRank } from './focus-gate.ts';
import { JobCounts } from './job-counts.ts';
import { FOCUS_LIFT, ON_SCREEN, yieldsToFocus } from './job-priority.ts';
import type { JobTag } from './job-tag.ts';
import { type Fill, hasSlot, nextLane } from './next-lane.ts';

const ABANDON_TIMEOUT_MS = 30_000;
const FOCUS_LINGER_MS = 1500;
const GATE_OTHERS = 3;
/** Reads as on screen and of the first class. */
const DEFAULT_PRIO = 1e12;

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
  /** Settled once its consumer has been answered, however its read goes on. */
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
  /** The most reads that run at once in each lane. */
  lanes?: Record<string, number>;
  /** The same over all lanes. Background reads do not count. */
  net?: number;
  /** With fewer reads than this, a lane need not wait for another lane's better job. */
  reserve?: number;
  slow?: boolean;
  now?: () => number;
  after?: Clock['after'];
  /** How long a withdrawn read may keep its slot. */
  abandonTimeoutMs?: number;
  focusLingerMs?: number;
  /** The most reads outside the focus while its gate is shut. */
  gateOthers?: number;
  /** The most background reads at once. */
  idleMax?: number;
}

const cap = (limit: number) => (Number.isFinite(limit) ? Math.max(0, Math.floor(limit)) : Infinity);

const isIdle = (tag: JobTag | undefined) => tag?.avyIdle === true;

function byPriority(a: Job, b: Job): number {
  if (a.idle !== b.idle) return a.idle ? 1 : -1;
  return a.prio - b.prio || a.seq - b.seq;
}

export class Scheduler {
  /** Jobs whose consumer waits, by key. */
  readonly jobs: ReadonlyMap<string, SchedulerJob>;
  /** Told true with each new foreground job, and false whenever a change leaves none. */
  onForegroundChange: ((busy: boolean) => void) | undefined;

  readonly #jobs = new Map<string, Job>();
  readonly #lanes: Lane[];
  readonly #net: number;
  readonly #reserve: number;
  readonly #after: Clock['after'];
  readonly #abandonTimeoutMs: number;
  readonly #gateOthers: number;
  readonly #idleMax: number;

  /** Jobs in flight whose consumer waits. */
  readonly #running = new Set<Job>();
  /** Abandoned attempts that still hold their slot. */
  readonly #releasing = new Set<JobAttempt>();
  readonly #gate: FocusGate;
  readonly #counts = new JobCounts();
  #slow: boolean;
  #inflightTotal = 0;
  #idleInflight = 0;
  #seq = 0;
  #prioFn: PriorityFunction | undefined;
  #filling = false;
  #fillAgain = false;
  #hasWarned = false;

  constructor({
    lanes = {},
    net = Infinity,
    reserve = 1,
    slow = false,
    now = Date.now,
    after = browserRuntime.after,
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
    this.#after = after;
    this.#abandonTimeoutMs = Math.max(0, abandonTimeoutMs);
    this.#gateOthers = gateOthers;
    this.#idleMax = cap(idleMax);
    this.#gate = new FocusGate({ now, after, lingerMs: focusLingerMs, opened: () => this.pump() });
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

  /** What the work asks for starts soon after it: to send a dozen requests would hold up a frame. */
  gather(work: () => void): void {
    const isNested = this.#filling;
    this.#filling = true;
    try {
      work();
    } finally {
      this.#filling = isNested;
      if (this.#fillAgain && !isNested) this.#after(0, () => this.pump());
    }
  }

  clear(): void {
    for (const lane of this.#lanes) for (const job of lane.queued.splice(0)) this.#drop(job);
    for (const job of [...this.#running]) this.#abort(job);
    this.#notifyIdle();
  }

  hasForegroundWork(): boolean {
    if (this.#gate.isShut()) return true;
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
    this.#gate.set(label, match, ms, preempt);
    this.#counts.total.focusSet++;
    return this.resort();
  }

  clearFocus(label?: string) {
    const result = this.#gate.clear(label) ? this.resort() : undefined;
    this.#notifyIdle();
    return result;
  }

  /** Drops the queued work of a view that the user leaves; tells how much. */
  jump(droppable?: (tag: JobTag | undefined, job: SchedulerJob) => boolean): number {
    const isLeft = (job: Job) => {
      if (job.state === 'settled' || job.focused) return false;
      try {
        return droppable ? droppable(job.tag, job) : true;
      } catch {
        return false;
      }
    };
    const left = this.#lanes.flatMap((lane) => lane.queued.filter(isLeft));
    this.#takeOut(left);
    for (const job of left) this.#drop(job, 'jump');
    this.#counts.total.jumps++;
    this.#counts.total.jumpDropped += left.length;
    this.pump();
    return left.length;
  }

  /** Asks for every job's priority again, and withdraws what nobody wants. */
  resort(): { dropped: number; aborted: number; queued: number; inflight: number } {
    const focuses = this.#gate.live();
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
    if (this.#gate.isShut()) this.#preempt();
    this.pump();
    const { queued, inflight } = this.#totals();
    return { dropped: dropped.length, aborted: aborted.length, queued, inflight };
  }

  /** For diagnosis only. */
  stats() {
    const isShut = this.#gate.isShut();
    return {
      ...this.#counts.total,
      ...this.#totals(),
      idleInflight: this.#idleInflight,
      abandoning: this.#releasing.size,
      byLane: Object.fromEntries(
        this.#lanes.map(({ name, queued, inflight, started }) => [
          name,
          { queued: queued.length, inflight, started },
        ]),
      ),
      byKind: structuredClone(this.#counts.byKind),
      focus: {
        live: this.#gate.live().map(({ label }) => label),
        gate: isShut,
        focusedOutstanding: isShut ? this.#gate.jobs : 0,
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
      op: undefined,
      promise,
      resolve,
      reject,
    };
    this.#rate(job);
    this.#counts.add('requested', job.tag?.kind);
    this.#jobs.set(job.key, job);
    this.#insert(job);
    if (job.focused) this.#preempt();
    if (!job.idle) this.#foregroundArrived();
    this.pump();
    return job;
  }

  #join(job: Job, ask: SchedulerRequest<never> | SchedulerRequest<unknown>): void {
    this.#counts.total.dedup++;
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
    if (job.focused) this.#preempt();
  }

  /** A background read that is wanted now goes on in a slot of its lane, or queues for one. */
  #bringForward(job: Job, attempt: JobAttempt): void {
    if (!hasSlot(job.home, this.#slow) || this.#inflightTotal >= this.#net) {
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

  #setPrio(job: Job, base: number, focuses = this.#gate.live()): void {
    // Background work waits for the gate, so lifting it would keep the gate shut for nothing.
    const rank = job.idle ? 0 : focusRank(focuses, job.tag, base);
    if (job.state === 'settled') return; // a rule that calls back may end the very job that it rates
    const focused = rank > 0;
    if (focused !== job.focused) this.#gate.count(focused ? 1 : -1);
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

  /** Puts back what can wait while the user's own wish is being read. */
  #preempt(): void {
    if (!this.#gate.live().some(({ preempt }) => preempt)) return;
    for (const job of [...this.#running]) {
      if (!job.focused && yieldsToFocus(job.prio)) this.#requeue(job);
    }
  }

  /** Starts jobs, one a turn, until no lane has one that may start. */
  #fill(): void {
    const fill: Fill<Lane> = {
      isSlow: this.#slow,
      isGateShut: this.#gate.isShut(),
      gateOthers: this.#gateOthers,
      others: 0,
      reserve: this.#reserve,
      lastOnScreen: undefined,
    };
    for (const job of this.#running) if (!job.focused) fill.others++;
    for (;;) {
      this.#cleanHeads();
      if (this.#inflightTotal >= this.#net) return;
      const job = (nextLane(this.#lanes, fill) ?? this.#nextIdleLane())?.queued.shift();
      if (!job) return;
      if (!job.focused) fill.others++;
      if (job.prio < ON_SCREEN) fill.lastOnScreen = job.home;
      this.#start(job);
    }
  }

  #cleanHeads(): void {
    for (const lane of this.#lanes) {
      for (let head = lane.queued.at(0); head; head = lane.queued.at(0)) {
        if (head.state !== 'settled' && this.#isWanted(head)) break;
        this.#unqueue(head);
        this.#drop(head);
      }
    }
  }

  /** Background work starts only when nothing else is wanted. */
  #nextIdleLane(): Lane | undefined {
    if (this.#idleInflight >= this.#idleMax || this.hasForegroundWork()) return undefined;
    return this.#lanes
      .filter((lane) => lane.queued.length && hasSlot(lane, this.#slow))
      .sort((a, b) => byPriority(a.queued[0], b.queued[0]))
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
    this.#counts.add('started', job.tag?.kind);
    if (job.focused) this.#counts.total.focusedStarts++;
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
    this.#release(attempt);
    const { job } = attempt;
    if (job.state === 'settled') {
      if ('value' in outcome) this.#disposeLate(job, outcome.value);
      return;
    }
    // A read that was put back and is still wanted: its failure is nobody's, its value saves a start.
    if (attempt.orphan && 'error' in outcome) return;
    if (job.state === 'queued') this.#unqueue(job);
    if (job.op && job.op !== attempt) this.#orphan(job.op);
    this.#leave(job);
    if ('value' in outcome) {
      this.#counts.add('done', job.tag?.kind);
      job.resolve(outcome.value);
    } else {
      this.#counts.add('failed', job.tag?.kind);
      job.reject(outcome.error);
    }
    // One fill began on-screen work in the free slot; this one may start off-screen work beside it.
    this.pump();
  }

  #disposeLate(job: Job, value: unknown): void {
    this.#counts.add('abandonedDone', job.tag?.kind);
    try {
      job.disposeResult?.(value as never);
    } catch (error) {
      this.#warn(error);
    }
  }

  /** Gives the slot back: when the read settled, or when it was given up for lost. */
  #release(attempt: JobAttempt): void {
    if (attempt.released) return;
    attempt.released = true;
    attempt.cancelRelease?.();
    this.#releasing.delete(attempt);
    if (attempt.idle) {
      this.#idleInflight--;
    } else {
      attempt.job.home.inflight--;
      this.#inflightTotal--;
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
          this.#counts.total.forceReleased++;
          this.#release(attempt);
        });
      }
    }
    attempt.controller.abort();
    if (attempt.idle) this.#release(attempt);
  }

  /** The consumer is about to be answered: the key is free for a new job. */
  #leave(job: Job): void {
    job.state = 'settled';
    this.#running.delete(job);
    if (job.focused) this.#gate.count(-1);
    job.focused = false;
    if (this.#jobs.get(job.key) === job) this.#jobs.delete(job.key);
  }

  /** Withdraws a job in flight. */
  #abort(job: Job): void {
    if (job.state === 'settled') return;
    this.#leave(job);
    this.#counts.add('aborted', job.tag?.kind);
    this.#counts.total.abandonedBytes += job.tag?.bytes ?? 0;
    job.reject(staleError('aborted', job.key));
    if (job.op) this.#orphan(job.op);
    this.pump();
  }

  /** Answers a job that was taken from its queue. */
  #drop(job: Job, reason: StaleReason = 'dropped'): void {
    if (job.state === 'settled') return;
    this.#leave(job);
    this.#counts.add('dropped', job.tag?.kind);
    this.#counts.total.abandonedBytes += job.tag?.bytes ?? 0;
    job.reject(staleError(reason, job.key));
  }

  /** Puts a job in flight back; its consumer goes on waiting. */
  #requeue(job: Job): void {
    if (job.state === 'settled' || !job.op) return;
    job.state = 'queued';
    this.#running.delete(job);
    this.#counts.add('requeued', job.tag?.kind);
    this.#insert(job);
    this.#orphan(job.op);
  }

  /** After every change: says so when nothing is wanted now, or has the end of the gate noticed. */
  #notifyIdle(): void {
    if (this.#gate.isShut()) this.#gate.wakeAtEnd();
    else if (this.onForegroundChange && !this.hasForegroundWork()) this.#tell(false);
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
}
