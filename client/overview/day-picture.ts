// A picture of snow as a texture. The decoded bitmap lives as long as the texture, which is uploaded from
// it again after a lost graphics context.
import {
  ClampToEdgeWrapping,
  LinearFilter,
  LinearMipmapLinearFilter,
  NearestFilter,
  NoColorSpace,
  Texture,
} from 'three';

export interface DayPicture {
  readonly texture: Texture;
  dispose(): void;
}

/** `isExact`: each texel holds whole centimetres in two bytes, which no filter may mix. */
export function dayPicture(bitmap: ImageBitmap, isExact = false): DayPicture {
  const texture = new Texture(bitmap);
  texture.flipY = false;
  texture.wrapS = ClampToEdgeWrapping;
  texture.wrapT = ClampToEdgeWrapping;
  texture.colorSpace = NoColorSpace;
  texture.premultiplyAlpha = false;
  texture.generateMipmaps = !isExact;
  texture.magFilter = isExact ? NearestFilter : LinearFilter;
  texture.minFilter = isExact ? NearestFilter : LinearMipmapLinearFilter;
  if (!isExact) texture.anisotropy = 4;
  texture.needsUpdate = true;
  return {
    texture,
    dispose() {
      texture.dispose();
      bitmap.close();
    },
  };
}
