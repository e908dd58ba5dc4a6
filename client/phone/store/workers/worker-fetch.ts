// A worker's `fetch` in the phone app: the page says for each request where its answer comes from.
import type { WorkerAnswer, WorkerPortAnswer, WorkerPortMessage } from './worker-messages.ts';

/** The largest body that is sent back to be kept. */
const MOST_BYTES = 8 * 2 ** 20;
/**
 * Only these go back to the page with a report. One that the answer lacks is filtered out, so the
 * page finds no key for it instead of an empty text.
 */
const KEPT_HEADERS = ['content-type', 'content-length', 'x-ve-tile-info'];
/**
 * The `Response` constructor throws when one of these statuses comes with a body, even an empty
 * buffer.
 */
const BODYLESS = [204, 205, 304];

type Question = { readonly op: 'get' } | { readonly op: 'failed'; readonly startMs: number };

/** `base` is what relative addresses start from. */
export function createWorkerFetch(
  port: MessagePort,
  ownFetch: typeof fetch,
  base: string,
): typeof fetch {
  // Questions still open, by id: the page may answer them in another order than they were asked.
  const waiting = new Map<number, (answer: WorkerPortAnswer) => void>();
  let lastId = 0;
  port.onmessage = ({ data }: MessageEvent<WorkerPortAnswer>) => {
    waiting.get(data.id)?.(data);
    waiting.delete(data.id);
  };

  const tell = (message: WorkerPortMessage, transferred: Transferable[] = []) =>
    port.postMessage(message, transferred);
  const ask = (url: string, question: Question) =>
    new Promise<WorkerPortAnswer>((resolve) => {
      const id = ++lastId;
      waiting.set(id, resolve);
      tell({ ...question, id, url });
    });

  // Runs as far as `clone()` before its caller hands the answer on, so the body is still unread
  // when it is copied. A body that breaks off becomes null, and the facts are told without it.
  async function report(
    url: string,
    from: string,
    answer: Response,
    startMs: number,
    canKeep: boolean,
  ): Promise<void> {
    const { status } = answer;
    const headers = Object.fromEntries(
      KEPT_HEADERS.map((name) => [name, answer.headers.get(name) ?? '']).filter(([, text]) => text),
    );
    const facts = { op: 'answered', url, from, status, headers, startMs } as const;
    const body =
      canKeep && status === 200
        ? await answer
            .clone()
            .arrayBuffer()
            .catch(() => null)
        : null;
    // The buffer is handed over, not copied. A body above the limit stays here, and the page
    // learns its size from `content-length`.
    if (body && body.byteLength <= MOST_BYTES) tell({ ...facts, body }, [body]);
    else tell(facts);
  }

  return async (input, init) => {
    const request = input instanceof Request ? input : undefined;
    if ((init?.method ?? request?.method ?? 'GET').toUpperCase() !== 'GET') {
      return ownFetch(input, init);
    }
    const url = new URL(request?.url ?? String(input), base).href;
    const signal = init?.signal ?? request?.signal;
    signal?.throwIfAborted();
    const answer = await ask(url, { op: 'get' });
    signal?.throwIfAborted();
    // `fetch` itself rejects with a `TypeError` when the network fails, so the worker's code meets
    // the kind of error it expects.
    if (answer.mode === 'fail') throw new TypeError(answer.message);
    if (answer.mode === 'done') return responseOf(answer);

    const startedAt = performance.now();
    const startMs = () => performance.now() - startedAt;
    try {
      // The page may name another address than the one asked for. Building on the old request
      // keeps its headers and its signal.
      const target = request ? new Request(answer.url, request) : answer.url;
      const own = await ownFetch(target, init);
      void report(url, answer.url, own, startMs(), answer.canKeep);
      return own;
    } catch (error) {
      // A request given up must not reach the page as `failed`, which would count against the
      // link.
      if (signal?.aborted) throw error;
      const rescue = await ask(url, { op: 'failed', startMs: startMs() });
      if (rescue.mode !== 'done') throw error;
      return responseOf(rescue);
    }
  };
}

const responseOf = ({ status, headers, body }: Extract<WorkerAnswer, { mode: 'done' }>): Response =>
  new Response(BODYLESS.includes(status) ? null : body, { status, headers });
