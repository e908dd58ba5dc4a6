// An object storage over folders: keys are paths in them.
import { randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { mkdir, readdir, readFile, rename, writeFile } from 'node:fs/promises';
import { dirname, join, relative, sep } from 'node:path';
import { Readable } from 'node:stream';
import type { Bucket } from '../edge/bucket.ts';
import { type FoundFile, findFile, isFileName, publishedFile, readPublished } from './files.ts';

/** The first folder that has an object gives it; the very first folder takes what is put. */
export function folderBucket(folders: readonly [string, ...string[]]): Bucket {
  /** One at a time, since a condition looks before it writes. */
  let written: Promise<unknown> = Promise.resolve();
  return {
    async get(key) {
      const found = await findFile(folders, key);
      return (
        found && {
          httpEtag: found.etag,
          customMetadata: (await readPublished(found.file)).metadata,
          text: () => readFile(found.file, 'utf8'),
          get body() {
            return Readable.toWeb(createReadStream(found.file)) as ReadableStream<Uint8Array>;
          },
        }
      );
    },
    async put(key, value, { httpMetadata = {}, customMetadata: metadata, onlyIf } = {}) {
      if (!isFileName(key)) throw new Error(`no key of this storage: ${key}`);
      const { contentType, contentEncoding, cacheControl } = httpMetadata;
      const headers = {
        'content-type': contentType,
        'content-encoding': contentEncoding,
        'cache-control': cacheControl,
      };
      const file = join(folders[0], key);
      const write = async () => {
        if (onlyIf && !allows(onlyIf, await findFile(folders, key))) return null;
        await mkdir(dirname(file), { recursive: true });
        await writeWhole(publishedFile(file), JSON.stringify({ headers, metadata }));
        await writeWhole(file, value);
        return { key };
      };
      const mine = written.then(write);
      written = mine.catch(() => {}); // its own caller is told
      return mine;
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

/** Of the conditional headers of HTTP, the two that guard a write. */
function allows(onlyIf: Headers, stored: FoundFile | null): boolean {
  if (onlyIf.get('if-none-match') === '*') return !stored;
  const match = onlyIf.get('if-match');
  return !match || (stored !== null && (match === '*' || match === stored.etag));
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
