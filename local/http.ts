// Serves a handler of standard requests over Node's HTTP server.
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { constants, createBrotliCompress, createGzip } from 'node:zlib';

export type Handler = (request: Request) => Promise<Response>;

/** Named by number: on "localhost" the page takes itself for the phone app's own copy. */
const HOST = '127.0.0.1';
/** Rasters and pictures are packed already. */
const PACKABLE = /^(text\/|application\/(json|manifest|wasm)|image\/svg)/;
/** The visitor left in the middle: nothing to mend. */
const LEFT = new Set(['ERR_STREAM_PREMATURE_CLOSE', 'ERR_STREAM_UNABLE_TO_PIPE', 'ECONNRESET']);

export interface LocalServer {
  readonly port: number;
  readonly origin: string;
  close(): Promise<void>;
}

/** Port 0 takes any free one. */
export async function listen(handler: Handler, port: number): Promise<LocalServer> {
  const server = createServer((incoming, outgoing) => {
    answer(handler, incoming, outgoing).catch((error) => {
      if (LEFT.has(error?.code)) return;
      console.error(error);
      if (!outgoing.headersSent) outgoing.writeHead(500);
      outgoing.end();
    });
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, HOST, resolve);
  });
  const taken = (server.address() as AddressInfo).port;
  return { port: taken, origin: `http://${HOST}:${taken}`, close: () => close(server) };
}

function close(server: Server): Promise<void> {
  server.closeAllConnections();
  return new Promise((resolve) => server.close(() => resolve()));
}

async function answer(
  handler: Handler,
  incoming: IncomingMessage,
  outgoing: ServerResponse,
): Promise<void> {
  const { method = 'GET', headers } = incoming;
  const url = `http://${headers.host ?? HOST}${incoming.url}`;
  // No request can be made for an address with a password in it.
  if (!URL.canParse(url) || headers.host?.includes('@')) {
    outgoing.writeHead(400).end();
    return;
  }
  // A standard request can't even be made with these.
  if (method === 'TRACE' || method === 'TRACK') {
    outgoing.writeHead(405).end();
    return;
  }
  const hasBody = method !== 'GET' && method !== 'HEAD';
  const request = new Request(url, {
    method,
    headers: Object.entries(headers).flatMap(([name, value]) =>
      [value ?? []].flat().map((one): [string, string] => [name, one]),
    ),
    ...(hasBody && { body: Readable.toWeb(incoming) as ReadableStream, duplex: 'half' }),
  } as RequestInit);
  const response = await handler(request);
  if (response.type === 'error') {
    outgoing.destroy(); // as a host that refuses
    return;
  }
  const sent = Object.fromEntries(response.headers);
  if (method === 'HEAD' || !response.body) {
    outgoing.writeHead(response.status, sent).end();
    return;
  }
  const body = Readable.fromWeb(response.body as Parameters<typeof Readable.fromWeb>[0]);
  const isPackable = response.status === 200 && PACKABLE.test(sent['content-type'] ?? '');
  const packer = isPackable && packerFor(headers['accept-encoding']);
  if (!packer) {
    outgoing.writeHead(response.status, sent);
    await pipeline(body, outgoing);
    return;
  }
  const { 'content-length': _, ...others } = sent;
  outgoing.writeHead(200, {
    ...others,
    'content-encoding': packer.encoding,
    vary: 'accept-encoding',
  });
  await pipeline(body, packer.stream, outgoing);
}

function packerFor(accepted: string | string[] = '') {
  if (/\bbr\b/.test(String(accepted))) {
    // The best quality takes seconds for a large script.
    const params = { [constants.BROTLI_PARAM_QUALITY]: 5 };
    return { encoding: 'br', stream: createBrotliCompress({ params }) };
  }
  if (/\bgzip\b/.test(String(accepted))) return { encoding: 'gzip', stream: createGzip() };
  return null;
}
