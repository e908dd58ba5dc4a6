// The terrain release as a page without a network has it: the last one whose ground a page has drawn, since of a newer
// one no ground may have come.
import type { AppStore } from './app-store.ts';
import type { BoundedStore } from './bounded-store.ts';
import type { Keep } from './ways.ts';

export interface Releases extends Keep {
  /** A page stands on this release's ground: from now on it counts, also when it is an older one put back. */
  adopt(version: string | undefined): Promise<void>;
}

export function createReleases(scope: URL, app: AppStore, fields: BoundedStore): Releases {
  const key = new URL('terrain/merc/manifest.json', scope).href;
  const next = `${key}?next`;

  return {
    read: async () => (await app.read(key)) ?? (await app.read(next)),
    put: (_url, answer) => app.put(next, answer),

    async adopt(drawn) {
      const newest = await app.read(next);
      if (!newest) return;
      const { version } = (await newest.clone().json()) as { version: string };
      // Another page has begun since, and may have no ground yet.
      if (version !== drawn) return;
      const files = await fields.list();
      if (!files.some((url) => url.includes(version) && url.endsWith('.gz'))) return;
      await app.put(key, newest);
      await app.remove(next);
      // Nothing else lets these go.
      const old = files.filter((url) => url.endsWith('/coverage.json') && !url.includes(version));
      for (const url of old) await fields.remove(url);
    },
  };
}
