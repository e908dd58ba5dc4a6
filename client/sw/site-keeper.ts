// Answers what the site's pages ask for, so that they open from the device and without a network.
import { loadOnce } from '../core/load-once.ts';
import { createAppStore } from './app-store.ts';
import { type BoundedStore, createBoundedStore } from './bounded-store.ts';
import type { KeepMessage, ToSiteKeeper } from './messages.ts';
import { createPatience, type PatienceParts } from './patience.ts';
import { readRelease } from './release-check.ts';
import { roleOf } from './role.ts';
import { classify, isOfOtherSeason, type Source } from './routes.ts';
import { APP_STORE, CODE_STORE, FIELD_STORE, STATIC_STORE, STORE_PREFIX } from './store-names.ts';

const CURRENT_STORES = [STATIC_STORE, FIELD_STORE, APP_STORE, CODE_STORE];

const FIELD_LIMIT = 80_000_000;
/** Some ten builds: pages that are open go on with the files of theirs. */
const CODE_LIMIT = 30_000_000;
/** A part of the page that does not come is told as missing after so long. */
const CODE_MS = 15_000;
/** An answer that came too late is still news for so long. */
const NEWS_MS = 60_000;

/** In code that starts them. */
const THREAD_FILES = /[\w-]+-worker-[\w-]{8}\.js|[\w-]+-[\w-]{8}\.wasm/g;

export type Asked = Pick<Request, 'url' | 'method' | 'mode' | 'cache'>;

/** Asked for by the browser while the worker still started; nothing for most requests. */
export type EarlyAnswer = Promise<Response | undefined>;

export interface SiteKeeperParts extends PatienceParts {
  /** Address of the folder that the worker serves. */
  readonly scope: string;
  readonly caches: Pick<CacheStorage, 'open' | 'keys' | 'delete'>;
  /** `request` is one that the worker was asked to answer. */
  read(request: Asked | string, init?: RequestInit): Promise<Response>;
  /** The worker must live until this has ended. */
  hold(work: Promise<unknown>): void;
}

type Keep = Pick<BoundedStore, 'read' | 'put'>;

/** Written where saved answers stand in for the network. */
function marked(copy: Response): Response {
  const headers = new Headers(copy.headers);
  headers.set('X-From-SW-Cache', '1');
  const { status, statusText } = copy;
  return new Response(copy.body, { status, statusText, headers });
}

/** The sign-in page of a hotel's network answers any address. */
const isSignIn = ({ headers }: Response) =>
  headers.get('content-type')?.startsWith('text/html') === true;

export function createSiteKeeper(parts: SiteKeeperParts) {
  const { caches, hold, nowMs, pause } = parts;
  const scope = new URL(parts.scope);
  const role = roleOf(scope.pathname);
  const counts = {
    staticHit: 0,
    staticNet: 0,
    fieldHit: 0,
    fieldNet: 0,
    fieldEvict: 0,
    appNet: 0,
    appFallback: 0,
    cross: 0,
    pass: 0,
  };

  const opener = (name: string) => loadOnce(() => caches.open(name));
  const openStatic = opener(STATIC_STORE);
  const statics: Keep = {
    read: async (url) => (await openStatic()).match(url),
    put: async (url, answer) => (await openStatic()).put(url, answer),
  };
  const fields = createBoundedStore({
    open: opener(FIELD_STORE),
    limitBytes: FIELD_LIMIT,
    evicted: () => void counts.fieldEvict++,
    hold,
    pause,
  });
  const code = createBoundedStore({
    open: opener(CODE_STORE),
    limitBytes: CODE_LIMIT,
    hold,
    pause,
  });
  const app = createAppStore(opener(APP_STORE));
  const changing: Keep = {
    read: app.read,
    put: (url, answer) => app.put(url, answer, /\/(current|manifest)\.json$/.test(url)),
  };

  /** The page that has last drawn its map; and one that came since, whose code may not be there yet. */
  const SHELL = new URL('index.html', scope).href;
  const NEXT = `${SHELL}?next`;
  const shell: Keep = {
    read: async () => (await app.read(SHELL)) ?? (await app.read(NEXT)),
    put: (_url, answer) => app.put(NEXT, answer),
  };

  const inTime = createPatience(parts);
  /** When the network's answers came that were too late for whoever had asked. */
  const news = new Map<string, number>();

  const pathIn = (url: URL): string | null =>
    url.origin === scope.origin && url.pathname.startsWith(scope.pathname)
      ? url.pathname.slice(scope.pathname.length)
      : null;

  /** A full disk is no reason to fail. */
  function save(store: Keep, url: string, answer: Response): void {
    hold(store.put(url, answer).catch(() => {}));
  }

  const copyOf = (store: Keep, url: string) => store.read(url).catch(() => undefined);

  async function networkFirst(
    url: string,
    store: Keep,
    read: () => Promise<Response>,
    isUsable = (answer: Response) => answer.status < 500 && !isSignIn(answer),
  ): Promise<Response> {
    const cameMs = news.get(url) ?? Number.NEGATIVE_INFINITY;
    news.delete(url);
    const fresh = nowMs() - cameMs < NEWS_MS && (await copyOf(store, url));
    if (fresh) return fresh;

    const reading = read();
    reading.catch(() => {}); // looked at below
    const copy = await copyOf(store, url);
    if (!copy) {
      const answer = await reading;
      counts.appNet++;
      if (answer.ok && isUsable(answer)) save(store, url, answer.clone());
      return answer;
    }
    const answer = await inTime(reading).catch(() => undefined);
    if (answer && isUsable(answer)) {
      counts.appNet++;
      if (answer.ok) save(store, url, answer.clone());
      return answer;
    }
    if (answer === null) hold(takeLate());
    counts.appFallback++;
    return marked(copy);

    async function takeLate(): Promise<void> {
      const late = await reading.catch(() => null);
      if (!late?.ok || !isUsable(late)) return;
      await store.put(url, late).catch(() => {});
      news.set(url, nowMs());
    }
  }

  async function cacheFirst(
    url: string,
    store: Keep,
    read: () => Promise<Response>,
    [hit, net]: readonly [keyof typeof counts, keyof typeof counts],
  ): Promise<Response> {
    const copy = await copyOf(store, url);
    counts[copy ? hit : net]++;
    if (copy) return copy;
    const answer = await read();
    if (answer.ok && !isSignIn(answer)) save(store, url, answer.clone());
    return answer;
  }

  /** A second try for a part of the page asks with a query, since browsers remember failed modules. */
  const withoutQuery = (url: string) => url.replace(/\?.*$/, '');

  function storeOf(source: Source): Keep {
    if (source === 'shell') return shell;
    if (source === 'code') return code;
    if (source === 'static') return statics;
    return source === 'field' || source === 'corrected' ? fields : changing;
  }

  function answerFrom(source: Source, asked: Asked, early?: EarlyAnswer): Promise<Response> {
    const { url } = asked;
    const store = storeOf(source);
    const read = async () => (await early) ?? parts.read(asked);
    const isForced = asked.cache === 'no-cache' || asked.cache === 'reload';
    switch (source) {
      case 'shell':
        // A host that does not know the addresses of places answers 404.
        return networkFirst(SHELL, store, read, ({ status }) => status < 500 && status !== 404);
      case 'release':
        return networkFirst(url, store, async () =>
          readRelease(await read(), url, fields, parts.read),
        );
      case 'code': {
        const failed = () => pause(CODE_MS).then(() => Response.error());
        const readSoon = () => Promise.race([read(), failed()]);
        return cacheFirst(withoutQuery(url), store, readSoon, ['staticHit', 'staticNet']);
      }
      case 'static':
        if (isForced) return networkFirst(url, store, read);
        return cacheFirst(url, store, read, ['staticHit', 'staticNet']);
      case 'field':
        if (isForced) return networkFirst(url, store, read);
        return cacheFirst(url, store, read, ['fieldHit', 'fieldNet']);
      default:
        return networkFirst(url, store, read);
    }
  }

  /** Of the files that worker threads run, pages do not know. */
  async function keepThreads(code: Response, url: string): Promise<void> {
    const names = new Set((await code.text()).match(THREAD_FILES));
    for (const name of names) await keepFile(new URL(name, url).href);
  }

  async function keepFile(url: string): Promise<void> {
    const path = pathIn(new URL(url));
    const source = path === null ? null : classify(path, false);
    if (!source || source === 'shell') return;
    const store = storeOf(source);
    const key = source === 'code' ? withoutQuery(url) : url;
    if (await store.read(key)) return;
    // The browser has just read it, and most likely still has it.
    const answer = await parts.read(url, { cache: 'force-cache' });
    if (!answer.ok || isSignIn(answer)) return;
    const threads = source === 'code' && url.endsWith('.js') && keepThreads(answer.clone(), url);
    await store.put(key, answer);
    await threads;
  }

  /** From now on the page opens as this build. */
  async function adopt(build: string, page: string): Promise<void> {
    const isOfBuild = async (answer: Response) =>
      answer.ok && (await answer.text()).includes(`<meta name="build" content="${build}">`);
    const next = await app.read(NEXT);
    if (next && (await isOfBuild(next.clone()))) {
      await app.put(SHELL, next);
      await app.remove(NEXT);
      return;
    }
    if (await app.read(SHELL)) return;
    // The first visit, which began without the worker.
    const first = await parts.read(page, { cache: 'force-cache' });
    if (await isOfBuild(first.clone())) await app.put(SHELL, first);
  }

  async function keep({ build, page, files }: KeepMessage): Promise<void> {
    for (const url of files) await keepFile(url).catch(() => {});
    await adopt(build, page);
  }

  async function dropImagery(season: 'winter' | 'summer') {
    const cache = await openStatic();
    let dropped = 0;
    for (const { url } of await cache.keys()) {
      if (isOfOtherSeason(new URL(url).pathname, season) && (await cache.delete(url))) dropped++;
    }
    return { cmd: 'drop-imagery', keep: season, dropped };
  }

  async function tellCounts() {
    const size = await fields.size().catch(() => null);
    const stored = size && {
      fieldEntries: size.files,
      fieldMB: Math.round(size.bytes / 1_000_000),
    };
    return { cmd: 'swlog', counts: { ...counts, ...stored } };
  }

  return {
    role,

    /** Null for what the browser reads by itself. */
    answer(asked: Asked, early?: EarlyAnswer): Promise<Response> | null {
      if (role !== 'live' || asked.method !== 'GET') return null;
      const url = new URL(asked.url);
      if (url.origin !== scope.origin) {
        counts.cross++;
        return null;
      }
      const path = pathIn(url);
      const source = path === null ? null : classify(path, asked.mode === 'navigate');
      if (source) return answerFrom(source, asked, early);
      counts.pass++;
      return null;
    },

    /** Null where nothing is to be answered. */
    async receive(message: ToSiteKeeper | null): Promise<unknown> {
      switch (message?.cmd) {
        case 'keep':
          if (role === 'live') await keep(message);
          return null;
        case 'drop-imagery':
          return dropImagery(message.keep === 'winter' ? 'winter' : 'summer');
        case 'swlog':
          return tellCounts();
        default:
          return null;
      }
    },

    /** Clears what former versions of the live site have stored, or all that a build stored that has moved away. */
    async clear(): Promise<void> {
      const names = (await caches.keys()).filter((name) => name.startsWith(STORE_PREFIX));
      if (role === 'live') {
        const old = names.filter((name) => !CURRENT_STORES.includes(name));
        await Promise.all(old.map((name) => caches.delete(name)));
      }
      if (role !== 'retired') return;
      for (const name of names) {
        const cache = await caches.open(name);
        for (const { url } of await cache.keys()) {
          if (new URL(url).pathname.startsWith(scope.pathname)) await cache.delete(url);
        }
      }
    },
  };
}
