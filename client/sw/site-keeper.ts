// Answers what the site's pages ask for, so that they open from the device and without a network.
import type { KeepMessage, ToSiteKeeper } from './messages.ts';
import { createPages } from './pages.ts';
import { readRelease } from './release-check.ts';
import { createReleases } from './releases.ts';
import { roleOf } from './role.ts';
import { classify, type Source } from './routes.ts';
import { createStores, type StoresParts } from './stores.ts';
import { createWays, isCopy, type WaysParts } from './ways.ts';

/** In code that starts them. */
const THREAD_FILES = /[\w-]+-worker-[\w-]{8}\.js|[\w-]+-[\w-]{8}\.wasm/g;

/** Parts that come when somebody wants them, as `vite.config.ts` writes them. */
const LATE_PARTS = /\?\?\s*`\.\/([\w-]+\.js)`/g;

/** Without what tells one build's from the next one's. */
const partOf = (url: string): string => url.replace(/^.*\/|-[\w-]{8}\.js$/g, '');

/** What a part of the page cannot run without. */
const IMPORTS = /\b(?:from|import)\s*["'`]\.\/([\w-]+\.js)["'`]/g;

/** The rest may come while its first scripts run, and they notice when it does not. */
const PAGE_HEAD_BYTES = 8000;

/** Code that has come asks for more within this time. */
const NEXT_CODE_MS = 300;
/** Pages give up what is silent for thirty seconds, and would ask for it anew. */
const GROUND_MS = 20_000;

export type Asked = Pick<Request, 'url' | 'method' | 'mode' | 'cache'>;

/** Ids of the page that asks, and of the one that a visit opens. */
export interface AskingPage {
  readonly clientId?: string;
  readonly resultingClientId?: string;
}

/** Asked for by the browser while the worker still started; nothing for most requests. */
export type EarlyAnswer = Promise<Response | undefined>;

export interface SiteKeeperParts extends Omit<StoresParts, 'evicted'>, Omit<WaysParts, 'answered'> {
  /** Address of the folder that the worker serves. */
  readonly scope: string;
  /** `request` is one that the worker was asked to answer. */
  read(request: Asked | string, init?: RequestInit): Promise<Response>;
}

export function createSiteKeeper(parts: SiteKeeperParts) {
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
  const stores = createStores({ ...parts, evicted: () => void counts.fieldEvict++ });
  const pages = createPages(scope, stores.app);
  const releases = createReleases(scope, stores.app, stores.fields);
  const { forgetNews, networkFirst, cacheFirst, soon, heard } = createWays({
    ...parts,
    answered: (how) => void counts[how]++,
  });

  /**
   * Pages that came from the network and do not stand yet. Their code is left to the browser: given it by a worker, it
   * would compile all of it once more on the second visit.
   */
  const starting = new Set<string | undefined>();

  /** A page has got stuck between its first lines and its code: the next one opens from the device. */
  let isStuck = false;

  /** Null for what is not the site's. */
  const pathIn = (url: URL): string | null =>
    url.origin === scope.origin && url.pathname.startsWith(scope.pathname)
      ? url.pathname.slice(scope.pathname.length)
      : null;

  async function openPage(asked: Asked, id?: string, early?: EarlyAnswer): Promise<Response> {
    forgetNews();
    stores.reopen();
    const read = isStuck
      ? () => Promise.reject(new Error('The link is dying'))
      : async () => {
          const answer = await early;
          // Firefox tells so of a link that is cut; others reject.
          if (answer?.type === 'error') throw new TypeError('No page has come');
          return answer ?? parts.read(asked);
        };
    isStuck = false;
    // A host that does not know the addresses of places answers 404.
    const isUsable = ({ status }: Response) => status < 500 && status !== 404;
    const page = await networkFirst(pages.key, pages, read, {
      isUsable,
      enoughBytes: PAGE_HEAD_BYTES,
    });
    if (id && !isCopy(page)) starting.add(id);
    return page;
  }

  /** The sign-in page of a hotel's network answers any address: no file has come, and there is no network yet. */
  const readFile: typeof parts.read = async (...asked) => {
    const answer = await parts.read(...asked);
    heard();
    const isPage = answer.headers.get('content-type')?.startsWith('text/html');
    if (answer.ok && isPage) throw new TypeError('A page came in place of a file');
    return answer;
  };

  /** Code that somebody who has tapped waits for. Ground and forecasts come by the dozen, and leave it the link. */
  const codeReads = new Set<Promise<unknown>>();

  async function codeHasCome(): Promise<void> {
    while (codeReads.size) {
      await Promise.allSettled(codeReads);
      await parts.pause(NEXT_CODE_MS);
    }
  }

  async function readGround(asked: Asked): Promise<Response> {
    if (codeReads.size) await Promise.race([codeHasCome(), parts.pause(GROUND_MS)]);
    return readFile(asked, { priority: 'low' });
  }

  function readCode(asked: Asked): Promise<Response> {
    const reading = soon(() => readFile(asked));
    codeReads.add(reading);
    const end = () => codeReads.delete(reading);
    reading.then(end, end);
    return reading;
  }

  function answerFrom(source: Exclude<Source, 'shell'>, asked: Asked): Promise<Response> {
    const { url } = asked;
    const store = stores.of(source, url);
    const isField = source === 'field';
    const read = () => readFile(asked);
    const isKept = isField || source === 'static' || source === 'code';
    const isForced = asked.cache === 'no-cache' || asked.cache === 'reload';
    if (source === 'release') {
      const readWhole = async () => readRelease(await read(), url, stores.fields, parts.read);
      return networkFirst(url, releases, readWhole);
    }
    // Two editions side by side would look like one forecast, with a step where they meet.
    const isPatient = source === 'corrected';
    if (!isKept || isForced) return networkFirst(url, store, read, { isPatient });
    const readNew = source === 'code' ? readCode : readGround;
    return cacheFirst(
      url,
      store,
      () => readNew(asked),
      (hasCopy) => {
        if (isField) counts[hasCopy ? 'fieldHit' : 'fieldNet']++;
        else counts[hasCopy ? 'staticHit' : 'staticNet']++;
      },
    );
  }

  const sourceOf = (url: string): Source | null => {
    const path = pathIn(new URL(url));
    return path === null ? null : classify(path, false);
  };

  /**
   * What a page has read past the worker. The browser most likely still has it, and asks nobody. Code is kept only
   * with all that it may run, unless it `mayLack` some: of what comes late, those parts that were used on this device.
   */
  async function keepFile(
    url: string,
    mayLack: boolean,
    used: ReadonlySet<string>,
    begun = new Set<string>(),
  ): Promise<void> {
    const source = sourceOf(url);
    if (!source || source === 'shell') return;
    const store = stores.of(source, url);
    if (begun.has(url) || (await store.read(url))) return;
    begun.add(url);
    const answer = await readFile(url, { cache: 'force-cache' });
    if (!answer.ok) throw new Error(`${answer.status} ${url}`);
    const code = source === 'code' && url.endsWith('.js') ? await answer.clone().text() : '';
    const keepAll = async (names: Iterable<string>) => {
      for (const name of new Set(names)) {
        await keepFile(new URL(name, url).href, mayLack, used, begun).catch((error: unknown) => {
          if (!mayLack) throw error;
        });
      }
    };
    // First: without them it is of no use. Pages do not know of the files that their threads run.
    await keepAll([...code.matchAll(IMPORTS)].map(([, name]) => name));
    await keepAll(code.match(THREAD_FILES) ?? []);
    const late = [...code.matchAll(LATE_PARTS)].map(([, name]) => name);
    await keepAll(late.filter((name) => used.has(partOf(name))));
    await store.put(url, answer);
  }

  async function keep({ build, ground, page, files }: KeepMessage): Promise<void> {
    // A link may die before threads are wanted that this page has stood without: better such a page than none.
    const isFirst = (await stores.app.read(pages.key).catch(() => undefined)) === undefined;
    const used = new Set((await stores.code.list().catch(() => [])).map(partOf));
    let hasCode = true;
    for (const url of files) {
      await keepFile(url, isFirst, used).catch(() => {
        if (sourceOf(url) === 'code') hasCode = false;
      });
    }
    await releases.adopt(ground).catch(() => {});
    // Without its code, the page would take the place of one that opens.
    if (!hasCode) return;
    await pages.adopt(build, () => parts.read(page, { cache: 'force-cache' }));
  }

  async function tellCounts() {
    const size = await stores.fields.size().catch(() => null);
    const stored = size && {
      fieldEntries: size.files,
      fieldMB: Math.round(size.bytes / 1_000_000),
    };
    return { cmd: 'swlog', counts: { ...counts, ...stored } };
  }

  return {
    role,

    /** Null for what the browser reads by itself. */
    answer(
      asked: Asked,
      { clientId, resultingClientId }: AskingPage = {},
      early?: EarlyAnswer,
    ): Promise<Response> | null {
      if (role !== 'live' || asked.method !== 'GET') return null;
      const url = new URL(asked.url);
      if (url.origin !== scope.origin) {
        counts.cross++;
        return null;
      }
      const path = pathIn(url);
      const source = path === null ? null : classify(path, asked.mode === 'navigate');
      if (source === 'code' && starting.has(clientId)) return null;
      if (source === 'shell') return openPage(asked, resultingClientId, early);
      if (source) return answerFrom(source, asked);
      counts.pass++;
      return null;
    },

    /** Null where nothing is to be answered. */
    async receive(message: ToSiteKeeper | null, clientId?: string): Promise<unknown> {
      switch (message?.cmd) {
        case 'keep':
          starting.delete(clientId);
          if (role === 'live') await keep(message);
          return null;
        case 'stuck':
          // One that opened from the device would only do so again. A worker that has begun since knows it by its build.
          isStuck = starting.has(clientId)
            ? (await stores.app.read(pages.key)) !== undefined
            : await pages.isOther(message.build);
          return isStuck ? message : null;
        case 'swlog':
          return tellCounts();
        default:
          return null;
      }
    },

    clear: () => stores.clear(role, scope.pathname),
  };
}
