// Surveyed heights, which lie beside the code as grey pictures.
import { inflateSync } from 'node:zlib';

/** A byte a pixel from a picture that `scripts/world-relief.mjs` wrote, given as a data address. */
export function readGreys(picture: string, cols: number): Uint8Array {
  const file = Buffer.from(picture.slice(picture.indexOf(',') + 1), 'base64');
  const data = file.indexOf('IDAT') + 4;
  const rows = inflateSync(file.subarray(data, data + file.readUInt32BE(data - 8)));
  const greys = new Uint8Array((rows.length / (cols + 1)) * cols);
  for (let at = 0, from = 0; at < greys.length; from++) {
    // Each byte is stored less the one before; the row's first one says so.
    for (let col = 0, before = 0; col < cols; col++, at++) greys[at] = before += rows[++from];
  }
  return greys;
}
