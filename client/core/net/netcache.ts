// Small JSON answers, kept on the device so that a later read without network still shows
// something, and the one table of words for a failed read. Runs on the page and in workers.
import { watchSilence } from './silence.ts';

export const CACHE = 'velmora-net-v1';
const SAVED_AT = 'x-velmora-saved';

export interface SavedCopy {
  json: unknown;
  /** Milliseconds since 1970; 0 when unknown. */
  savedAt: number;
}

export interface JsonAnswer extends SavedCopy {
  /** True for a saved copy, which then bears the failure that made the network's answer unusable. */
  cached: boolean;
  error?: ReadFailure;
}

/** A failed read. `words` is an English text, ready to be translated and shown. */
export interface ReadFailure extends Error {
  status?: number;
  timedOut?: boolean;
  words?: string;
}

type Answer = Pick<Response, 'ok' | 'status'> & Partial<Pick<Response, 'body' | 'text' | 'json'>>;

export interface JsonRequest {
  /** The longest wait for the first answer, and then for each further piece of the body. */
  timeout?: number;
  init?: RequestInit;
  /** Stands in for the platform's `fetch`. */
  fetcher?: (url: string, init: RequestInit) => Promise<Answer>;
  /** An address prefix under which only the `keep` newest copies stay. */
  group?: string;
  keep?: number;
  /** Stands in for `JSON.parse` where that would hold the page up. */
  parse?: (text: string) => unknown;
  /** A file that is gone may be shown from its saved copy. */
  fallback404?: boolean;
}

/** Network first; the saved copy where that fails. Throws a `ReadFailure` with nothing to show. */
export async function getJSON(url: string, options: JsonRequest = {}): Promise<JsonAnswer> {
  const { group, keep = 4, fallback404 = false, parse = JSON.parse } = options;
  let failure: ReadFailure;
  try {
    const text = await readText(url, options);
    const json: unknown = await parse(text);
    void save(url, text, group, keep);
    return { json, savedAt: Date.now(), cached: false };
  } catch (error) {
    failure = error instanceof Error ? error : new Error(String(error));
  }
  const isWithdrawn = failure.status === 404 && !fallback404;
  if (isWithdrawn) void forget(url);
  const copy = isWithdrawn ? undefined : await saved(url, parse);
  if (copy) return { ...copy, cached: true, error: failure };
  failure.words = failWords(failure);
  throw failure;
}

/** The network's answer, whole. A silence longer than the time-out ends it, in the middle of the body too. */
export async function readText(
  url: string,
  options: Pick<JsonRequest, 'timeout' | 'init' | 'fetcher'>,
): Promise<string> {
  const { timeout = 15_000, init = { cache: 'no-cache' }, fetcher = fetch } = options;
  const { signal, heard, end } = watchSilence(timeout, init.signal);
  try {
    const response = await fetcher(url, { ...init, signal });
    heard();
    if (!response.ok) {
      const failure: ReadFailure = new Error(`HTTP ${response.status}`);
      failure.status = response.status;
      throw failure;
    }
    return await bodyText(response, heard);
  } catch (error) {
    // A stand-in for `fetch` may tell it in words of its own.
    const timedOut = signal.reason?.name === 'TimeoutError';
    if (timedOut && error instanceof Error) (error as ReadFailure).timedOut = true;
    throw error;
  } finally {
    end();
  }
}

async function bodyText(response: Answer, arrived: () => void): Promise<string> {
  if (!response.body) {
    return response.text ? response.text() : JSON.stringify(await response.json?.());
  }
  const reader = response.body.getReader();
  const decoder = new TextDecoder();
  let text = '';
  for (;;) {
    const { done, value } = await reader.read();
    if (done) return text + decoder.decode();
    arrived();
    text += decoder.decode(value, { stream: true });
  }
}

/** The saved copy of an address; none where the platform has no store or it cannot be read. */
export async function saved(
  url: string,
  parse: NonNullable<JsonRequest['parse']> = JSON.parse,
): Promise<SavedCopy | undefined> {
  try {
    const copy = await (await caches.open(CACHE)).match(url);
    if (!copy) return undefined;
    return { json: await parse(await copy.text()), savedAt: savedAt(copy) };
  } catch {
    return undefined;
  }
}

const savedAt = (copy: Response | undefined) => Number(copy?.headers.get(SAVED_AT)) || 0;

/** Keeps a file as its copy. With a `group`, only the `keep` newest copies under that prefix stay. */
export async function save(url: string, text: string, group?: string, keep = 4): Promise<void> {
  try {
    const store = await caches.open(CACHE);
    const headers = { 'Content-Type': 'application/json', [SAVED_AT]: String(Date.now()) };
    await store.put(url, new Response(text, { headers }));
    if (group) await trim(store, url, group, keep);
  } catch {
    // A device without room or without a store reads from the network alone.
  }
}

async function trim(store: Cache, newest: string, group: string, keep: number): Promise<void> {
  const absolute = (url: string) => new URL(url, globalThis.location?.href).href;
  const others = (await store.keys()).filter(
    ({ url }) => url.startsWith(absolute(group)) && url !== absolute(newest),
  );
  const aged = await Promise.all(
    others.map(async (request) => ({ request, at: savedAt(await store.match(request)) })),
  );
  aged.sort((a, b) => b.at - a.at);
  await Promise.all(aged.slice(Math.max(0, keep - 1)).map(({ request }) => store.delete(request)));
}

/** A withdrawn file must not come back on the next read without network. */
async function forget(url: string): Promise<void> {
  try {
    await (await caches.open(CACHE)).delete(url);
  } catch {
    // Nothing was saved.
  }
}

/**
 * What browsers say of a request that got no answer, or lost it half way. The error's name does not tell:
 * an answer that makes no sense is a TypeError too, and workers pass on the message alone.
 */
const UNANSWERED =
  /^(Failed to fetch|fetch failed|Load failed)($| \(no network)|^NetworkError|network error|network connection|in body stream/i;

/** What a person is told of a failed read; English, for the caller to translate. */
export function failWords(error: unknown): string {
  const { name, message = '', status = 0, timedOut } = (error ?? {}) as ReadFailure;
  const isOffline = globalThis.navigator?.onLine === false;
  const isTooSlow = timedOut || name === 'TimeoutError' || /timed out/.test(message);
  if (isTooSlow && !isOffline) return 'the connection is too slow';
  if (isOffline || UNANSWERED.test(message) || name === 'AbortError') return 'no connection';
  if (status === 429) return 'the service is busy right now';
  if (status >= 500) return 'the service is not answering properly';
  if (status === 404) return 'not published';
  return 'it could not be read';
}

/** Calls back each time the device is online again; the answer stops listening. */
export function whenOnline(callback: () => void): () => void {
  if (typeof globalThis.addEventListener !== 'function') return () => {};
  const listen = () => callback();
  globalThis.addEventListener('online', listen);
  return () => globalThis.removeEventListener('online', listen);
}
