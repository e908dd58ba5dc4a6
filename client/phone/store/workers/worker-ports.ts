// Answers the requests of the page's workers as the page's own.
import { classify } from '../../index/cache-rules.ts';
import { networkUrlFor } from '../network/network-address.ts';
import type { OfflineStore, OfflineStoreEnv } from '../store.ts';
import type {
  WorkerAnswer,
  WorkerPortAnswer,
  WorkerPortMessage,
  WorkerStart,
} from './worker-messages.ts';

type Bytes = Uint8Array<ArrayBuffer>;
export type AnswerWorker = (message: WorkerPortMessage) => Promise<WorkerPortAnswer | null>;

/** Only a whole buffer can be handed over. */
const wholeBuffer = (bytes: Bytes): ArrayBuffer =>
  bytes.byteLength === bytes.buffer.byteLength ? bytes.buffer : bytes.slice().buffer;

/**
 * Turns each message into at most one answer. `get` decides where a request is read, `rescue`
 * follows a failed one, and `answered` only feeds the link's record and the copies, so it resolves
 * to null.
 */
export function createWorkerAnswers(
  store: OfflineStore,
  { page, runtime, isOnline }: Pick<OfflineStoreEnv, 'page' | 'runtime' | 'isOnline'>,
): AnswerWorker {
  const { network, link, copies } = store;

  const done = (
    body: Bytes,
    headers: Readonly<Record<string, string>>,
    status = 200,
  ): WorkerAnswer => ({ mode: 'done', status, headers, body: wholeBuffer(body) });

  async function fromPhone(url: string): Promise<WorkerAnswer> {
    const startedAt = runtime.ticksMs();
    const { status, headers, body } = await network.native(networkUrlFor(url, page));
    link.record({
      startMs: runtime.ticksMs() - startedAt,
      bytes: body.length,
      ok: status < 500,
    });
    // The queue keeps the bytes while the worker gets them as its own.
    store.keep(url, { status, headers }, body.slice());
    return done(body, headers, status);
  }

  // A copy comes first. In test mode `answerFor` throws when there is none, so nothing below runs
  // and the worker is told `fail`.
  async function get(url: string): Promise<WorkerAnswer> {
    const copy = await store.answerFor(url);
    if (copy) return done(copy.bytes, copy.headers, copy.status);
    const from = networkUrlFor(url, page);
    // Each read would end in a time-out, and hold up those of which there are copies.
    if (from !== url && store.isLinkDead) return { mode: 'fail', message: 'Failed to fetch' };
    copies.stats.net++;
    // The worker is not sent to an address it cannot read. The time is 0 because no request of its
    // own was made.
    if (network.isRefused(from)) return rescue(url, 0);
    // Judged by the address alone, as no answer exists yet. It spares sending back a body for
    // nothing; `store.keep` judges again with the real status and headers.
    const { cache } = classify(url, {}, { base: page.base, pageOrigin: page.origin });
    return { mode: 'net', url: from, canKeep: cache };
  }

  async function rescue(url: string, startMs: number): Promise<WorkerAnswer> {
    try {
      // `await` is needed here: without it a rejection would pass by this `catch`, and the older
      // copy would not be tried. If the phone's request rejects, `fromPhone` has recorded nothing,
      // so the failure is counted once, below.
      if (isOnline()) return await fromPhone(url);
    } catch {
      // Neither way leads to the host.
    }
    link.record({ startMs, ok: false });
    const copy = await store.rescue(url);
    if (copy) return done(copy.bytes, copy.headers, copy.status);
    return { mode: 'fail', message: 'Failed to fetch' };
  }

  return async (message) => {
    if (message.op === 'answered') {
      const { url, from, status, headers, startMs, body } = message;
      network.noteAnswer(from);
      // Without a body the size comes from the header: a file of 9 MiB is over the worker's limit,
      // yet still counts in full for the link. With neither it is 0.
      const bytes = body?.byteLength ?? Number(headers['content-length'] ?? 0);
      link.record({ startMs, bytes, ok: status < 500 });
      if (body) store.keep(url, { status, headers }, new Uint8Array(body));
      return null;
    }
    const { id, url } = message;
    const answer = message.op === 'get' ? get(url) : rescue(url, message.startMs);
    // A rejection becomes an answer too, since the worker's question stays open until one with its
    // id arrives.
    return answer.then(
      (told) => ({ ...told, id }),
      (error: Error) => ({ id, mode: 'fail', message: error.message }),
    );
  };
}

/**
 * The body's buffer is transferred and is empty on this side afterwards, so an answer can be
 * posted only once.
 */
export function serveWorker(port: MessagePort, answer: AnswerWorker): void {
  port.onmessage = async ({ data }: MessageEvent<WorkerPortMessage>) => {
    const told = await answer(data);
    if (told) port.postMessage(told, told.mode === 'done' ? [told.body] : []);
  };
}

/** `door` is the address of the code that every worker starts with. */
export function wrapWorker(Own: typeof Worker, door: string, answer: AnswerWorker): typeof Worker {
  return class OfflineWorker extends Own {
    readonly #port: MessagePort;

    constructor(address: string | URL, options?: WorkerOptions) {
      // The worker runs the door, whatever address was asked for. The type is set last and so
      // overrides the caller's.
      super(door, { ...options, type: 'module' });
      const { port1, port2 } = new MessageChannel();
      this.#port = port1;
      serveWorker(port1, answer);
      // Made absolute here because the door would resolve a relative address against its own
      // place, not the page's.
      const start: WorkerStart = { main: new URL(address, document.baseURI).href, port: port2 };
      // Must be the first message, as the door takes the first one for its start. Sent from the
      // constructor, it precedes all that the worker's creator can post.
      this.postMessage(start, [port2]);
    }

    override terminate(): void {
      this.#port.close();
      super.terminate();
    }
  };
}
