import { type DataTexture, NoColorSpace } from 'three';
import type { SnowId } from '../../core/map-layers.ts';
import { makeLUT } from '../../shading/lookup-textures.ts';
import { CMAPS } from '../../shading/ramps.ts';

/** Colour tables for the ground's shader, each made once. */
export function createRamps(): (name: SnowId) => DataTexture {
  const luts = new Map<SnowId, DataTexture>();
  return (name) => {
    const made = luts.get(name);
    if (made) return made;
    const lut = makeLUT(CMAPS[name]);
    // Converted, the ground's colours would not be those of the legend.
    lut.colorSpace = NoColorSpace;
    luts.set(name, lut);
    return lut;
  };
}
