// The next smaller level of a picture.

/** Two channels of a pixel, each with room for the sum of four. */
const PAIR: u32 = 0x00ff00ff;
const HALF_STEP: u32 = 0x00020002;

/** The rounded mean of 2 x 2 pixels, written over the picture itself. Odd last ones are dropped. */
export function halve(pixels: usize, w: i32, h: i32): void {
  const right: usize = w > 1 ? 4 : 0;
  const below: usize = h > 1 ? usize(w) << 2 : 0;
  const halfW = max(w >> 1, 1);
  const halfH = max(h >> 1, 1);
  let out = pixels;
  for (let y = 0; y < halfH; y++) {
    let at = pixels + (usize(y * 2 * w) << 2);
    for (let x = 0; x < halfW; x++) {
      const a = load<u32>(at);
      const b = load<u32>(at + right);
      const c = load<u32>(at + below);
      const d = load<u32>(at + below + right);
      const even = (a & PAIR) + (b & PAIR) + (c & PAIR) + (d & PAIR) + HALF_STEP;
      const odd =
        ((a >> 8) & PAIR) + ((b >> 8) & PAIR) + ((c >> 8) & PAIR) + ((d >> 8) & PAIR) + HALF_STEP;
      store<u32>(out, ((even >> 2) & PAIR) | (((odd >> 2) & PAIR) << 8));
      out += 4;
      at += 8;
    }
  }
}
