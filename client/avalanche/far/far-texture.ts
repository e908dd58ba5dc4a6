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

  /** The region that is drawn at a share of the raster's width and height; 0 for none. */
  numberAt(u: number, v: number): number {
    const { data, w, rasW, rasH } = this.#raster;
    if (!(u >= 0 && u < 1 && v >= 0 && v < 1)) return 0;
    const at = 4 * (Math.floor(v * rasH) * w + Math.floor(u * rasW));
    return data[at] + 256 * data[at + 1];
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
