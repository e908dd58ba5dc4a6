// Colour tables as textures, 256 texels wide, for the terrain shader.
import {
  ClampToEdgeWrapping,
  DataTexture,
  LinearFilter,
  NearestFilter,
  RGBAFormat,
  SRGBColorSpace,
  UnsignedByteType,
} from 'three';
import { type Ramp, rgb, toByte } from './colour.ts';
import { LANDCOVER } from './ramps.ts';

const TEXELS = 256;
const LANDCOVER_ALPHA = 230;

function lookupTexture(
  bytes: Uint8Array<ArrayBuffer>,
  filter: typeof LinearFilter | typeof NearestFilter,
): DataTexture {
  const texture = new DataTexture(bytes, TEXELS, 1, RGBAFormat, UnsignedByteType);
  texture.magFilter = filter;
  texture.minFilter = filter;
  texture.wrapS = ClampToEdgeWrapping;
  texture.wrapT = ClampToEdgeWrapping;
  texture.colorSpace = SRGBColorSpace;
  texture.needsUpdate = true;
  return texture;
}

/** Texel i holds the ramp at i / 255. Whoever draws with it marks it as raw data first. */
export function makeLUT(ramp: Ramp): DataTexture {
  const texels = Array.from({ length: TEXELS }, (_, i) => ramp(i / (TEXELS - 1)).map(toByte));
  return lookupTexture(new Uint8Array(texels.flat()), LinearFilter);
}

/** Texel i holds the colour of land-cover class i. */
export function makeLandcoverLUT(): DataTexture {
  const bytes = new Uint8Array(4 * TEXELS);
  for (const [code, { hex }] of Object.entries(LANDCOVER)) {
    const alpha = code === '0' ? 0 : LANDCOVER_ALPHA;
    bytes.set([...rgb(hex).map(toByte), alpha], 4 * Number(code));
  }
  return lookupTexture(bytes, NearestFilter);
}
