// The far painting's one texture: which region lies where on top, and below it the regions' colours by
// height. One, since the ground's shader has no place for another.
import type { Texture } from 'three';
import { rgba8NearestTexture } from '../../ground/data-textures.ts';
import type { FarRaster } from './far-raster.ts';
import type { FarTable } from './far-table.ts';

export class FarTexture {
  readonly tex: Texture;
  readonly #raster: FarRaster;

  constructor(raster: FarRaster) {
    this.#raster = raster;
    this.tex = rgba8NearestTexture(raster.data, raster.w, raster.h);
  }

  setLut({ rgba, w, h }: FarTable): void {
    const { data, w: width, rasH } = this.#raster;
    for (let row = 0; row < h; row++) {
      data.set(rgba.subarray(row * w * 4, (row + 1) * w * 4), (rasH + row) * width * 4);
    }
    this.tex.needsUpdate = true;
  }

  /** As the shader takes them. */
  dim(): [number, number, number, number] {
    const { rasW, rasH, nCols } = this.#raster;
    return [rasW, rasH, nCols, 0];
  }

  dispose(): void {
    this.tex.dispose();
  }
}
