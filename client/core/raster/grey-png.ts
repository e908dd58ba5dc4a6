// Reads a greyscale PNG whose greys are codes. A canvas would do it too, but some browsers change a few of its
// pixels in private windows, lest a person be known by them.
import { inflate, join } from '../net/gunzip.ts';

export interface GreyPicture {
  readonly u8: Uint8Array;
  readonly w: number;
  readonly h: number;
}

const SIGNATURE = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a];
const MOST_SAMPLES = 2 ** 24;

/** Null for any other kind of picture than 8 bits of grey, row after row. */
export async function readGreyPng(file: Uint8Array<ArrayBuffer>): Promise<GreyPicture | null> {
  if (!SIGNATURE.every((byte, at) => file[at] === byte)) return null;
  const view = new DataView(file.buffer, file.byteOffset, file.byteLength);
  const [w, h] = [view.getUint32(16), view.getUint32(20)];
  const [bits, colours, , , interlaced] = file.subarray(24, 29);
  if (bits !== 8 || colours !== 0 || interlaced || w * h > MOST_SAMPLES) return null;

  const packed: Uint8Array[] = [];
  let packedBytes = 0;
  for (let at = SIGNATURE.length; at + 12 <= file.length; ) {
    const length = view.getUint32(at);
    const name = String.fromCharCode(...file.subarray(at + 4, at + 8));
    if (name === 'IDAT') {
      packed.push(file.subarray(at + 8, at + 8 + length));
      packedBytes += length;
    }
    at += 12 + length;
  }
  const rows = await inflate('deflate', join(packed, packedBytes), (w + 1) * h);
  if (rows.length !== (w + 1) * h) throw new Error(`PNG of ${w} x ${h} samples breaks off`);
  return { u8: unfiltered(rows, w, h), w, h };
}

/** Each row begins with how its samples were foretold from those to the left and above. */
function unfiltered(rows: Uint8Array, w: number, h: number): Uint8Array {
  const u8 = new Uint8Array(w * h);
  for (let y = 0; y < h; y++) {
    const filter = rows[y * (w + 1)];
    for (let x = 0; x < w; x++) {
      const at = y * w + x;
      const left = x ? u8[at - 1] : 0;
      const above = y ? u8[at - w] : 0;
      const corner = x && y ? u8[at - w - 1] : 0;
      u8[at] = rows[at + y + 1] + foretold(filter, left, above, corner);
    }
  }
  return u8;
}

function foretold(filter: number, left: number, above: number, corner: number): number {
  if (filter === 1) return left;
  if (filter === 2) return above;
  if (filter === 3) return (left + above) >> 1;
  if (filter !== 4) return 0;
  const [toLeft, toAbove, toCorner] = [
    Math.abs(above - corner),
    Math.abs(left - corner),
    Math.abs(left + above - 2 * corner),
  ];
  if (toLeft <= toAbove && toLeft <= toCorner) return left;
  return toAbove <= toCorner ? above : corner;
}
