// Changes the files of saves and copies as the index names them at the moment when a file's turn has come.
import type { OfflineIndex } from './offline-index.ts';
import type { SafeFiles } from './safe-files.ts';

type FindIndex = () => Pick<OfflineIndex, 'tours' | 'refs'>;

export const SAVES = 'tours';
const savePath = (id: string): string => `${SAVES}/${id}.json`;

/** Newer changes that come while the file waits are written with it. */
export function writeSave(files: SafeFiles, index: FindIndex, id: string): Promise<void> {
  return files.replace(savePath(id), () => {
    const save = index().tours.get(id);
    return save ? JSON.stringify(save) : null;
  });
}

export function removeSave(files: SafeFiles, index: FindIndex, id: string): Promise<void> {
  return files.remove(savePath(id), () => index().tours.has(id));
}

/** Leaves those that a save or a loose copy needs. */
export async function removeUnnamed(
  files: SafeFiles,
  index: FindIndex,
  blobs: readonly string[],
): Promise<void> {
  const isNamed = (blob: string) => index().refs.has(blob);
  const unnamed = blobs.filter((blob) => !isNamed(blob));
  await Promise.all(unnamed.map((blob) => files.remove(blob, isNamed)));
}
