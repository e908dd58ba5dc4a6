// A phone's files in the browser's own file system, so that they outlast a reload.
import type { FakeDisk } from './fake-shell.ts';

/**
 * Empty parts are dropped, so '/snapshots//a' gives 'snapshots' and 'a'.
 */
const partsOf = (path: string): string[] => path.split('/').filter(Boolean);

async function folderAt(parts: readonly string[], create = false) {
  let folder = await navigator.storage.getDirectory();
  // Without `create` a missing folder rejects here, and the callers pass that on unless they catch
  // it.
  for (const name of parts) folder = await folder.getDirectoryHandle(name, { create });
  return folder;
}

async function fileAt(path: string, create = false) {
  const parts = partsOf(path);
  // Takes the file's name off the end, which leaves `parts` with the folders alone.
  const name = parts.pop() ?? '';
  return (await folderAt(parts, create)).getFileHandle(name, { create });
}

export function createBrowserDisk(): FakeDisk {
  const read = async (path: string) => (await fileAt(path)).getFile();
  const readBytes = async (path: string) => new Uint8Array(await (await read(path)).arrayBuffer());

  const write: FakeDisk['write'] = async (path, data, { append = false } = {}) => {
    const file = await fileAt(path, true);
    const stream = await file.createWritable({ keepExistingData: append });
    // A new stream starts at position 0 even when it keeps the old data, so without this step an
    // append would overwrite the beginning.
    if (append) await stream.seek((await file.getFile()).size);
    await stream.write(typeof data === 'string' ? data : new Uint8Array(data));
    // The written data takes the file's place only when the stream closes.
    await stream.close();
  };
  const remove: FakeDisk['remove'] = async (path) => {
    const parts = partsOf(path);
    const name = parts.pop() ?? '';
    await (await folderAt(parts)).removeEntry(name, { recursive: true });
  };

  return {
    write,
    remove,
    readBytes,
    read: async (path) => (await read(path)).text(),
    async list(path) {
      const files: { name: string }[] = [];
      // A missing folder is listed as empty.
      const folder = await folderAt(partsOf(path)).catch(() => null);
      for await (const name of folder?.keys() ?? []) files.push({ name });
      return files;
    },
    async rename(from, to) {
      // Copies first and removes afterwards, so a failed copy leaves the old file. This works for
      // files, not for folders.
      await write(to, await readBytes(from));
      await remove(from);
    },
  };
}
