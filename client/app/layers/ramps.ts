import { type DataTexture, NoColorSpace } from 'three';
import { makeLUT } from '../../shading/lookup-textures.ts';
import { CMAPS } from '../../shading/ramps.ts';

/** Colour tables for the ground's shader, each made once. */
export function createRamps(): (name: 'snow' | 'powder') => DataTexture {
  const luts = new Map<'snow' | 'powder', DataTexture>();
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
