// What the device holds of the site: ground, snow, pictures and code within budgets, the rest as it last came.
import { viennaDay } from '../core/days/vienna-clock.ts';
import { FILE_MARK } from '../core/net/copy-marks.ts';
import { versionless } from '../core/published.ts';
import { type AppStore, createAppStore } from './app-store.ts';
import { type BoundedStore, type BoundedStoreParts, createBoundedStore } from './bounded-store.ts';
import { createPut, type Put } from './full-device.ts';
import type { roleOf } from './role.ts';
import type { Source } from './routes.ts';
import { APP_STORE, CODE_STORE, FIELD_STORE, STATIC_STORE, STORE_PREFIX } from './store-names.ts';
import { kindOf, PICTURES, SHARES, staticKindOf } from './stored-kinds.ts';
import { type Keep, withHeaders } from './ways.ts';

const CURRENT = [STATIC_STORE, FIELD_STORE, APP_STORE, CODE_STORE];

/** Some ten builds: pages that are open go on with the files of theirs. */
const CODE = { limitBytes: 30_000_000, kinds: ['code'] };

/** Publishers number their editions by when they were made. */
const HAS_EDITIONS = /\/(current|manifest)\.json$/;

export interface StoresParts
  extends Pick<BoundedStoreParts<unknown>, 'pause' | 'hold' | 'evicted'> {
  nowMs(): number;
  readonly caches: Pick<CacheStorage, 'open' | 'keys' | 'delete'>;
}

export interface Stores {
  readonly app: AppStore;
  /** Ground and snow. */
  readonly fields: BoundedStore;
  readonly code: BoundedStore;
  /** For a new page: a store that the browser has cleared away meanwhile would take files and keep none. */
  reopen(): void;
  /** For a file of a source, but for the page itself. */
  of(source: Exclude<Source, 'shell'>, url: string): Keep;
  /** Drops what former versions have stored, or all that a build stored that has moved away. */
  clear(role: ReturnType<typeof roleOf>, folder: string): Promise<void>;
}

/** Ground, and all that a forecast's day is drawn with. */
const HAS_OTHERS = /\.nq\.gz$|\.webp$|\/index\.json$/;

/** The same place in another run or release: what was seen yesterday is better than nothing. */
async function readOther(
  store: Pick<BoundedStore, 'list' | 'read'>,
  url: string,
): Promise<Response | undefined> {
  const name = HAS_OTHERS.test(url) && versionless(url);
  if (!name) return undefined;
  const end = url.slice(url.lastIndexOf('/'));
  const others = (await store.list()).filter(
    (each) => each.endsWith(end) && versionless(each) === name,
  );
  const last = others.at(-1);
  const other = last && (await store.read(last));
  return other ? withHeaders(other, (headers) => headers.set(FILE_MARK, last)) : undefined;
}

export function createStores({ caches, evicted, nowMs, ...life }: StoresParts): Stores {
  const opened = new Map<string, Promise<Cache>>();
  const opener = (name: string) => () => {
    const opening = opened.get(name) ?? caches.open(name);
    opened.set(name, opening);
    opening.catch(() => opened.delete(name));
    return opening;
  };
  const put = createPut();
  const statics = createBoundedStore({
    ...life,
    open: opener(STATIC_STORE),
    shares: [PICTURES],
    kindOf: staticKindOf,
    putFile: put,
  });
  /** On a full device, pictures go before all else: the map does without them. */
  const putFile: Put = (cache, url, answer, makeRoom) =>
    put(cache, url, answer, async (bytes) => {
      const goneBytes = await statics.makeRoom(bytes);
      return goneBytes + (await makeRoom(bytes - goneBytes));
    });
  const fields = createBoundedStore({
    ...life,
    open: opener(FIELD_STORE),
    shares: SHARES,
    kindOf: (url) => kindOf(url, viennaDay(nowMs())),
    putFile,
    evicted,
  });
  const code = createBoundedStore({
    ...life,
    open: opener(CODE_STORE),
    shares: [CODE],
    kindOf: () => 'code',
    putFile,
    // The last page that stood needs all of its own.
    makeRoom: fields.makeRoom,
  });
  const app = createAppStore(opener(APP_STORE), (cache, key, answer) =>
    putFile(cache, key, answer, fields.makeRoom),
  );
  const changing: Keep = {
    read: app.read,
    put: (url, answer) => app.put(url, answer, HAS_EDITIONS.test(url)),
  };
  const indexes: Keep = {
    ...changing,
    readAlone: async (url) => (await app.read(url)) ?? readOther(app, url),
  };
  const places: Keep = {
    ...fields,
    readAlone: async (url) => (await fields.read(url)) ?? readOther(fields, url),
  };

  return {
    app,
    fields,
    code,
    reopen: () => opened.clear(),

    of(source, url) {
      if (source === 'code') return code;
      if (source === 'static') return statics;
      if (source === 'field' || source === 'corrected') return places;
      return versionless(url) ? indexes : changing;
    },

    async clear(role, folder) {
      const names = (await caches.keys()).filter((name) => name.startsWith(STORE_PREFIX));
      if (role === 'live') {
        const old = names.filter((name) => !CURRENT.includes(name));
        await Promise.all(old.map((name) => caches.delete(name)));
      }
      if (role !== 'retired') return;
      for (const name of names) {
        const cache = await caches.open(name);
        for (const { url } of await cache.keys()) {
          if (new URL(url).pathname.startsWith(folder)) await cache.delete(url);
        }
      }
    },
  };
}
