/*
 * Builds small PNG files by hand and checks what `readGreyPng` makes of them: greys, null or an
 * error.
 */
import { deflateSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { readGreyPng } from './grey-png.ts';

function chunk(name: string, data: Uint8Array): Buffer {
  const length = Buffer.alloc(4);
  length.writeUInt32BE(data.length);
  // The last four bytes hold the place of the checksum, which the reader skips.
  return Buffer.concat([length, Buffer.from(name), data, Buffer.alloc(4)]);
}

function png(w: number, h: number, colours: number, rows: readonly number[]) {
  const head = Buffer.alloc(13);
  head.writeUInt32BE(w, 0);
  head.writeUInt32BE(h, 4);
  head.set([8, colours], 8);
  const packed = deflateSync(Buffer.from(rows));
  // The packed rows are split over two chunks, so they inflate only once joined.
  const file = Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', head),
    chunk('IDAT', packed.subarray(0, 5)),
    chunk('IDAT', packed.subarray(5)),
    chunk('IEND', Buffer.alloc(0)),
  ]);
  return Uint8Array.from(file);
}

test('greys come as they were written, whichever way each row is foretold', async () => {
  // The first number of each row is its filter, from 0 to 4.
  const rows = [
    [0, 10, 20, 30],
    [1, 5, 250, 1],
    [2, 1, 1, 1],
    [3, 2, 2, 2],
    [4, 1, 2, 3],
  ];
  const picture = await readGreyPng(png(3, 5, 0, rows.flat()));
  // Sums wrap at 256: in the second row 255 + 1 gives 0.
  expect(picture && [...picture.u8]).toEqual([10, 20, 30, 5, 255, 0, 6, 0, 1, 5, 4, 4, 6, 7, 10]);
});

test('pictures of other kinds are left to the browser, and a torn one fails', async () => {
  expect(await readGreyPng(png(1, 1, 2, [0, 1, 2, 3]))).toBeNull();
  expect(await readGreyPng(new Uint8Array(40))).toBeNull();
  // Two rows of two samples need 6 bytes with their filters, but only 3 come.
  await expect(readGreyPng(png(2, 2, 0, [0, 1, 2]))).rejects.toThrow('breaks off');
});
