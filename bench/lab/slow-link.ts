// A link that all of a browser's requests share, those of its workers too, as they do at home.
import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';

export interface LinkSpeed {
  readonly bitsPerS: number;
  /** From a question to the first byte of its answer. */
  readonly roundTripMs: number;
}

export interface Answer {
  readonly url: string;
  /** Of its content, as packed on the way. */
  readonly bytes: number;
  readonly endMs: number;
}

export interface SlowLink {
  /** Of the proxy that leads to it. */
  readonly address: string;
  /** Those that have come whole, in this order. */
  readonly answers: readonly Answer[];
  close(): Promise<void>;
}

/** Answers take turns by pieces of so many bytes. */
const PIECE = 4096;
/** A timer that wakes late loses the link nothing. */
const LATE_MS = 20;

export async function openLink({ bitsPerS, roundTripMs }: LinkSpeed): Promise<SlowLink> {
  const answers: Answer[] = [];
  let freeAtMs = 0;

  async function send(piece: Buffer, to: ServerResponse): Promise<void> {
    freeAtMs = Math.max(freeAtMs, performance.now() - LATE_MS) + (8000 * piece.length) / bitsPerS;
    await pause(freeAtMs - performance.now());
    to.write(piece);
  }

  async function pass(found: IncomingMessage, url: string, to: ServerResponse): Promise<void> {
    to.writeHead(found.statusCode ?? 502, found.headers);
    let bytes = 0;
    for await (const chunk of found as AsyncIterable<Buffer>) {
      for (let from = 0; from < chunk.length && !to.destroyed; from += PIECE) {
        await send(chunk.subarray(from, from + PIECE), to);
      }
      bytes += chunk.length;
    }
    to.end();
    answers.push({ url, bytes, endMs: Date.now() });
  }

  const server = createServer(async (asked, answer) => {
    const { url = '', method, headers } = asked;
    await pause(roundTripMs);
    const onward = request(url, { method, headers });
    const leave = () => answer.destroy();
    onward.on('error', leave);
    // Who asked may leave in the middle.
    answer.on('close', () => onward.destroy());
    onward.on('response', (found) => void pass(found, url, answer).catch(leave));
    asked.pipe(onward);
  });
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    answers,
    close() {
      server.closeAllConnections();
      return new Promise((closed) => server.close(() => closed()));
    },
  };
}
