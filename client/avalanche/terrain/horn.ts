// Slope and aspect of each sample of a height grid, from its eight neighbours. Grids run by rows from
// the north-west; heights are metres, NaN for no data.

const DEGREES = 57.29577951308232;

/** No octant: no slope, or ground too flat to face anywhere. */
export const NO_OCTANT = 255;

/** Ground up to this steep, in degrees, faces nowhere. */
const FLAT_DEG = 0.5;

export interface HornSlopes {
  /** Degrees; NaN on the outer ring and wherever one of the nine samples has no height. */
  readonly S: Float32Array;
  /** The octant that the ground faces, from north over east. */
  readonly O: Uint8Array;
}

/** `dx` and `dz` are metres between samples; `K` multiplies `dz` by row. */
export function hornSlope(
  H: Float32Array,
  w: number,
  h: number,
  dx: number,
  dz: number,
  K?: Float32Array | null,
): HornSlopes {
  const S = new Float32Array(w * h).fill(Number.NaN);
  const O = new Uint8Array(w * h).fill(NO_OCTANT);
  for (let y = 1; y < h - 1; y++) {
    const eastMetres = 8 * dx;
    const southMetres = 8 * dz * (K ? K[y] : 1);
    for (let x = 1; x < w - 1; x++) {
      const at = y * w + x;
      const north = at - w;
      const south = at + w;
      const east = H[north + 1] + 2 * H[at + 1] + H[south + 1];
      const west = H[north - 1] + 2 * H[at - 1] + H[south - 1];
      const toEast = (east - west) / eastMetres;
      const toSouth =
        (H[south - 1] +
          2 * H[south] +
          H[south + 1] -
          (H[north - 1] + 2 * H[north] + H[north + 1])) /
        southMetres;
      // Rises in metres a metre; the ground faces where it falls.
      const steepness = Math.atan(Math.sqrt(toEast * toEast + toSouth * toSouth)) * DEGREES;
      // One missing height makes all of this NaN, save the sample's own, which the sums leave out.
      if (Number.isNaN(steepness) || Number.isNaN(H[at])) continue;
      S[at] = steepness;
      if (steepness > FLAT_DEG) O[at] = octantTo(-toEast, toSouth);
    }
  }
  return { S, O };
}

/** Octant of a direction given by its shares to the east and to the north. */
function octantTo(east: number, north: number): number {
  const azimuth = Math.atan2(east, north) * DEGREES;
  return Math.floor((azimuth < 0 ? azimuth + 360 : azimuth) / 45 + 0.5) % 8;
}
