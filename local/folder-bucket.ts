// An object storage over folders: keys are paths in them.
import { randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { mkdir, readdir, readFile, rename, writeFile } from 'node:fs/promises';
import { dirname, join, relative, sep } from 'node:path';
import { Readable } from 'node:stream';
import type { Bucket } from '../edge/bucket.ts';
import { findFile, headersFile, isFileName } from './files.ts';

/** The first folder that has an object gives it; the very first folder takes what is put. */
export function folderBucket(folders: readonly [string, ...string[]]): Bucket {
  return {
    async get(key) {
      const found = await findFile(folders, key);
      return (
        found && {
          text: () => readFile(found.file, 'utf8'),
          get body() {
            return Readable.toWeb(createReadStream(found.file)) as ReadableStream<Uint8Array>;
          },
        }
      );
    },
    async put(key, value, { httpMetadata = {} } = {}) {
      if (!isFileName(key)) throw new Error(`no key of this storage: ${key}`);
      const { contentType, contentEncoding, cacheControl } = httpMetadata;
      const headers = {
        'content-type': contentType,
        'content-encoding': contentEncoding,
        'cache-control': cacheControl,
      };
      const file = join(folders[0], key);
      await mkdir(dirname(file), { recursive: true });
      await writeWhole(headersFile(file), JSON.stringify(headers));
      await writeWhole(file, value);
    },
    async list({ prefix = '', limit = 1000, cursor = '' }) {
      const inside = prefix.slice(0, prefix.lastIndexOf('/') + 1);
      const found = await Promise.all(folders.map((folder) => keysIn(folder, inside)));
      const keys = [...new Set(found.flat())]
        .filter((key) => key.startsWith(prefix) && key > cursor)
        .sort();
      const objects = keys.slice(0, limit).map((key) => ({ key }));
      const truncated = keys.length > limit;
      return { objects, truncated, ...(truncated && { cursor: objects.at(-1)?.key }) };
    },
  };
}

/** Or not at all, also for a reader at the same moment. */
async function writeWhole(file: string, text: string): Promise<void> {
  const draft = join(dirname(file), `.${randomUUID()}`);
  await writeFile(draft, text);
  await rename(draft, file);
}

/** `inside` is empty or ends with a slash. */
async function keysIn(folder: string, inside: string): Promise<string[]> {
  const start = join(folder, inside);
  const entries = await readdir(start, { recursive: true, withFileTypes: true }).catch(() => []);
  return entries
    .filter((entry) => entry.isFile())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)).replaceAll(sep, '/'))
    .filter(isFileName);
}
