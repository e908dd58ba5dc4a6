// Small JSON answers, kept on the device so that a later read without network still shows
// something, and the one table of words for a failed read. Runs on the page and in workers.
import { marksOf, savedAtOf, savedMark } from './copy-marks.ts';
import { watchSilence } from './silence.ts';

const CACHE = 'velmora-net-v1';

/** So many copies stay on a full device: more than one visit reads. */
const KEPT_ON_FULL = 20;

/**
 * What the phone app keeps is as good as the network's answer for so long after that gave it: longer than readers wait
 * before they look for news, or each look would seem to have failed.
 */
const AS_NEW_MS = 15 * 60_000;

export interface SavedCopy {
  json: unknown;
  /** Milliseconds since 1970; 0 when unknown. */
  savedAt: number;
}

export interface JsonAnswer extends SavedCopy {
  /** It is a saved copy. */
  cached: boolean;
  /** Why a copy had to do. None while the network is still being asked: a later read has its answer. */
  error?: ReadFailure;
}

/** A failed read. `words` is an English text, ready to be translated and shown. */
export interface ReadFailure extends Error {
  status?: number;
  timedOut?: boolean;
  words?: string;
}

type Answer = Pick<Response, 'ok' | 'status'> &
  Partial<Pick<Response, 'body' | 'headers' | 'text' | 'json'>>;

export interface JsonRequest {
  /** The longest wait for the first answer, and then for each further piece of the body. */
  timeout?: number;
  init?: RequestInit;
  /** Stands in for the platform's `fetch`. */
  fetcher?: (url: string, init: RequestInit) => Promise<Answer>;
  /** An address prefix under which only the `keep` newest copies stay. */
  group?: string;
  keep?: number;
  /** A file that is gone may be shown from its saved copy. */
  fallback404?: boolean;
}

/** Network first; the saved copy where that fails. Throws a `ReadFailure` with nothing to show. */
export async function getJSON(url: string, options: JsonRequest = {}): Promise<JsonAnswer> {
  const { group, keep = 4, fallback404 = false } = options;
  let failure: ReadFailure;
  try {
    const { text, headers } = await readWhole(url, options);
    const json = JSON.parse(text);
    const source = sourceOf(headers);
    if (!source.cached) void save(url, text, group, keep, source.savedAt);
    return { json, ...source };
  } catch (error) {
    failure = error instanceof Error ? error : new Error(String(error));
  }
  const isWithdrawn = failure.status === 404 && !fallback404;
  if (isWithdrawn) void forget(url);
  const copy = isWithdrawn ? undefined : await saved(url);
  if (copy) return { ...copy, cached: true, error: failure };
  failure.words = failWords(failure);
  throw failure;
}

function sourceOf(headers: Headers | undefined): Omit<JsonAnswer, 'json'> {
  const { fromSWCache, fromOffline } = marksOf(headers);
  if (fromSWCache) {
    const error = new TypeError('Failed to fetch');
    return { savedAt: savedAtOf(headers), cached: true, error };
  }
  if (!fromOffline) return { savedAt: Date.now(), cached: false };
  const savedAt = savedAtOf(headers);
  // A time to come was told by a clock that has been set since.
  return { savedAt, cached: Math.abs(Date.now() - savedAt) > AS_NEW_MS };
}

type TextRequest = Pick<JsonRequest, 'timeout' | 'init' | 'fetcher'>;

/** The network's answer, whole. A silence longer than the time-out ends it, in the middle of the body too. */
export const readText = async (url: string, options: TextRequest): Promise<string> =>
  (await readWhole(url, options)).text;

async function readWhole(
  url: string,
  options: TextRequest,
): Promise<{ readonly text: string; readonly headers: Headers | undefined }> {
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
    return { text: await bodyText(response, heard), headers: response.headers };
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
export async function saved(url: string): Promise<SavedCopy | undefined> {
  try {
    const copy = await (await caches.open(CACHE)).match(url);
    if (!copy) return undefined;
    return { json: JSON.parse(await copy.text()), savedAt: savedAtOf(copy.headers) };
  } catch {
    return undefined;
  }
}

/** Keeps a file as its copy. With a `group`, only the `keep` newest copies under that prefix stay. */
export async function save(
  url: string,
  text: string,
  group?: string,
  keep = 4,
  savedAt = Date.now(),
): Promise<void> {
  const headers = { 'Content-Type': 'application/json', ...savedMark(savedAt) };
  const put = async (store: Cache) => store.put(url, new Response(text, { headers }));
  try {
    const store = await caches.open(CACHE);
    await put(store).catch(async () => {
      await trim(store, url, '/', KEPT_ON_FULL);
      await put(store);
    });
    if (group) await trim(store, url, group, keep);
  } catch {
    // A device without room or without a store reads from the network alone. An older copy, such as a bulletin of
    // last week, would pass for today's there.
    await forget(url);
  }
}

async function trim(store: Cache, newest: string, group: string, keep: number): Promise<void> {
  const absolute = (url: string) => new URL(url, globalThis.location?.href).href;
  const others = (await store.keys()).filter(
    ({ url }) => url.startsWith(absolute(group)) && url !== absolute(newest),
  );
  const aged = await Promise.all(
    others.map(async (request) => ({
      request,
      at: savedAtOf((await store.match(request))?.headers),
    })),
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
