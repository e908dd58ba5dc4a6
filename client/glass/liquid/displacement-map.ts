// How a liquid panel bends what lies behind it: not at all in the middle, ever more toward its edge, as a thick
// lens does, and in the outermost rim so much that the edge shows mirrored. Pure.

export interface DisplacementMap {
  /** Red and green tell the way to the point that shows, in x and y: 128 is none. */
  readonly pixels: Uint8ClampedArray<ArrayBuffer>;
  readonly width: number;
  readonly height: number;
  /** CSS pixels from one end of a channel to the other. */
  readonly scale: number;
}

/** Blue bends this much further than red. */
export const BLUE_SHARE = 1.08;
/** Pixels of shift that the rim adds for each pixel outward. */
const RIM_SLOPE = 2.5;

/** From the edge of a rounded box around the origin, negative inside. */
function edgeAt(x: number, y: number, hw: number, hh: number, r: number): number {
  const qx = Math.abs(x) - (hw - r);
  const qy = Math.abs(y) - (hh - r);
  return Math.hypot(Math.max(qx, 0), Math.max(qy, 0)) + Math.min(Math.max(qx, qy), 0) - r;
}

/**
 * Of a panel of `w` by `h` CSS pixels with round corners of `r`, with `k` pixels of the map to one of them.
 * `s`: 1 for the full bend.
 */
export function displacementMap(
  w: number,
  h: number,
  r: number,
  s: number,
  k = 1,
): DisplacementMap {
  const [width, height] = [Math.round(w * k), Math.round(h * k)];
  const [hw, hh] = [w / 2, h / 2];
  const bezel = Math.max(6, Math.min(0.75 * r, 0.65 * hh, 20));
  const rim = Math.max(1.5, 0.07 * Math.min(hw, hh));
  const peak = (0.85 * (bezel - rim)) / 1.5;
  const scale = (2 * (peak + RIM_SLOPE * rim) * s) / BLUE_SHARE;
  const pixels = new Uint8ClampedArray(4 * width * height).fill(128);
  for (let at = 0; at < width * height; at++) {
    pixels[4 * at + 3] = 255;
    const x = ((at % width) + 0.5) / k - hw;
    const y = (Math.floor(at / width) + 0.5) / k - hh;
    if (Math.min(hw - Math.abs(x), hh - Math.abs(y)) > bezel + r) continue;
    const depth = -edgeAt(x, y, hw, hh, r);
    if (depth <= 0 || depth >= bezel) continue;
    const nx = edgeAt(x + 1, y, hw, hh, r) - edgeAt(x - 1, y, hw, hh, r);
    const ny = edgeAt(x, y + 1, hw, hh, r) - edgeAt(x, y - 1, hw, hh, r);
    const shift =
      depth < rim
        ? peak + RIM_SLOPE * (rim - depth)
        : peak * ((bezel - depth) / (bezel - rim)) ** 1.5;
    const inward = (-127 * s * shift) / (scale / 2) / (Math.hypot(nx, ny) || 1);
    pixels[4 * at] = 128 + nx * inward;
    pixels[4 * at + 1] = 128 + ny * inward;
  }
  return { pixels, width, height, scale };
}
