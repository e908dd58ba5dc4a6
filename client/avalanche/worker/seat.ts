// One avalanche worker, replaced when it dies, with the outlines that it works by.
import type { Answers, AvyWork, AvyWorkerReply, NoAnswer, ToAvyWorker } from './protocol.ts';

/** The part of a worker that a seat uses. */
export interface AvyWorkerPort {
  postMessage(message: ToAvyWorker, transfer: Transferable[]): void;
  terminate(): void;
  onmessage: ((event: MessageEvent<AvyWorkerReply>) => void) | null;
  onerror: ((event: ErrorEvent) => void) | null;
}

export type AvyReply = Answers[keyof Answers] | NoAnswer;

/** Outlines that could not be read are asked for again before work that needs them, this late. */
const OUTLINES_AGAIN_MS = 60_000;

export interface SeatParts {
  /** Null while too many have just died. */
  spawn(): AvyWorkerPort | null;
  nextId(): number;
  nowMs(): number;
  readonly outlinesUrl: string;
}

export class AvySeat {
  /** Region ids by this worker's own numbers; null until they are known. */
  ids: readonly (string | null)[] | null = null;
  readonly #parts: SeatParts;
  #port: AvyWorkerPort | null = null;
  readonly #waiting = new Map<number, (reply: AvyReply) => void>();
  /** Whether this worker has been told of outlines, and when they failed. */
  #isPrepared = false;
  #failedMs = 0;

  constructor(parts: SeatParts) {
    this.#parts = parts;
    this.#sit();
  }

  ask(id: number, work: AvyWork, transfer: Transferable[], low: boolean): Promise<AvyReply> {
    if (work.op === 'cell') this.#prepare();
    return this.#post(id, work, transfer, low);
  }

  cancel(id: number): void {
    this.#port?.postMessage({ cancel: id }, []);
  }

  dispose(): void {
    this.#port?.terminate();
    this.#port = null;
    for (const id of [...this.#waiting.keys()]) this.#answer(id, { cancelled: true });
  }

  #sit(): void {
    const port = this.#parts.spawn();
    this.#port = port;
    if (!port) return;
    port.onmessage = ({ data: { id, ...reply } }) => this.#answer(id, reply as AvyReply);
    port.onerror = (event) => {
      // The browser would tell it as the page's own fault.
      event.preventDefault?.();
      if (this.#port === port) this.#replace(event.message);
    };
  }

  #replace(message: string): void {
    this.#port?.terminate();
    const lost = [...this.#waiting.values()];
    this.#waiting.clear();
    const hadOutlines = this.#isPrepared;
    this.#isPrepared = false;
    this.#sit();
    if (hadOutlines) this.#prepare();
    for (const resolve of lost) resolve({ error: message || 'avalanche worker error' });
  }

  #prepare(): void {
    const isLate = this.#failedMs > 0 && this.#parts.nowMs() - this.#failedMs > OUTLINES_AGAIN_MS;
    if (this.#isPrepared && !isLate) return;
    void this.#post(
      this.#parts.nextId(),
      { op: 'regions', url: this.#parts.outlinesUrl },
      [],
      false,
    );
  }

  async #post(
    id: number,
    work: AvyWork,
    transfer: Transferable[],
    low: boolean,
  ): Promise<AvyReply> {
    if (!this.#port) this.#sit();
    const port = this.#port;
    if (!port) return { error: 'no avalanche worker left' };
    const isRegions = work.op === 'regions';
    if (isRegions) {
      this.#isPrepared = true;
      this.#failedMs = 0;
    }
    const reply = await new Promise<AvyReply>((resolve) => {
      this.#waiting.set(id, resolve);
      port.postMessage({ id, ...work, ...(low && { low }) }, transfer);
    });
    if (isRegions && 'ids' in reply) this.ids = reply.ids;
    else if (isRegions) this.#failedMs = this.#parts.nowMs();
    return reply;
  }

  #answer(id: number, reply: AvyReply): void {
    const resolve = this.#waiting.get(id);
    this.#waiting.delete(id);
    resolve?.(reply);
  }
}
