// Heights, snow, land cover and coverage masks as textures of the ground shader.
import {
  ClampToEdgeWrapping,
  DataTexture,
  HalfFloatType,
  LinearFilter,
  NearestFilter,
  type PixelFormat,
  RedFormat,
  RedIntegerFormat,
  RGBAFormat,
  RGFormat,
  RGIntegerFormat,
  type TextureDataType,
  UnsignedByteType,
  UnsignedShortType,
} from 'three';

type Codes = Uint16Array<ArrayBuffer>;
type Bytes = Uint8Array<ArrayBuffer>;

function dataTexture(
  data: Codes | Bytes,
  [w, h]: readonly [number, number],
  format: PixelFormat,
  type: TextureDataType,
  filter: typeof LinearFilter | typeof NearestFilter,
): DataTexture {
  const texture = new DataTexture(data, w, h, format, type);
  texture.magFilter = filter;
  texture.minFilter = filter;
  texture.wrapS = ClampToEdgeWrapping;
  texture.wrapT = ClampToEdgeWrapping;
  texture.generateMipmaps = false;
  texture.flipY = false;
  // Rows of bytes end where their width says, at no multiple of four.
  if (type === UnsignedByteType) texture.unpackAlignment = 1;
  texture.needsUpdate = true;
  return texture;
}

/**
 * A square of pairs: a height's code, and whether there is water. Around it lie `margin` samples without data, for the
 * heights of its neighbours.
 */
export function heightTexture(pairs: Codes, side: number, margin = 1): DataTexture {
  const width = side + 2 * margin;
  const data = new Uint16Array(2 * width * width);
  for (let row = 0; row < side; row++) {
    const from = 2 * row * side;
    data.set(pairs.subarray(from, from + 2 * side), 2 * ((row + margin) * width + margin));
  }
  return heightSheet(data, width, width);
}

export const heightSheet = (pairs: Codes, w: number, h: number): DataTexture =>
  dataTexture(pairs, [w, h], RGIntegerFormat, UnsignedShortType, NearestFilter);

export const landcoverTexture = (classes: Bytes, n: number): DataTexture =>
  dataTexture(classes, [n, n], RedIntegerFormat, UnsignedByteType, NearestFilter);

/** Half floats by their bits. */
export const halfTexture = (halves: Codes, w: number, h: number): DataTexture =>
  dataTexture(halves, [w, h], RedFormat, HalfFloatType, LinearFilter);

/** Filtered, so that the mask's edge is a soft ramp. */
export const coverageTexture = (mask: Bytes, w: number, h: number): DataTexture =>
  dataTexture(mask, [w, h], RedFormat, UnsignedByteType, LinearFilter);

/** Two and four bytes a texel that are read one by one: numbers, not colours. */
export const rg8NearestTexture = (bytes: Bytes, w: number, h: number): DataTexture =>
  dataTexture(bytes, [w, h], RGFormat, UnsignedByteType, NearestFilter);

export const rgba8NearestTexture = (bytes: Bytes, w: number, h: number): DataTexture =>
  dataTexture(bytes, [w, h], RGBAFormat, UnsignedByteType, NearestFilter);
