// Reads published files from folders, as the site's storage would give them.
import { createReadStream } from 'node:fs';
import { readFile, realpath, stat } from 'node:fs/promises';
import { extname, join, sep } from 'node:path';
import { Readable } from 'node:stream';

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.tour': 'application/json',
  '.webmanifest': 'application/manifest+json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
};

/** Code and fonts bear a hash of their content in their names. */
const HASHED = /^\/js\/.*-[\w-]{8}\.\w+$/;

export interface FoundFile {
  file: string;
  bytes: number;
  etag: string;
}

/** The first folder that has the file; nothing outside the folders is ever found. */
export async function findFile(
  folders: readonly string[],
  pathname: string,
): Promise<FoundFile | null> {
  let path: string;
  try {
    path = decodeURIComponent(pathname);
  } catch {
    return null;
  }
  if (/[\\\0]/.test(path) || path.split('/').includes('..')) return null;
  for (const folder of folders) {
    try {
      const root = await realpath(folder);
      const file = await realpath(join(root, path));
      if (!file.startsWith(root + sep)) continue; // a link that leads out
      const found = await stat(file);
      if (!found.isFile()) continue;
      const etag = `"${found.size.toString(36)}-${Math.round(found.mtimeMs).toString(36)}"`;
      return { file, bytes: found.size, etag };
    } catch {
      // Not in this folder.
    }
  }
  return null;
}

/** `edit` may change a page before it is sent. */
export async function readOrigin(
  folders: readonly string[],
  request: Request,
  edit: (page: string) => string = (page) => page,
): Promise<Response> {
  const { pathname } = new URL(request.url);
  const found = await findFile(folders, pathname);
  if (!found) return new Response('no such file', { status: 404 });
  if (request.method !== 'GET' && request.method !== 'HEAD') {
    return new Response('only reading is possible here', { status: 405 });
  }
  const headers = new Headers({
    'content-type': TYPES[extname(found.file)] ?? 'application/octet-stream',
    'cache-control': HASHED.test(pathname) ? 'public, max-age=31536000, immutable' : 'no-cache',
    'accept-ranges': 'bytes',
  });
  if (found.file.endsWith('.html')) {
    return new Response(edit(await readFile(found.file, 'utf8')), { headers });
  }
  headers.set('etag', found.etag);
  if (request.headers.get('if-none-match') === found.etag)
    return new Response(null, { status: 304, headers });
  const range = readRange(request.headers.get('range'), found.bytes);
  if (range === 'unsatisfiable') {
    headers.set('content-range', `bytes */${found.bytes}`);
    return new Response(null, { status: 416, headers });
  }
  const { start, end } = range ?? { start: 0, end: found.bytes - 1 };
  headers.set('content-length', String(end - start + 1));
  if (range) headers.set('content-range', `bytes ${start}-${end}/${found.bytes}`);
  const isEmpty = request.method === 'HEAD' || found.bytes === 0;
  const body = isEmpty ? null : Readable.toWeb(createReadStream(found.file, { start, end }));
  return new Response(body as ReadableStream | null, { status: range ? 206 : 200, headers });
}

/** One range of bytes; several at once, and other units, are answered with the whole file. */
function readRange(header: string | null, size: number) {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (first === undefined || (!first && !last)) return null;
  const start = first ? Number(first) : Math.max(0, size - Number(last));
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1;
  return start > end ? 'unsatisfiable' : { start, end };
}
