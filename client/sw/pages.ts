// The page as it opens without a network: the last one that has drawn its map, since of a newer one the code
// may not have come.
import type { AppStore } from './app-store.ts';
import type { Keep } from './ways.ts';

export interface Pages extends Keep {
  /** Address under which the page is stored, whatever place it was opened for. */
  readonly key: string;
  /** From now on the page opens as this build. `readFirst` reads the page that began without the worker. */
  adopt(build: string, readFirst: () => Promise<Response>): Promise<void>;
  /** Whether it opens as another build than this one. */
  isOther(build: string | undefined): Promise<boolean>;
}

const isOfBuild = async (page: Response, build: string) =>
  page.ok && (await page.text()).includes(`<meta name="build" content="${build}">`);

export function createPages(scope: URL, app: AppStore): Pages {
  const key = new URL('index.html', scope).href;
  const next = `${key}?next`;

  return {
    key,
    read: async () => (await app.read(key)) ?? (await app.read(next)),
    put: (_url, answer) => app.put(next, answer),

    async adopt(build, readFirst) {
      const newest = await app.read(next);
      if (newest && (await isOfBuild(newest.clone(), build))) {
        await app.put(key, newest);
        await app.remove(next);
        return;
      }
      if (await app.read(key)) return;
      const first = await readFirst();
      if (await isOfBuild(first.clone(), build)) await app.put(key, first);
    },

    async isOther(build) {
      const kept = await app.read(key);
      return build !== undefined && kept !== undefined && !(await isOfBuild(kept, build));
    },
  };
}
