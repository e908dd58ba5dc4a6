// What a material binds while it has no data of a kind: one texel of nothing. Owners compare a
// binding with these objects to learn that a slot is empty, so each exists once.
import {
  DataTexture,
  HalfFloatType,
  type PixelFormat,
  RedFormat,
  RedIntegerFormat,
  RGBAFormat,
  RGIntegerFormat,
  type TextureDataType,
  UnsignedByteType,
  UnsignedShortType,
} from 'three';

function empty(
  texel: Uint8Array<ArrayBuffer> | Uint16Array<ArrayBuffer>,
  format: PixelFormat,
  type: TextureDataType,
): DataTexture {
  const texture = new DataTexture(texel, 1, 1, format, type);
  texture.needsUpdate = true;
  return texture;
}

/** No snow field, and no seam heights. */
export const EMPTY_F16 = empty(new Uint16Array(1), RedFormat, HalfFloatType);

/** No heights: code 0 is no data. For integer samplers only, like the next. */
export const EMPTY_RG16UI = empty(new Uint16Array(2), RGIntegerFormat, UnsignedShortType);

/** No land cover. */
export const EMPTY_LC = empty(new Uint8Array(1), RedIntegerFormat, UnsignedByteType);

/** No winter imagery. */
export const EMPTY_R8 = empty(new Uint8Array(1), RedFormat, UnsignedByteType);

/** No picture, colour table, avalanche raster, overview image or cast shadow. */
export const EMPTY_RGBA = empty(new Uint8Array(4), RGBAFormat, UnsignedByteType);
