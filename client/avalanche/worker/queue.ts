// Who works for the avalanche layer, and on what first: one worker for what the map waits for, and
// one for idle time, which rests as long as the first has anything to do.
import type { AvyWork, NoAnswer } from './protocol.ts';
import { type AvyReply, AvySeat, type AvyWorkerPort } from './seat.ts';

const MOST_FOREGROUND = 2;
/** More than so many that die in a row would die for good; on a network that drops out, their code comes later. */
const MOST_REPLACED = 3;
const REST_MS = 10_000;

export interface CallOptions {
  /** Before all that waits. */
  readonly front?: boolean;
  readonly alive?: (() => boolean) | null;
  readonly transfer?: Transferable[];
  readonly low?: boolean;
}

interface AvyJob {
  readonly id: number;
  readonly work: AvyWork;
  readonly options: CallOptions;
  readonly done: (reply: AvyReply) => void;
}

export interface AvyQueueParts {
  spawn(): AvyWorkerPort;
  nowMs(): number;
  readonly outlinesUrl: string;
  /** Region ids by number, as the map's rasters have them. */
  ids(): readonly (string | null)[] | null;
  onChange(): void;
}

export class AvyQueue {
  readonly #parts: AvyQueueParts;
  readonly #waiting: AvyJob[] = [];
  readonly #idleWaiting: AvyJob[] = [];
  readonly #running = new Map<number, AvyJob>();
  readonly #idleRunning = new Map<number, AvyJob>();
  readonly #seat: AvySeat;
  #idleSeat: AvySeat | null = null;
  #lastId = 0;
  /** When workers were replaced lately. */
  #replacedMs: number[] = [];
  #isIdlePaused = false;
  #isDisposed = false;

  constructor(parts: AvyQueueParts) {
    this.#parts = parts;
    this.#seat = this.#makeSeat();
  }

  /** Foreground jobs, running and waiting. */
  get pending(): number {
    return this.#running.size + this.#waiting.length;
  }

  /** Never rejects: a job that was dropped is answered `cancelled`, a failed one with `error`. */
  call(work: AvyWork, options: CallOptions = {}): Promise<AvyReply> {
    return new Promise((done) => {
      const job = { id: ++this.#lastId, work, options, done };
      if (this.#isDisposed) done({ cancelled: true });
      else if (options.low) this.#idleWaiting.push(job);
      else if (options.front) this.#waiting.unshift(job);
      else this.#waiting.push(job);
      this.pump();
    });
  }

  pump(): void {
    let hasStarted = false;
    while (this.#running.size < MOST_FOREGROUND) {
      const job = nextWanted(this.#waiting);
      if (!job) break;
      hasStarted = true;
      void this.#run(job, this.#seat, this.#running);
    }
    const isFree = !this.pending && !this.#idleRunning.size && !this.#isIdlePaused;
    const idle = isFree && !this.#isDisposed && nextWanted(this.#idleWaiting);
    if (idle) {
      this.#idleSeat ??= this.#makeSeat();
      void this.#run(idle, this.#idleSeat, this.#idleRunning);
    }
    if (hasStarted) this.#parts.onChange();
  }

  /** Jobs that are still wanted wait; the others are dropped, the running one included. */
  setIdlePaused(isPaused: boolean): void {
    if (this.#isIdlePaused === isPaused) return;
    this.#isIdlePaused = isPaused;
    if (!isPaused) {
      this.pump();
      return;
    }
    const waiting = this.#idleWaiting.splice(0);
    for (const job of waiting) {
      if (isWanted(job)) this.#idleWaiting.push(job);
      else job.done({ cancelled: true });
    }
    for (const { id, options } of this.#idleRunning.values()) {
      if (!options.alive?.()) this.#idleSeat?.cancel(id);
    }
  }

  dispose(): void {
    this.#isDisposed = true;
    const waiting = [...this.#waiting.splice(0), ...this.#idleWaiting.splice(0)];
    for (const { done } of waiting) done({ cancelled: true });
    this.#seat.dispose();
    this.#idleSeat?.dispose();
  }

  async #run(job: AvyJob, seat: AvySeat, running: Map<number, AvyJob>): Promise<void> {
    const { id, work, options, done } = job;
    running.set(id, job);
    const reply = await seat.ask(id, work, options.transfer ?? [], Boolean(options.low));
    running.delete(id);
    const ids = this.#parts.ids();
    if ('reg' in reply) renumber(reply.reg, seat.ids, ids);
    if ('data' in reply) renumber(reply.data, seat.ids, ids);
    done('data' in reply && ids ? { ...reply, nCols: ids.length } : reply);
    this.pump();
    if (running === this.#running) this.#parts.onChange();
  }

  #makeSeat(): AvySeat {
    let isFirst = true;
    return new AvySeat({
      outlinesUrl: this.#parts.outlinesUrl,
      nowMs: this.#parts.nowMs,
      nextId: () => ++this.#lastId,
      spawn: () => {
        const nowMs = this.#parts.nowMs();
        this.#replacedMs = this.#replacedMs.filter((atMs) => nowMs - atMs < REST_MS);
        if (this.#replacedMs.length >= MOST_REPLACED) return null;
        if (!isFirst) this.#replacedMs.push(nowMs);
        isFirst = false;
        return this.#parts.spawn();
      },
    });
  }
}

const isWanted = ({ options: { alive } }: AvyJob) => !alive || alive();

/** Takes the first job that somebody still wants; answers those before it. */
function nextWanted(queue: AvyJob[]): AvyJob | undefined {
  for (let job = queue.shift(); job; job = queue.shift()) {
    if (isWanted(job)) return job;
    job.done({ cancelled: true } satisfies NoAnswer);
  }
  return undefined;
}

/** A worker that has read newer outlines counts regions in another order. */
function renumber(
  reg: Uint8Array,
  from: readonly (string | null)[] | null,
  to: readonly (string | null)[] | null,
): void {
  if (
    !from ||
    !to ||
    from === to ||
    (from.length === to.length && from.every((id, i) => id === to[i]))
  ) {
    return;
  }
  const places = new Map(to.map((id, number) => [id, number]));
  const numbers = from.map((id) => places.get(id) ?? 0);
  for (let at = 0; at < reg.length; at += 4) {
    const number = numbers[reg[at] + 256 * reg[at + 1]] ?? 0;
    reg[at] = number & 255;
    reg[at + 1] = number >> 8;
  }
}
