// Requests that the phone itself makes, for hosts that refuse those of a web view.
import { fromBase64 } from '../../bridge/base64.ts';
import type { FindPlugin } from '../../bridge/plugin-types.ts';

const CONNECT_MS = 15_000;
const READ_MS = 30_000;

export interface NativeAnswer {
  readonly status: number;
  /** Names in lower case. */
  readonly headers: Readonly<Record<string, string>>;
  readonly body: Uint8Array<ArrayBuffer>;
}

const lowerNames = (headers: Readonly<Record<string, string>>) =>
  Object.fromEntries(Object.entries(headers).map(([name, text]) => [name.toLowerCase(), text]));

/** JSON comes as what it describes: written anew, it may differ from the file in its spaces and numbers. */
export function decodeNativeBody(data: unknown): Uint8Array<ArrayBuffer> {
  if (data === undefined || data === null) return new Uint8Array();
  if (data instanceof ArrayBuffer) return new Uint8Array(data);
  if (ArrayBuffer.isView(data)) {
    return new Uint8Array(data.buffer, data.byteOffset, data.byteLength).slice();
  }
  if (typeof data !== 'string') return new TextEncoder().encode(JSON.stringify(data));
  try {
    return fromBase64(data);
  } catch {
    return new TextEncoder().encode(data);
  }
}

export async function nativeHttpFetch(
  plugin: FindPlugin,
  url: string,
  { method = 'GET', headers }: Pick<RequestInit, 'method' | 'headers'> = {},
): Promise<NativeAnswer> {
  const http = plugin('Http');
  if (!http?.request) throw new Error('no native HTTP');
  const answer = await http.request({
    url,
    method,
    headers: Object.fromEntries(new Headers(headers)),
    responseType: 'binary',
    connectTimeoutMs: CONNECT_MS,
    readTimeoutMs: READ_MS,
  });
  return {
    status: answer.status || 200,
    headers: lowerNames(answer.headers ?? {}),
    body: decodeNativeBody(answer.data),
  };
}

const BODYLESS = new Set([204, 205, 304]);

export const responseOf = ({ status, headers, body }: NativeAnswer): Response =>
  new Response(BODYLESS.has(status) ? null : body, { status, headers });
