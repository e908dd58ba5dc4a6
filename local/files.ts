// Reads published files from folders, as the site's storage would give them.
import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { readFile, realpath, stat } from 'node:fs/promises';
import { basename, dirname, extname, join, sep } from 'node:path';
import { Readable } from 'node:stream';

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.json': 'application/json',
  '.tour': 'application/json',
  '.webmanifest': 'application/manifest+json',
  '.svg': 'image/svg+xml',
  '.ico': 'image/x-icon',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
};

export interface FoundFile {
  readonly file: string;
  readonly bytes: number;
  readonly etag: string;
}

/** What was published together with a file. */
export interface Published {
  readonly headers?: Readonly<Record<string, string>>;
  /** Never served. */
  readonly metadata?: Readonly<Record<string, string>>;
}

export const publishedFile = (file: string) => join(dirname(file), `.${basename(file)}.published`);

export async function readPublished(file: string): Promise<Published> {
  const text = await readFile(publishedFile(file), 'utf8').catch(() => '{}');
  return JSON.parse(text) as Published;
}

/** Hidden files, and paths that lead out, name nothing. */
export const isFileName = (path: string) => !/[\\\0]|(^|\/)\./.test(path);

/** What the file system says of a path that leads nowhere. */
const NOWHERE = new Set(['ENOENT', 'ENOTDIR', 'ENAMETOOLONG', 'ELOOP']);

/** The first folder that has the file decides. */
export async function findFile(
  folders: readonly string[],
  path: string,
): Promise<FoundFile | null> {
  if (!isFileName(path)) return null;
  for (const folder of folders) {
    try {
      const root = await realpath(folder);
      const file = await realpath(join(root, path));
      if (!file.startsWith(root + sep)) continue; // a link that leads out
      const found = await stat(file);
      if (!found.isFile()) continue;
      const etag = `"${found.size.toString(36)}-${Math.round(found.mtimeMs).toString(36)}"`;
      return { file, bytes: found.size, etag };
    } catch (error) {
      if (!NOWHERE.has((error as NodeJS.ErrnoException).code ?? '')) throw error;
    }
  }
  return null;
}

/** Pages, what a build says of its pages, and lists of pictures on another port. */
const EDITED = /\.html$|app-files\.json$|webcams_\w+\.json$/;

/** `edit` may change a page or such a list before it is sent. */
export async function readOrigin(
  folders: readonly string[],
  request: Request,
  edit: (text: string) => string | Promise<string> = (text) => text,
): Promise<Response> {
  const found = await findFile(folders, pathOf(request));
  if (!found) return new Response('no such file', { status: 404 });
  if (request.method !== 'GET' && request.method !== 'HEAD') {
    return new Response('only reading is possible here', { status: 405 });
  }
  const edited = EDITED.test(found.file)
    ? Buffer.from(await edit(await readFile(found.file, 'utf8')))
    : undefined;
  const bytes = edited?.length ?? found.bytes;
  const etag = edited ? `"${createHash('sha256').update(edited).digest('hex')}"` : found.etag;
  const headers = new Headers({
    'content-type': TYPES[extname(found.file)] ?? 'application/octet-stream',
    // Asked again each time, since builds and worlds change under the same names.
    'cache-control': 'no-cache',
    'accept-ranges': 'bytes',
    etag,
    ...(await readPublished(found.file)).headers,
  });
  if (request.headers.get('if-none-match') === etag) {
    return new Response(null, { status: 304, headers });
  }
  const range = readRange(request.headers, bytes, etag);
  if (range === 'unsatisfiable') {
    headers.set('content-range', `bytes */${bytes}`);
    return new Response(null, { status: 416, headers });
  }
  const { start, end } = range ?? { start: 0, end: bytes - 1 };
  headers.set('content-length', String(end - start + 1));
  if (range) headers.set('content-range', `bytes ${start}-${end}/${bytes}`);
  const status = range ? 206 : 200;
  if (request.method === 'HEAD' || bytes === 0) return new Response(null, { status, headers });
  const body = edited
    ? edited.subarray(start, end + 1)
    : (Readable.toWeb(createReadStream(found.file, { start, end })) as ReadableStream);
  return new Response(body, { status, headers });
}

/** Empty, which names no file, for an address that cannot be decoded. */
function pathOf({ url }: Request): string {
  try {
    return decodeURIComponent(new URL(url).pathname);
  } catch {
    return '';
  }
}

/** One range of bytes; several at once, and other units, are answered with the whole file. */
function readRange(headers: Headers, size: number, etag: string) {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(headers.get('range') ?? '') ?? [];
  if (!first && !last) return null;
  if ((headers.get('if-range') ?? etag) !== etag) return null;
  const start = first ? Number(first) : Math.max(0, size - Number(last));
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1;
  return start > end ? 'unsatisfiable' : { start, end };
}
