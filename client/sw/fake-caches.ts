// Cache stores in memory, for tests.
import type { SiteKeeperParts } from './site-keeper.ts';

type Stored = Readonly<{ body: ArrayBuffer; status: number; headers: Headers }>;

const urlOf = (request: RequestInfo | URL) =>
  typeof request === 'string' ? request : 'url' in request ? request.url : request.href;

export function fakeCache(): Cache {
  const files = new Map<string, Stored>();
  const cache: Pick<Cache, 'match' | 'put' | 'delete' | 'keys'> = {
    async match(request) {
      const found = files.get(urlOf(request));
      return found && new Response(found.body.slice(0), found);
    },
    async put(request, answer) {
      const { status, headers } = answer;
      files.set(urlOf(request), { body: await answer.arrayBuffer(), status, headers });
    },
    delete: async (request) => files.delete(urlOf(request)),
    keys: async () => [...files.keys()].map((url) => ({ url }) as Request),
  };
  return cache as Cache;
}

export function fakeCaches(): SiteKeeperParts['caches'] {
  const all = new Map<string, Cache>();
  return {
    async open(name) {
      const cache = all.get(name) ?? fakeCache();
      all.set(name, cache);
      return cache;
    },
    keys: async () => [...all.keys()],
    delete: async (name) => all.delete(name),
  };
}
