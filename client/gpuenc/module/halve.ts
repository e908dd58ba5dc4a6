// The next smaller level of a picture.

/**
 * The mean of 2 x 2 pixels, written over the picture itself. Odd last ones are dropped. Light goes
 * with about the square of a colour's value, so the squares are averaged: snow beside woods keeps its
 * brightness from afar, as it does in pictures whose levels the GPU makes. Alpha is averaged as it is.
 */
export function halve(pixels: usize, w: i32, h: i32): void {
  const right: usize = w > 1 ? 4 : 0;
  const below: usize = h > 1 ? usize(w) << 2 : 0;
  const halfW = max(w >> 1, 1);
  const halfH = max(h >> 1, 1);
  let out = pixels;
  for (let y = 0; y < halfH; y++) {
    let at = pixels + (usize(y * 2 * w) << 2);
    for (let x = 0; x < halfW; x++) {
      const a = colourAt(at);
      const b = colourAt(at + right);
      const c = colourAt(at + below);
      const d = colourAt(at + below + right);
      const squares = f32x4.add(
        f32x4.add(f32x4.mul(a, a), f32x4.mul(b, b)),
        f32x4.add(f32x4.mul(c, c), f32x4.mul(d, d)),
      );
      const colour = f32x4.sqrt(f32x4.mul(squares, f32x4.splat(0.25)));
      const sum = f32x4.add(f32x4.add(a, b), f32x4.add(c, d));
      const alpha = f32x4.extract_lane(sum, 3) * 0.25;
      store<u32>(out, rgbaOf(f32x4.replace_lane(colour, 3, alpha)));
      out += 4;
      at += 8;
    }
  }
}

function colourAt(rgba: usize): v128 {
  const halfWords = i16x8.extend_low_i8x16_u(i32x4.splat(load<u32>(rgba)));
  return f32x4.convert_i32x4_u(i32x4.extend_low_i16x8_u(halfWords));
}

function rgbaOf(colour: v128): u32 {
  const words = i32x4.trunc_sat_f32x4_s(f32x4.add(colour, f32x4.splat(0.5)));
  const halfWords = i16x8.narrow_i32x4_s(words, words);
  return i32x4.extract_lane(i8x16.narrow_i16x8_u(halfWords, halfWords), 0);
}
