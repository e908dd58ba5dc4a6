// Reads the published lists of what ski passes cover, each once.
import { loadOnce } from '../../core/load-once.ts';
import type { fetchJSON } from '../../core/net/fetches.ts';
import { createPass, type Pass, type PassFile } from './pass.ts';
import type { ListedPass, SkiPasses } from './ski-passes.ts';

const FOLDER = 'places/passes';

/** `root` is the folder that holds `places/`, without a slash at its end. */
export function createPassFiles(root: string, read: typeof fetchJSON): SkiPasses {
  const passes = new Map<string, () => Promise<Pass>>();

  const loadList = loadOnce(async () => {
    const index = await read(`${root}/${FOLDER}/index.json`, 'ski passes');
    return (index as { passes?: readonly ListedPass[] }).passes ?? [];
  });

  async function listPasses(): Promise<readonly ListedPass[]> {
    try {
      return await loadList();
    } catch (error) {
      console.warn('pass list unavailable', error);
      return [];
    }
  }

  return {
    listPasses,

    async loadPass(id) {
      const listed = (await listPasses()).find((pass) => pass.id === id);
      if (!listed) return null;
      const load =
        passes.get(id) ??
        loadOnce(async () =>
          createPass((await read(`${root}/${FOLDER}/${listed.file}`, 'ski pass')) as PassFile),
        );
      passes.set(id, load);
      try {
        return await load();
      } catch (error) {
        console.warn(`pass ${id} unavailable`, error);
        return null;
      }
    },
  };
}
