// Cache stores in memory, for tests.
import type { SiteKeeperParts } from './site-keeper.ts';

/**
 * Bytes instead of a `Response`, whose body could be read only once.
 */
type Stored = Readonly<{ body: ArrayBuffer; status: number; headers: Headers }>;

const urlOf = (request: RequestInfo | URL) =>
  typeof request === 'string' ? request : 'url' in request ? request.url : request.href;

/** `isFull` tells whether the device has no room for so many bytes, with all that it holds in `stores`. */
export function fakeCache(
  isFull: (bytes: number) => boolean = () => false,
  stores: Map<string, Stored>[] = [],
): Cache {
  const files = new Map<string, Stored>();
  // Shared with the other caches of one device, so that `isFull` counts the files of all of them.
  stores.push(files);
  const cache: Pick<Cache, 'match' | 'put' | 'delete' | 'keys'> = {
    async match(request) {
      const found = files.get(urlOf(request));
      // A copy, so that no reader can change the stored bytes. `found` also serves as the init,
      // with its status and headers.
      return found && new Response(found.body.slice(0), found);
    },
    async put(request, answer) {
      const { status, headers } = answer;
      const body = await answer.arrayBuffer();
      // Counted after the body has been read: with no await from here to `set`, puts at the same
      // time can't both take the last room. A file about to be replaced still counts.
      const held = stores.flatMap((store) => [...store.values()]);
      if (isFull(held.reduce((sum, file) => sum + file.body.byteLength, body.byteLength))) {
        // `createPut` makes room only for an error of this name.
        throw new DOMException('full', 'QuotaExceededError');
      }
      files.set(urlOf(request), { body, status, headers });
    },
    delete: async (request) => files.delete(urlOf(request)),
    keys: async () => [...files.keys()].map((url) => ({ url }) as Request),
  };
  return cache as Cache;
}

export function fakeCaches(isFull?: (bytes: number) => boolean): SiteKeeperParts['caches'] {
  const all = new Map<string, Cache>();
  const stores: Map<string, Stored>[] = [];
  return {
    async open(name) {
      // The same name gives the same cache again, as after a restart.
      const cache = all.get(name) ?? fakeCache(isFull, stores);
      all.set(name, cache);
      return cache;
    },
    keys: async () => [...all.keys()],
    delete: async (name) => all.delete(name),
  };
}
