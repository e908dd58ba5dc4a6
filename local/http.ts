// Serves a handler of standard requests over Node's HTTP server.
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { createGzip } from 'node:zlib';

export type Handler = (request: Request) => Promise<Response>;

const HOST = '127.0.0.1';
/** Rasters and pictures are packed already. */
const PACKABLE = /^(text\/|application\/(json|manifest)|image\/svg)/;

export interface LocalServer {
  readonly port: number;
  readonly origin: string;
  close(): Promise<void>;
}

/** Port 0 takes any free one. */
export async function listen(handler: Handler, port: number): Promise<LocalServer> {
  const server = createServer((incoming, outgoing) => {
    answer(handler, incoming, outgoing).catch((error) => {
      // The visitor left in the middle of an answer: nothing to mend.
      if (error?.code === 'ERR_STREAM_PREMATURE_CLOSE') return;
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
  return { port: taken, origin: `http://localhost:${taken}`, close: () => close(server) };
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
  if (!URL.canParse(url)) {
    outgoing.writeHead(400).end();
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
  const isPackable =
    response.status === 200 &&
    PACKABLE.test(sent['content-type'] ?? '') &&
    /\bgzip\b/.test(request.headers.get('accept-encoding') ?? '');
  if (!isPackable) {
    outgoing.writeHead(response.status, sent);
    await pipeline(body, outgoing);
    return;
  }
  const { 'content-length': _, ...others } = sent;
  outgoing.writeHead(200, { ...others, 'content-encoding': 'gzip', vary: 'accept-encoding' });
  await pipeline(body, createGzip({ level: 5 }), outgoing);
}
