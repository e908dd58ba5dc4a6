// Reads the published lists of what ski passes cover, each once.
import { isRecord, listOf } from '../../core/foreign-json.ts';
import { loadOnce } from '../../core/load-once.ts';
import type { fetchJSON } from '../../core/net/fetches.ts';
import { addressOf, publishedFolder } from '../../core/published.ts';
import { createPass, type Pass, type PassFile } from './pass.ts';
import type { ListedPass, SkiPasses } from './ski-passes.ts';

/** `root` is the folder that holds `places/`, without a slash at its end. */
export function createPassFiles(root: string, read: typeof fetchJSON): SkiPasses {
  // Keeps a loader for each id rather than a pass, so that calls made while the file is still on
  // its way share one read.
  const passes = new Map<string, () => Promise<Pass>>();

  const listPasses = loadOnce(async () => {
    const index = await read(`${root}/${addressOf('skiPass', 'index')}`, 'ski passes');
    if (!isRecord(index)) throw new Error('no list of passes');
    return listOf(index.passes).filter(isRecord) as unknown as readonly ListedPass[];
  });

  return {
    listPasses,

    async loadPass(id) {
      // A list that can't be read rejects here, while an id that the list lacks gives null without
      // asking for a file.
      const listed = (await listPasses()).find((pass) => pass.id === id);
      if (!listed) return null;
      const load =
        passes.get(id) ??
        loadOnce(async () => {
          const file = await read(
            `${root}/${publishedFolder('skiPass')}/${listed.file}`,
            'ski pass',
          );
          if (!isRecord(file) || !file.name) throw new Error(`${listed.file} is no pass`);
          // `id` stands last and so wins over the one in the file: whoever compares `pass.id` with
          // the chosen id needs the listed one.
          return createPass({ ...(file as unknown as PassFile), id });
        });
      passes.set(id, load);
      return load();
    },
  };
}
