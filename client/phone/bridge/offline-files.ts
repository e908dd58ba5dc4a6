// The folder on the phone that holds all that is kept for offline use.
import type { OfflineFiles } from '../index/safe-files.ts';
import { fromBase64, toBase64 } from './base64.ts';
import type { FileSystemPlugin, FindPlugin, StorageInfo } from './plugin-types.ts';

const OFFLINE_FOLDER = 'offline';

/** Turning a whole list into text would hold the page up for a second. */
const PIECE_BYTES = 131_072;

export interface PhoneFiles extends OfflineFiles {
  readonly available: boolean;
  read(path: string, options: { text: true }): Promise<string>;
  read(path: string): Promise<Uint8Array<ArrayBuffer>>;
  /** Past the bridge, which turns all bytes into text. */
  readFast(path: string): Promise<Uint8Array<ArrayBuffer>>;
  /** Nothing for a folder that isn't there; without a name, the offline folder itself. */
  list(folder?: string): Promise<readonly { readonly name: string }[]>;
  freeSpace(): Promise<StorageInfo>;
}

function placeOf(path: string): string {
  const parts = path.split('/');
  if (parts.includes('..')) throw new Error(`bad path ${path}`);
  return [OFFLINE_FOLDER, ...parts.filter(Boolean)].join('/');
}

/** Nothing for a folder that isn't there. */
export async function entriesIn(files: Pick<FileSystemPlugin, 'list'>, path: string) {
  try {
    return (await files.list({ path })).entries;
  } catch (error) {
    if (/not exist|no such/i.test((error as Error).message)) return [];
    throw error;
  }
}

/** `fetch` is the web view's own. */
export function createPhoneFiles(plugin: FindPlugin, fetch: typeof globalThis.fetch): PhoneFiles {
  const files = (): FileSystemPlugin => {
    const found = plugin('FileSystem');
    if (!found) throw new Error('files need the native app');
    return found as FileSystemPlugin;
  };

  /** Asked once: each question to the phone costs as much as a small file. */
  let folder: Promise<string> | null = null;
  function folderAddress(): Promise<string> {
    folder ??= files()
      .address({ path: OFFLINE_FOLDER })
      .then(({ address }) => globalThis.phoneShell?.webAddress(address) ?? address)
      .catch((error) => {
        folder = null;
        throw error;
      });
    return folder;
  }

  async function read(path: string, options: { text: true }): Promise<string>;
  async function read(path: string): Promise<Uint8Array<ArrayBuffer>>;
  async function read(path: string, { text = false } = {}) {
    const encoding = text ? 'text' : 'base64';
    const { data } = await files().read({ path: placeOf(path), encoding });
    return text ? data : fromBase64(data);
  }

  return {
    get available() {
      return plugin('FileSystem') !== null;
    },
    read,
    async write(path, data, { append = false } = {}) {
      const place = placeOf(path);
      if (typeof data === 'string') {
        await files().write({ path: place, data, encoding: 'text', append });
        return;
      }
      let at = 0;
      do {
        const piece = toBase64(data.subarray(at, at + PIECE_BYTES));
        const isMore = append || at > 0;
        await files().write({ path: place, data: piece, encoding: 'base64', append: isMore });
        at += PIECE_BYTES;
      } while (at < data.length);
    },
    async readFast(path) {
      const place = placeOf(path).slice(OFFLINE_FOLDER.length);
      // Files change under their address, and the web view may keep what it has read once.
      const answer = await fetch((await folderAddress()) + place, { cache: 'no-store' });
      if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
      return new Uint8Array(await answer.arrayBuffer());
    },
    list: async (folder = '') => entriesIn(files(), placeOf(folder)),
    remove: async (path) => files().remove({ path: placeOf(path) }),
    rename: async (from, to) => files().rename({ from: placeOf(from), to: placeOf(to) }),
    async freeSpace() {
      const own = plugin('VelmoraNative');
      if (!own?.storageInfo) throw new Error('free space needs the native app');
      return own.storageInfo();
    },
  };
}
