// Files are published gzipped under their own names, so the page inflates them itself.

export const isGzip = (bytes: Uint8Array) =>
  bytes.length > 2 && bytes[0] === 0x1f && bytes[1] === 0x8b;

/**
 * `enough` sees the bytes so far and says how many are needed in all; reading stops there, so that a
 * small file cannot inflate without bound.
 */
export async function gunzip(
  bytes: Uint8Array<ArrayBuffer>,
  enough: (start: Uint8Array) => number = () => Infinity,
): Promise<Uint8Array<ArrayBuffer>> {
  const inflater = new DecompressionStream('gzip');
  const writer = inflater.writable.getWriter();
  // A broken stream is told by the reader; these only must not go unheard.
  writer.write(bytes).catch(() => {});
  writer.close().catch(() => {});
  const reader = inflater.readable.getReader();
  const pieces: Uint8Array[] = [];
  let length = 0;
  let needed = Infinity;
  while (length < needed) {
    const { done, value } = await reader.read();
    if (done) break;
    pieces.push(value);
    length += value.length;
    if (needed === Infinity) needed = enough(pieces.length > 1 ? join(pieces, length) : value);
  }
  if (length >= needed) void reader.cancel().catch(() => {});
  return join(pieces, length);
}

export function join(pieces: readonly Uint8Array[], length: number): Uint8Array<ArrayBuffer> {
  const whole = new Uint8Array(length);
  let at = 0;
  for (const piece of pieces) {
    whole.set(piece, at);
    at += piece.length;
  }
  return whole;
}
