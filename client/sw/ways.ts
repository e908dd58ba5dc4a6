// The two ways to answer a request: from the network first, or from the device.
import { arrived, arriving } from './bodies.ts';
import type { BoundedStore } from './bounded-store.ts';
import { createPatience, type PatienceParts } from './patience.ts';

/** An answer that came too late is still news for so long, to all who ask: a page that finds its link again does so twice. */
const NEWS_MS = 60_000;
/** Without a copy a good link may take its time, and one that has just failed may not. */
const PART_MS = 15_000;
const PART_WEAK_MS = 3000;

export interface Keep extends Pick<BoundedStore, 'read' | 'put'> {
  /** What answers without a network, where that may be another one than the last of this address. */
  readAlone?(url: string): Promise<Response | undefined>;
}

/** Asks the network. */
export type Read = () => Promise<Response>;

export interface WaysParts extends PatienceParts {
  /** The worker must live until this has ended. */
  hold(work: Promise<unknown>): void;
  /** Told how a file that changes in place was answered. */
  answered(how: 'appNet' | 'appFallback'): void;
}

/** Most files of a start are as they were: to write them all again would hold up those that are read. */
function isStored({ headers }: Response, copy: Response | undefined): boolean {
  const mark = headers.get('etag');
  return mark !== null && mark === copy?.headers.get('etag');
}

const isFile = ({ status }: Response) => status < 500;

/** Pages tell by this that a copy stands in for the network. */
const COPY_MARK = 'X-From-SW-Cache';

export const isCopy = ({ headers }: Response): boolean => headers.has(COPY_MARK);

export function withHeaders(copy: Response, change: (headers: Headers) => void): Response {
  const headers = new Headers(copy.headers);
  change(headers);
  const { status, statusText } = copy;
  return new Response(copy.body, { status, statusText, headers });
}

const marked = (copy: Response) => withHeaders(copy, (headers) => headers.set(COPY_MARK, '1'));

/** Pages set their clock by the time of an answer, and this one may have waited for hours. */
const timeless = (copy: Response) => withHeaders(copy, (headers) => headers.delete('date'));

export interface Wanted {
  /** Or the copy answers. */
  isUsable?(answer: Response): boolean;
  /** Of an answer that has begun. Whoever has brought so much brings the rest. */
  readonly enoughBytes?: number;
  /** The copy answers only when the link brings nothing. */
  readonly isPatient?: boolean;
}

export function createWays({ nowMs, pause, hold, answered }: WaysParts) {
  const { inTime, inTurn, heard } = createPatience({ nowMs, pause });
  /** When the network's answers came that were too late for whoever had asked, since the newest page opened. */
  let news = new Map<string, number>();

  const copyOf = (store: Keep, url: string) => store.read(url).catch(() => undefined);

  /** The reader does not wait for it, and a full disk is no reason to fail. */
  function save(store: Keep, url: string, answer: Response): void {
    if (answer.ok) hold(store.put(url, answer.clone()).then(heard, () => {}));
  }

  /** For files whose next save waits for this one. */
  function saveWhole(store: Keep, url: string, answer: Response): void {
    if (!answer.ok) return;
    const saving = arrived(answer.clone()).then((whole) => store.put(url, whole));
    hold(saving.then(heard, () => {}));
  }

  async function takeLate(url: string, store: Keep, asked: Promise<Response>, isUsable = isFile) {
    const newsOfPage = news;
    const late = await asked.catch(() => null);
    if (!late?.ok || !isUsable(late)) return;
    try {
      await store.put(url, await arrived(late));
    } catch {
      return;
    }
    newsOfPage.set(url, nowMs());
  }

  /** What stands in for a file of which there is no copy, once the link has failed to bring it. */
  async function otherOf(
    url: string,
    store: Keep,
    asked: Promise<Response>,
  ): Promise<Response | undefined> {
    if (!store.readAlone) return undefined;
    const answer = await inTurn(asked, PART_MS).catch(() => null);
    if (answer && isFile(answer)) return undefined;
    const other = await store.readAlone(url).catch(() => undefined);
    if (!other) return undefined;
    hold(takeLate(url, store, asked));
    return marked(other);
  }

  return {
    /** For a new page: it takes what is no copy for a sign of a network, and would not look for one again. */
    forgetNews(): void {
      news = new Map();
    },

    async networkFirst(
      url: string,
      store: Keep,
      read: Read,
      { isUsable = isFile, enoughBytes = 100_000, isPatient = false }: Wanted = {},
    ): Promise<Response> {
      const cameMs = news.get(url) ?? Number.NEGATIVE_INFINITY;
      const fresh = Math.abs(nowMs() - cameMs) < NEWS_MS && (await copyOf(store, url));
      if (fresh) return timeless(fresh);

      const asked = read();
      asked.catch(() => {}); // looked at below
      const copy = await copyOf(store, url);
      const other = copy ? undefined : await otherOf(url, store, asked);
      if (other) {
        answered('appFallback');
        return other;
      }
      const coming = copy ? asked.then((answer) => arriving(answer, enoughBytes)) : asked;
      coming.catch(() => {});
      const inItsTime = () =>
        isPatient ? inTurn(asked).then((begun) => begun && coming) : inTime(coming);
      const answer = copy ? await inItsTime().catch(() => undefined) : await coming;
      if (answer && (isUsable(answer) || !copy)) {
        answered('appNet');
        if (isUsable(answer) && !isStored(answer, copy)) saveWhole(store, url, answer);
        return answer;
      }
      if (answer === null) hold(takeLate(url, store, coming, isUsable));
      answered('appFallback');
      const alone = await store.readAlone?.(url).catch(() => undefined);
      return marked(alone ?? (copy as Response));
    },

    /** `told` hears whether there was a copy. */
    async cacheFirst(
      url: string,
      store: Keep,
      read: Read,
      told: (hasCopy: boolean) => void,
    ): Promise<Response> {
      const copy = await copyOf(store, url);
      told(copy !== undefined);
      if (copy) return copy;
      const asked = read();
      const other = await otherOf(url, store, asked);
      if (other) return other;
      const answer = await asked;
      save(store, url, answer);
      return answer;
    },

    /**
     * For parts of the page: whoever wants one is told soon when it can't be had. Nothing else would end the wait for
     * a module that has come in part.
     */
    async soon(read: Read): Promise<Response> {
      const answer = await inTurn(read(), PART_MS, PART_WEAK_MS);
      return answer ? arriving(answer, Number.POSITIVE_INFINITY) : Response.error();
    },

    heard,
  };
}
