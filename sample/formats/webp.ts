// Writes lossless WebP pictures with alpha: the simplest stream that readers take, with each pixel
// stored as its difference from the mean of the pixels left and above.

/** Bits from the lowest up, as the format has them. */
class BitWriter {
  #bytes = new Uint8Array(2 ** 16);
  #length = 0;
  #held = 0;
  #count = 0;

  /** Up to 16 bits at once. */
  write(value: number, bits: number): void {
    this.#held |= value << this.#count;
    this.#count += bits;
    while (this.#count >= 8) {
      this.#push(this.#held & 255);
      this.#held >>>= 8;
      this.#count -= 8;
    }
  }

  end(): Buffer {
    if (this.#count > 0) this.#push(this.#held);
    return Buffer.from(this.#bytes.subarray(0, this.#length));
  }

  #push(byte: number): void {
    if (this.#length === this.#bytes.length) {
      const longer = new Uint8Array(2 * this.#length);
      longer.set(this.#bytes);
      this.#bytes = longer;
    }
    this.#bytes[this.#length++] = byte;
  }
}

/** Lengths of a prefix code for the counted symbols, none longer than `most` bits. */
function codeLengths(counts: ArrayLike<number>, most: number): Uint8Array {
  const lengths = new Uint8Array(counts.length);
  const used = Array.from(counts, (count, symbol) => ({ count, symbols: [symbol] })).filter(
    ({ count }) => count > 0,
  );
  if (used.length === 1) lengths[used[0].symbols[0]] = 1;
  const open = used.slice();
  while (open.length > 1) {
    open.sort((a, b) => b.count - a.count);
    const [a, b] = [open.pop(), open.pop()] as [(typeof used)[0], (typeof used)[0]];
    const symbols = [...a.symbols, ...b.symbols];
    for (const symbol of symbols) lengths[symbol]++;
    open.push({ count: a.count + b.count, symbols });
  }
  if (lengths.every((length) => length <= most)) return lengths;
  // Rare symbols made it too deep: bring the counts closer together.
  return codeLengths(
    Array.from(counts, (count) => (count ? Math.ceil(count / 4) + 1 : 0)),
    most,
  );
}

/** Codes in canonical order, their bits reversed, since the stream begins with the highest. */
function codesOf(lengths: Uint8Array): Uint16Array {
  const codes = new Uint16Array(lengths.length);
  let next = 0;
  for (let length = 1; length <= 15; length++) {
    next <<= 1;
    for (let symbol = 0; symbol < lengths.length; symbol++) {
      if (lengths[symbol] !== length) continue;
      let code = next++;
      for (let bit = 0; bit < length; bit++, code >>= 1) {
        codes[symbol] = (codes[symbol] << 1) | (code & 1);
      }
    }
  }
  return codes;
}

const LENGTH_ORDER = [17, 18, 0, 1, 2, 3, 4, 5, 16, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15];

/** Writes the code of one channel, and answers how to write its symbols. */
function writeCode(out: BitWriter, counts: Uint32Array): (symbol: number) => void {
  const used = [...counts.keys()].filter((symbol) => counts[symbol] > 0);
  if (used.length <= 1) {
    const [symbol = 0] = used;
    out.write(1, 1); // a simple code
    out.write(0, 1); // of one symbol, which then takes no bits
    out.write(1, 1);
    out.write(symbol, 8);
    return () => {};
  }
  const lengths = codeLengths(counts, 15);
  const codes = codesOf(lengths);
  const lengthCounts = new Uint32Array(19);
  for (const length of lengths) lengthCounts[length]++;
  const outer = codeLengths(lengthCounts, 7);
  const outerCodes = codesOf(outer);
  const isSingle = outer.filter(Boolean).length === 1;
  out.write(0, 1);
  out.write(LENGTH_ORDER.length - 4, 4);
  for (const symbol of LENGTH_ORDER) out.write(outer[symbol], 3);
  out.write(0, 1); // all symbols are listed
  for (const length of lengths) if (!isSingle) out.write(outerCodes[length], outer[length]);
  return (symbol) => out.write(codes[symbol], lengths[symbol]);
}

const GREEN_SYMBOLS = 256 + 24;
const DISTANCE_SYMBOLS = 40;
/** Stands for the pixel on the left. */
const ONE_LEFT = 1;
const LONGEST_RUN = 4096;
/** Shorter ones take less as they are. */
const SHORTEST_RUN = 4;
const MEAN_OF_LEFT_AND_TOP = 7;

/** `rgba` holds four bytes a pixel, row by row from the top; alpha is straight. */
export function encodeWebp(rgba: Uint8Array, width: number, height: number): Buffer {
  const out = new BitWriter();
  out.write(0x2f, 8);
  out.write(width - 1, 14);
  out.write(height - 1, 14);
  out.write(1, 1); // alpha is used
  out.write(0, 3);

  // One block covers the whole picture: a picture of a single pixel says how it is predicted.
  out.write(1, 1);
  out.write(0, 2);
  out.write(7, 3);
  const blocks = Math.ceil(width / 512) * Math.ceil(height / 512);
  out.write(0, 1);
  const mode = new Uint32Array(GREEN_SYMBOLS);
  mode[MEAN_OF_LEFT_AND_TOP] = blocks;
  writeCode(out, mode);
  for (let channel = 0; channel < 4; channel++) writeCode(out, new Uint32Array(256));
  out.write(0, 1); // no further transform
  out.write(0, 1); // no cache of colours
  out.write(0, 1); // one set of codes

  const rest = residuals(rgba, width);
  const counts = [GREEN_SYMBOLS, 256, 256, 256].map((size) => new Uint32Array(size));
  const distances = new Uint32Array(DISTANCE_SYMBOLS);
  const order = [1, 0, 2, 3]; // green, red, blue, alpha
  forPixelsAndRuns(
    rest,
    (at) => {
      for (let i = 0; i < 4; i++) counts[i][rest[at + order[i]]]++;
    },
    (length) => {
      counts[0][256 + lengthCode(length).symbol]++;
      distances[ONE_LEFT] = 1;
    },
  );
  const write = counts.map((count) => writeCode(out, count));
  writeCode(out, distances);
  forPixelsAndRuns(
    rest,
    (at) => {
      for (let i = 0; i < 4; i++) write[i](rest[at + order[i]]);
    },
    (length) => {
      const { symbol, extra, bits } = lengthCode(length);
      write[0](256 + symbol);
      out.write(extra, bits);
    },
  );

  const data = out.end();
  const padded = data.length + (data.length % 2);
  const file = Buffer.alloc(38 + padded);
  file.write('RIFF', 0, 'latin1');
  file.writeUInt32LE(30 + padded, 4);
  // The extended header, by which readers know of the alpha without decoding.
  file.write('WEBPVP8X', 8, 'latin1');
  file.writeUInt32LE(10, 16);
  file.writeUInt32LE(0x10, 20);
  file.writeUIntLE(width - 1, 24, 3);
  file.writeUIntLE(height - 1, 27, 3);
  file.write('VP8L', 30, 'latin1');
  file.writeUInt32LE(data.length, 34);
  data.copy(file, 38);
  return file;
}

/** Visits each pixel, or how often the last one repeats. */
function forPixelsAndRuns(
  pixels: Uint8Array,
  onPixel: (at: number) => void,
  onRun: (length: number) => void,
): void {
  const whole = new Uint32Array(pixels.buffer, pixels.byteOffset, pixels.length / 4);
  for (let i = 0; i < whole.length; ) {
    let length = 0;
    while (i > 0 && length < LONGEST_RUN && whole[i + length] === whole[i - 1]) length++;
    if (length >= SHORTEST_RUN) onRun(length);
    else {
      length = 1;
      onPixel(4 * i);
    }
    i += length;
  }
}

/** Two symbols for each power of two, and the rest in plain bits. */
function lengthCode(length: number) {
  if (length <= 4) return { symbol: length - 1, extra: 0, bits: 0 };
  const value = length - 1;
  const highest = 31 - Math.clz32(value);
  const half = (value >> (highest - 1)) & 1;
  const bits = highest - 1;
  return { symbol: 2 * highest + half, extra: value & (2 ** bits - 1), bits };
}

/** The first pixel is predicted as opaque black, the first row from the left, the first column from above. */
function residuals(rgba: Uint8Array, width: number): Uint8Array {
  const stride = 4 * width;
  const rest = new Uint8Array(rgba.length);
  for (let at = 0; at < rgba.length; at++) {
    const isFirstColumn = at % stride < 4;
    let guess = at === 3 ? 255 : 0;
    if (at >= stride) {
      const above = rgba[at - stride];
      guess = isFirstColumn ? above : (rgba[at - 4] + above) >> 1;
    } else if (!isFirstColumn) guess = rgba[at - 4];
    rest[at] = rgba[at] - guess;
  }
  return rest;
}
