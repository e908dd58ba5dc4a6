// An object storage over a folder: keys are paths in it.
import { mkdir, readdir, readFile, rename, writeFile } from 'node:fs/promises';
import { dirname, join, resolve, sep } from 'node:path';
import type { Bucket } from '../edge/bucket.ts';

/** Beside an object, its headers; never listed or served. */
const HEADERS = '.headers';

export function folderBucket(folder: string): Bucket {
  const root = resolve(folder);

  function fileOf(key: string): string {
    const file = resolve(root, key);
    if (!file.startsWith(root + sep)) throw new Error(`no key of this bucket: ${key}`);
    return file;
  }

  /** Whole or not at all, also for a reader at the same moment. */
  async function store(file: string, text: string): Promise<void> {
    await mkdir(dirname(file), { recursive: true });
    const draft = `${file}.${process.hrtime.bigint()}.part`;
    await writeFile(draft, text);
    await rename(draft, file);
  }

  return {
    async get(key) {
      try {
        const bytes = await readFile(fileOf(key));
        const body = new Blob([bytes]).stream() as ReadableStream<Uint8Array>;
        return { text: async () => bytes.toString('utf8'), body };
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
        throw error;
      }
    },
    async put(key, value, { httpMetadata = {} } = {}) {
      const file = fileOf(key);
      await store(join(root, HEADERS, `${key}.json`), JSON.stringify(httpMetadata));
      await store(file, value);
    },
    async list({ prefix = '', limit = 1000, cursor = '' }) {
      const entries = await readdir(root, { recursive: true, withFileTypes: true }).catch(() => []);
      const keys = entries
        .filter((entry) => entry.isFile() && !entry.name.endsWith('.part'))
        .map((entry) =>
          join(entry.parentPath, entry.name)
            .slice(root.length + 1)
            .replaceAll(sep, '/'),
        )
        .filter((key) => key.startsWith(prefix) && !key.startsWith(HEADERS) && key > cursor)
        .sort();
      const objects = keys.slice(0, limit).map((key) => ({ key }));
      const truncated = keys.length > limit;
      return { objects, truncated, ...(truncated && { cursor: objects.at(-1)?.key }) };
    },
  };
}
