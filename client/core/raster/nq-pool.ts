// The pool of decode workers. Every raster is read here: one download a file, however many share it, for as
// long as any of them wants it.
import { type Alive, Consumers } from '../net/consumers.ts';
import type { JobTag } from '../net/job-tag.ts';
import type { Net } from '../net/net.ts';
import type { Scheduler } from '../net/scheduler.ts';
import type { HeightSheet, SheetPlan } from './height-sheet.ts';
import type { HeightStack, StackedHeights } from './height-stack.ts';
import type {
  FromNqWorker,
  NqAnswer,
  NqJob,
  SheetJob,
  StackJob,
  ToNqWorker,
} from './nq-protocol.ts';
import type { NqDecodeResult, NqOut } from './nq1.ts';

const NOT_FOUND_MS = 60_000;
const MOST_REBOOTS = 4;
/** Read together by one worker: more go to the others. */
const STACK_FILES = 20;
/** A pool that lost all its workers, as on a network that drops out at the start, tries anew. */
const REST_MS = 10_000;
/** Well within the longest silence of a read. */
const ALIVE_MS = 5000;

export interface NqRequest {
  out?: NqOut;
  /** The file holds heights and water, and is wanted as a grid of them too. */
  grid?: boolean;
  /** Samples along the side of the square that its heights are wanted on; else as it is filed. */
  side?: number;
  /** Declared size. */
  bytes?: number;
  /** Shown in the download pill. */
  label?: string;
  silent?: boolean;
  lane?: string;
  tag?: JobTag;
  alive?: () => boolean;
  onStart?: () => void;
  /** Asks the server also for what it lacked a moment ago: the caller keeps count of that itself. */
  asksAgain?: boolean;
  /** Nobody else is given the same arrays: the caller may let go of their memory. */
  isOwn?: boolean;
  /** A caller that brings its own signal reads alone, at once. */
  signal?: AbortSignal;
}

export type SheetRequest = Pick<NqRequest, 'bytes' | 'label' | 'tag'>;

/** The part of a worker that the pool uses. */
export interface DecodeWorker {
  postMessage(message: ToNqWorker): void;
  terminate(): void;
  onmessage: ((event: MessageEvent<FromNqWorker>) => void) | null;
  onerror: ((event: ErrorEvent) => void) | null;
  onmessageerror: ((event: MessageEvent) => void) | null;
}

export interface NqReadError extends Error {
  /** 0 without an answer. */
  status: number;
  aborted: boolean;
  /** Its worker died. */
  workerFailed?: boolean;
}

interface Seat {
  readonly worker: DecodeWorker;
  /** Its reads in flight. */
  load: number;
}

interface Read {
  readonly url: string;
  readonly seat: Seat;
  readonly bytes: number;
  aborted: boolean;
  /** A caller's signal may outlive the read by far, and would keep its result. */
  ignoreSignal(): void;
  resolve(result: NqDecodeResult | HeightSheet | HeightStack): void;
  reject(error: NqReadError): void;
}

export interface NqPoolParts {
  spawn(): DecodeWorker;
  cores?: number;
  sched: Scheduler;
  isScheduled?: boolean;
  net: Net;
  ticksMs(): number;
  /** What relative addresses are resolved against. */
  base(): string;
}

/** Two at the least, also where a browser hides its cores. */
export const workerCount = (cores = 2) => Math.max(2, Math.min(3, cores - 1));

export class NQPool {
  readonly #parts: NqPoolParts;
  #seats: Seat[] = [];
  #emptyAtMs = Number.NEGATIVE_INFINITY;
  readonly #reads = new Map<number, Read>();
  /** Addresses that answered 404, and until when they are not asked again. */
  readonly #notFound = new Map<string, number>();
  /** Addresses of what has been read. */
  readonly landed = new Set<string>();
  /** Files that could not be read, and that the browser may have kept as they came. */
  readonly #broken = new Set<string>();
  /** Heights that are asked for in this moment. */
  #stack: { readonly urls: Set<string>; readonly answer: Promise<HeightStack> } | null = null;
  /** All that are on their way, by their addresses. */
  readonly #inStacks = new Map<string, Promise<HeightStack>>();
  readonly #consumers: Consumers;
  readonly #abandoned = { n: 0, bytes: 0 };
  readonly #dead = { workers: 0, jobs: 0, reboots: 0 };
  #lastId = 0;
  #toldAliveMs = 0;

  constructor(parts: NqPoolParts) {
    this.#parts = parts;
    this.#consumers = new Consumers((key) => parts.sched.jobs.has(key));
    parts.net.on((net) => this.#tellAlive(net));
  }

  /** Else the first read waits for the workers' code. */
  start(): void {
    if (!this.#seats.length) this.#seats = this.#spawnAll();
  }

  async load(address: string, request: NqRequest = {}): Promise<NqDecodeResult> {
    const url = this.#absolute(address);
    if (!this.#isShared(request)) {
      request.onStart?.();
      return this.#read(url, request, request.signal);
    }
    const key = jobKey(url, request) + (request.isOwn ? `|${++this.#lastId}` : '');
    const alive = this.#consumers.add(key, request.alive);
    try {
      return await this.#parts.sched.request({
        key,
        lane: request.lane ?? 'heights',
        tag: tagOf(url, request),
        alive,
        start: (signal) => {
          request.onStart?.();
          return this.#read(url, request, signal);
        },
      });
    } finally {
      this.#consumers.end(key);
    }
  }

  /** Files that only serve together: the page hears of them once. */
  async loadSheet({ files, ...size }: SheetPlan, request: SheetRequest): Promise<HeightSheet> {
    const sheet = {
      ...size,
      files: files.map((file) => ({ ...file, url: this.#absolute(file.url) })),
    };
    const urls = sheet.files.map(({ url }) => url);
    const { pairs, failed } = (await this.#readAll(urls, { sheet }, request)) as HeightSheet;
    // Told by the addresses that the caller gave.
    const own = files.flatMap(({ url }, i) => {
      const reason = failed.get(urls[i]!);
      return reason === undefined ? [] : [[url, reason] as const];
    });
    return { pairs, failed: new Map(own) };
  }

  /**
   * Heights alone. All that are asked for in one moment are read together: whoever follows a line wants dozens of
   * tiles, and each answer of its own would keep the page busy.
   */
  async loadHeights(address: string, request: SheetRequest): Promise<StackedHeights> {
    const url = this.#absolute(address);
    if (this.#isGone(url)) throw readError(`404 ${url}`);
    const { heights, failed } = await this.#stackWith(url, request);
    const found = heights.get(url);
    if (!found) throw readError(failed.get(url) ?? `nothing of ${url}`);
    return found;
  }

  #stackWith(url: string, request: SheetRequest): Promise<HeightStack> {
    const reading = this.#inStacks.get(url);
    if (reading) return reading;
    if (!this.#stack || this.#stack.urls.size >= STACK_FILES) {
      const urls = new Set<string>();
      const answer = Promise.resolve().then(() => {
        if (this.#stack?.urls === urls) this.#stack = null;
        const stack = [...urls];
        return this.#readAll(stack, { stack }, request) as Promise<HeightStack>;
      });
      const end = () => {
        for (const each of urls) this.#inStacks.delete(each);
      };
      answer.then(end, end);
      this.#stack = { urls, answer };
    }
    const { urls, answer } = this.#stack;
    urls.add(url);
    this.#inStacks.set(url, answer);
    return answer;
  }

  #readAll(
    urls: readonly string[],
    what: Pick<SheetJob, 'sheet'> | Pick<StackJob, 'stack'>,
    request: SheetRequest,
  ): Promise<HeightSheet | HeightStack> {
    const anew = urls.filter((url) => this.#broken.has(url));
    return this.#parts.sched.request({
      key: `together|${urls.join()}`,
      lane: 'stack' in what ? 'stacks' : 'heights',
      tag: tagOf('', request),
      start: async (signal) => {
        const { bytes = 0 } = request;
        const job = { ...what, bytes, ...(anew.length > 0 && { anew }) };
        const answer = (await this.#ask('', job, request, signal)) as HeightSheet | HeightStack;
        for (const url of urls) {
          const reason = answer.failed.get(url);
          if (reason === undefined) this.#keep(url);
          else this.#failed(url, readError(reason));
        }
        return answer;
      },
    });
  }

  /**
   * Attaches a caller to a read that is waiting or running, and tells whether there was one. For
   * callers that a cache answers from its own pending load, which would not count as consumers.
   */
  join(address: string, request: NqRequest = {}): boolean {
    if (!this.#isShared(request)) return false;
    const url = this.#absolute(address);
    const key = jobKey(url, request);
    const job = this.#parts.sched.jobs.get(key);
    if (!job) return false;
    const alive: Alive = this.#consumers.add(key, request.alive);
    // Reading ahead never makes a wanted read less urgent.
    if (request.tag?.prefetch) return true;
    const keep = job.tag?.keep || request.tag?.keep;
    const tag = { ...tagOf(url, request), ...(keep && { keep }) };
    // Its answer reaches the caller through the cache; here it only must not go unheard.
    this.#parts.sched.request({ key, lane: job.lane, tag, alive, start: () => {} }).catch(() => {});
    return true;
  }

  /** The network is back, and with it the workers' code. */
  wake(): void {
    this.#emptyAtMs = Number.NEGATIVE_INFINITY;
  }

  /** For diagnosis only. */
  stats() {
    return {
      workers: this.#seats.length,
      abandoned: { ...this.#abandoned },
      dead: { ...this.#dead },
      live: this.#reads.size,
      notFound: this.#notFound.size,
    };
  }

  /** The server lacked it a moment ago, and is not asked again yet. */
  isMissing(address: string): boolean {
    return this.#isGone(this.#absolute(address));
  }

  #isGone = (url: string) => (this.#notFound.get(url) ?? 0) > this.#parts.ticksMs();

  #isShared = ({ signal }: NqRequest) => this.#parts.isScheduled !== false && !signal;

  #absolute = (address: string) => new URL(address, this.#parts.base()).href;

  #read(url: string, request: NqRequest, signal?: AbortSignal): Promise<NqDecodeResult> {
    const { out = 'half', grid, side, bytes = 0, asksAgain } = request;
    if (!asksAgain && this.#isGone(url)) return Promise.reject(readError(`404 ${url}`));
    const isAnew = this.#broken.has(url);
    const form = { out, ...(grid && { grid }), ...(side && { side }) };
    const job = { url, ...form, ...(isAnew && { isAnew }), bytes };
    return this.#ask(url, job, request, signal) as Promise<NqDecodeResult>;
  }

  #ask(
    url: string,
    job: Omit<NqJob, 'id'> | Omit<SheetJob, 'id'> | Omit<StackJob, 'id'>,
    { bytes = 0, label = '', silent }: NqRequest,
    signal?: AbortSignal,
  ): Promise<NqDecodeResult | HeightSheet | HeightStack> {
    if (!this.#seats.length) {
      const isResting = this.#parts.ticksMs() - this.#emptyAtMs < REST_MS;
      if (isResting) return Promise.reject(workerError('none left'));
      this.#seats = this.#spawnAll();
    }
    const seat = this.#seats.reduce((best, other) => (other.load < best.load ? other : best));
    const id = ++this.#lastId;
    seat.load++;
    this.#parts.net.begin(-id, bytes, label, { silent });
    return new Promise((resolve, reject) => {
      const cancel = () => {
        read.aborted = true;
        this.#abandoned.n++;
        seat.worker.postMessage({ cancel: id });
      };
      const ignoreSignal = () => signal?.removeEventListener('abort', cancel);
      const read: Read = { url, seat, bytes, aborted: false, ignoreSignal, resolve, reject };
      this.#reads.set(id, read);
      seat.worker.postMessage({ id, ...job });
      if (signal?.aborted) cancel();
      else signal?.addEventListener('abort', cancel, { once: true });
    });
  }

  #receive(message: NqAnswer): void {
    const read = this.#reads.get(message.id);
    if (!read) return;
    if ('progress' in message) {
      const { id, progress, total, isCopy } = message;
      this.#parts.net.progress(-id, progress, total, isCopy);
      return;
    }
    read.seat.load--;
    this.#end(message.id, read);
    if ('result' in message) {
      if (read.url) this.#keep(read.url);
      read.resolve(message.result);
      return;
    }
    const error = readError(message.error, message.aborted);
    this.#failed(read.url, error);
    read.reject(error);
  }

  #failed(url: string, { status, aborted }: NqReadError): void {
    if (status === 404) this.#notFound.set(url, this.#parts.ticksMs() + NOT_FOUND_MS);
    if (!status && !aborted) this.#broken.add(url);
  }

  #keep(url: string): void {
    this.landed.add(url);
    this.#broken.delete(url);
  }

  /** Reads that wait for their turn may all be with one worker, and what comes be another's or the page's own. */
  #tellAlive({ heardMs }: Net): void {
    if (heardMs - this.#toldAliveMs < ALIVE_MS) return;
    this.#toldAliveMs = heardMs;
    for (const { worker } of this.#seats) worker.postMessage({ isLinkAlive: true });
  }

  #end(id: number, read: Read): void {
    this.#reads.delete(id);
    read.ignoreSignal();
    const file = this.#parts.net.files.get(-id);
    if (read.aborted) this.#abandoned.bytes += file?.w || file?.got || read.bytes;
    this.#parts.net.end(-id);
  }

  #spawnAll(): Seat[] {
    return Array.from({ length: workerCount(this.#parts.cores) }, () => this.#spawn());
  }

  #spawn(): Seat {
    const seat: Seat = { worker: this.#parts.spawn(), load: 0 };
    const { worker } = seat;
    worker.onmessage = ({ data }) => {
      for (const answer of data) this.#receive(answer);
    };
    worker.onerror = ({ message }) => this.#reap(seat, message || 'decode worker error');
    worker.onmessageerror = () => this.#reap(seat, 'decode worker message error');
    return seat;
  }

  /** Buries a worker with its reads; the first few are replaced. */
  #reap(seat: Seat, why: string): void {
    const place = this.#seats.indexOf(seat);
    if (place < 0) return;
    this.#dead.workers++;
    if (this.#dead.reboots < MOST_REBOOTS) {
      this.#dead.reboots++;
      this.#seats[place] = this.#spawn();
    } else {
      this.#seats.splice(place, 1);
      this.#emptyAtMs = this.#parts.ticksMs();
    }
    for (const [id, read] of [...this.#reads]) {
      if (read.seat !== seat) continue;
      this.#dead.jobs++;
      this.#end(id, read);
      read.reject(workerError(why));
    }
    seat.worker.terminate();
  }
}

const jobKey = (url: string, { out = 'half', grid, side }: NqRequest) =>
  `${grid ? 'grid' : out}${side ?? ''}|${url}`;

const tagOf = (url: string, { tag, bytes = 0 }: NqRequest): JobTag => ({
  kind: 'nq',
  ...tag,
  url,
  bytes,
});

const workerError = (why: string): NqReadError =>
  Object.assign(readError(`decode worker: ${why}`), { workerFailed: true });

/** Three digits and a blank in front of a message are an answer's status. */
function readError(message: string, aborted = false): NqReadError {
  const [, status = 0] = /^(\d{3}) /.exec(message) ?? [];
  return Object.assign(new Error(message), { status: Number(status), aborted });
}
