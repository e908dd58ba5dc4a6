// Files are published gzipped under their own names, so the page inflates them itself.

export const isGzip = (bytes: Uint8Array) =>
  bytes.length > 2 && bytes[0] === 0x1f && bytes[1] === 0x8b;

/** Browsers inflate what they are handed in one go, to as much as a thousand times its length. */
const SLICE_BYTES = 65536;

export const gunzip = (bytes: Uint8Array<ArrayBuffer>, mostBytes = Infinity) =>
  inflate('gzip', bytes, mostBytes);

/** Fails past `mostBytes`, since a small file can inflate without bound. */
export async function inflate(
  format: CompressionFormat,
  bytes: Uint8Array<ArrayBuffer>,
  mostBytes = Infinity,
): Promise<Uint8Array<ArrayBuffer>> {
  const inflater = new DecompressionStream(format);
  const writer = inflater.writable.getWriter();
  // A broken stream is told by the reader; these only must not go unheard.
  for (let at = 0; at < bytes.length; at += SLICE_BYTES) {
    writer.write(bytes.subarray(at, at + SLICE_BYTES)).catch(() => {});
  }
  writer.close().catch(() => {});
  const reader = inflater.readable.getReader();
  const pieces: Uint8Array[] = [];
  let length = 0;
  // To the very end, where the checksum is compared.
  for (;;) {
    const { done, value } = await reader.read();
    if (done) return join(pieces, length);
    pieces.push(value);
    length += value.length;
    if (length > mostBytes) {
      reader.cancel().catch(() => {});
      throw new Error(`${format} file of more than ${mostBytes} bytes`);
    }
  }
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
