// The pool of workers that compress pictures. A job always ends: with the compressed picture, with null
// when it was not done, or with an error.
import type { Clock } from '../../core/runtime.ts';
import type { BlockFormat } from '../../gpuenc/formats.ts';
import type { ImageryAnswer, PictureAnswer, PictureRequest } from './imagery-protocol.ts';

/**
 * Counted from the moment a worker gets the job; time in the queue is not included.
 */
const TIMEOUT_MS = 2500;

export interface CompressedPicture {
  readonly format: BlockFormat;
  readonly glFormat: number;
  readonly glFormatSRGB: number;
  /**
   * Length of the buffer that all mips share.
   */
  readonly bytes: number;
  /** From the picture's own size down to 1 x 1, in one buffer. */
  readonly mips: { data: Uint8Array; width: number; height: number }[];
}

/** The part of a worker that the pool uses. */
export interface EncodeWorker {
  /**
   * The pool transfers the picture, so afterwards the page's bitmap is detached and only the
   * worker can read it.
   */
  postMessage(message: PictureRequest, transfer: Transferable[]): void;
  terminate(): void;
  onmessage: ((event: MessageEvent<ImageryAnswer>) => void) | null;
  onerror: ((event: ErrorEvent) => void) | null;
  onmessageerror: ((event: MessageEvent) => void) | null;
}

export interface EncodeOptions {
  /** The size to read the picture at, its own unless given. */
  readonly w?: number;
  readonly h?: number;
  /** Rather not at all than later. */
  readonly nowait?: boolean;
  readonly timeoutMs?: number;
}

interface EncodeJob {
  readonly request: PictureRequest;
  readonly signal?: AbortSignal;
  readonly timeoutMs: number;
  /** The signal may live on for long. */
  cleanup(): void;
  resolve(picture: CompressedPicture | null): void;
  reject(error: Error): void;
}

/**
 * Busy while it has a job. The job and its timer are set together and cleared together by release.
 */
interface WorkerSlot {
  readonly worker: EncodeWorker;
  job?: EncodeJob;
  stopTimer?: () => void;
}

export interface GpuEncodePoolOptions {
  createWorker(): EncodeWorker;
  after: Clock['after'];
  size?: number;
  timeoutMs?: number;
}

/** One processor stays free for the page. */
export const encoderCount = (cores = 4) => Math.max(2, Math.min(4, cores - 1));

export class GpuEncodePool {
  readonly maxWorkers: number;
  readonly #options: GpuEncodePoolOptions;
  readonly #workers = new Set<WorkerSlot>();
  /** Oldest first. */
  readonly #queue: EncodeJob[] = [];
  /**
   * Lets #receive tell the answer to a slot's present job from any other.
   */
  #nextId = 1;
  #disposed = false;

  constructor(options: GpuEncodePoolOptions) {
    this.#options = options;
    this.maxWorkers = options.size ?? encoderCount();
  }

  /**
   * Compares jobs, not workers, with the limit: a pool that has started no worker yet has its full
   * capacity.
   */
  hasCapacity(): boolean {
    const running = [...this.#workers].filter(({ job }) => job).length;
    return !this.#disposed && this.#queue.length + running < this.maxWorkers;
  }

  /** Takes the picture over: it is closed or handed to a worker, whatever comes of it. */
  async encode(
    bmp: ImageBitmap | null,
    format: BlockFormat,
    signal?: AbortSignal,
    { w, h, nowait, timeoutMs = this.#options.timeoutMs ?? TIMEOUT_MS }: EncodeOptions = {},
  ): Promise<CompressedPicture | null> {
    if (!bmp) return null;
    if (this.#disposed || signal?.aborted || (nowait && !this.hasCapacity())) {
      bmp.close();
      return null;
    }
    // A width or height of 0 counts as not given; 256 steps in when the bitmap reports 0 too.
    const size = { w: w || bmp.width || 256, h: h || bmp.height || 256 };
    return new Promise((resolve, reject) => {
      // Finds only a job that still waits. A running one keeps its worker until it answers or is
      // dropped, and settle then makes the outcome null.
      const cancel = () => {
        const at = this.#queue.indexOf(job);
        if (at >= 0) settle(this.#queue.splice(at, 1)[0], null);
      };
      const job: EncodeJob = {
        request: { id: this.#nextId++, bmp, ...size, format },
        signal,
        timeoutMs,
        cleanup: () => signal?.removeEventListener('abort', cancel),
        resolve,
        reject,
      };
      // Must come before #dispatch, which may settle the job at once: its cleanup would otherwise
      // run before there is a listener to remove.
      signal?.addEventListener('abort', cancel, { once: true });
      this.#queue.push(job);
      this.#dispatch();
    });
  }

  dispose(): void {
    // The flag goes up and the set is emptied before anything is settled, so no job can start any
    // more and a late event of an old worker finds nothing to drop.
    this.#disposed = true;
    const slots = [...this.#workers];
    this.#workers.clear();
    for (const job of this.#queue.splice(0)) settle(job, null);
    for (const slot of slots) {
      slot.worker.terminate();
      const job = release(slot);
      if (job) settle(job, null);
    }
  }

  /**
   * Hands out waiting jobs, oldest first, until the queue is empty or no worker is free. When a
   * worker cannot be created, the oldest job fails with that error and the next one tries again,
   * so no job is left waiting for a worker that never comes.
   */
  #dispatch(): void {
    while (this.#queue.length && !this.#disposed) {
      let slot: WorkerSlot | undefined;
      try {
        slot = this.#freeSlot();
      } catch (error) {
        settle(this.#queue.shift()!, error as Error);
        continue;
      }
      if (!slot) return;
      const job = this.#queue.shift()!;
      if (job.signal?.aborted) settle(job, null);
      else this.#start(slot, job);
    }
  }

  /**
   * An idle worker goes first; a new one is made only when all are busy and the limit allows it.
   * Undefined means that the job has to wait.
   */
  #freeSlot(): WorkerSlot | undefined {
    for (const slot of this.#workers) if (!slot.job) return slot;
    if (this.#workers.size >= this.maxWorkers) return undefined;
    const worker = this.#options.createWorker();
    const slot: WorkerSlot = { worker };
    worker.onmessage = ({ data }) => this.#receive(slot, data);
    worker.onerror = ({ message }) => this.#drop(slot, message || 'gpuenc worker crashed');
    worker.onmessageerror = () => this.#drop(slot, 'gpuenc worker message could not be decoded');
    this.#workers.add(slot);
    return slot;
  }

  /**
   * The slot becomes busy only after the message has gone out. If posting throws, just this job
   * fails, and the worker stays free for the next.
   */
  #start(slot: WorkerSlot, job: EncodeJob): void {
    try {
      slot.worker.postMessage(job.request, [job.request.bmp]);
    } catch (error) {
      settle(job, error as Error);
      return;
    }
    slot.job = job;
    slot.stopTimer = this.#options.after(job.timeoutMs, () =>
      this.#drop(slot, 'gpuenc worker timed out'),
    );
  }

  #receive(slot: WorkerSlot, answer: ImageryAnswer): void {
    if (!slot.job || answer.id !== slot.job.request.id) return;
    const job = release(slot)!;
    // The worker gets its next job before this answer is unpacked. The slot has to be released
    // first, or it would still look busy.
    this.#dispatch();
    settle(job, 'raw' in answer ? null : pictureOf(job, answer));
  }

  /** Ends a worker with its job. The next job gets a new one. */
  #drop(slot: WorkerSlot, why: string): void {
    // One worker may report several failures; only the first finds it in the set, so its job is
    // settled once.
    if (!this.#workers.delete(slot)) return;
    slot.worker.terminate();
    const job = release(slot);
    if (job) settle(job, new Error(why));
    this.#dispatch();
  }
}

/**
 * Stopping the timer matters as much as clearing the job: left running, it would drop the worker
 * in the middle of its next job.
 */
function release(slot: WorkerSlot): EncodeJob | undefined {
  const { job } = slot;
  slot.stopTimer?.();
  slot.job = undefined;
  slot.stopTimer = undefined;
  return job;
}

/** An aborted job never fails. */
function settle(job: EncodeJob, outcome: CompressedPicture | Error | null): void {
  job.cleanup();
  job.request.bmp.close(); // does nothing to a picture that a worker has got
  if (job.signal?.aborted) job.resolve(null);
  else if (outcome instanceof Error) job.reject(outcome);
  else job.resolve(outcome);
}

/**
 * Failures are returned, not thrown, because the caller passes the outcome on to settle.
 */
function pictureOf(
  { request }: EncodeJob,
  answer: Exclude<ImageryAnswer, { raw: true }>,
): CompressedPicture | Error {
  if (!answer.ok) return new Error(answer.error || 'gpuenc worker failed');
  const { layout, buffer, bytes, glFormat, glFormatSRGB } = answer as PictureAnswer;
  const isWhole =
    answer.format === request.format && layout?.length && buffer?.byteLength === bytes;
  if (!isWhole) return new Error('gpuenc worker returned an invalid picture');
  // Views into the one buffer, without copying.
  const mips = layout.map(({ byteOffset, byteLength, width, height }) => ({
    data: new Uint8Array(buffer, byteOffset, byteLength),
    width,
    height,
  }));
  return { format: request.format, glFormat: glFormat!, glFormatSRGB: glFormatSRGB!, bytes, mips };
}
