// Reads files past the plugin bridge, which is slow, for as long as the web view can.
import type { StoreEnv } from '../store-env.ts';

export type ReadFile = (path: string) => Promise<Uint8Array<ArrayBuffer>>;

export function createFastRead({ files, note }: Pick<StoreEnv, 'files' | 'note'>): ReadFile {
  let isFast = true;
  return async (path) => {
    if (!isFast) return files.read(path);
    try {
      return await files.readFast(path);
    } catch (error) {
      const bytes = await files.read(path);
      // The file is there, and so it is the way that fails.
      isFast = false;
      note(`fast file read unavailable (${error}); reading over the bridge`);
      return bytes;
    }
  };
}
