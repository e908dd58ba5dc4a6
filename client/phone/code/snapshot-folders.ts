// The builds of the page that the phone holds, a folder each. The phone app serves the page from one of them.
import { toBase64 } from '../bridge/base64.ts';
import { entriesIn } from '../bridge/offline-files.ts';
import type { FileSystemPlugin } from '../bridge/plugin-types.ts';
import { safeSnapPath } from './snapshot-plan.ts';

/** The phone app looks for them here. */
const SNAP_DIR = 'snapshots';
/** Written last: a folder that has it has all its files. */
const LIST = 'app-files.json';

export interface SnapshotFolders {
  isComplete(id: string): Promise<boolean>;
  write(id: string, path: string, bytes: Uint8Array): Promise<unknown>;
  /** `list` is the build's own list of its files. */
  complete(id: string, list: unknown): Promise<void>;
  remove(id: string): Promise<void>;
  ids(): Promise<string[]>;
}

export function createSnapshotFolders(files: FileSystemPlugin): SnapshotFolders {
  const folderOf = (id: string) => `${SNAP_DIR}/${safeSnapPath(id)}`;

  const namesIn = async (path: string) => (await entriesIn(files, path)).map(({ name }) => name);

  return {
    isComplete: async (id) => (await namesIn(folderOf(id))).includes(LIST),
    write: (id, path, bytes) =>
      files.write({
        path: `${folderOf(id)}/${safeSnapPath(path)}`,
        data: toBase64(bytes),
        encoding: 'base64',
      }),
    async complete(id, list) {
      const path = `${folderOf(id)}/${LIST}`;
      // An app that is killed while it writes must not leave half a list under this name.
      await files.write({ path: `${path}.new`, data: JSON.stringify(list), encoding: 'text' });
      await files.rename({ from: `${path}.new`, to: path });
    },
    async remove(id) {
      // First, or half a folder would count as whole when its build comes back.
      await files.remove({ path: `${folderOf(id)}/${LIST}` }).catch(() => {});
      await files.remove({ path: folderOf(id) });
    },
    ids: () => namesIn(SNAP_DIR),
  };
}
