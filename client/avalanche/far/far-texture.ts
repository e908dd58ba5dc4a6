// The far painting's one texture: which region lies where on top, and below it the regions' colours by
// height. One, since the ground's shader has no place for another.
import type { DataTexture, WebGLRenderer } from 'three';
import { rgba8NearestTexture } from '../../ground/data-textures.ts';
import type { FarRaster } from './far-raster.ts';
import type { FarTable } from './far-table.ts';

const PIECE_BYTES = 1 << 20;

/** Asks for the texture, with its news marked, at the piece's turn. */
export type Upload = (piece: () => DataTexture) => Promise<unknown>;

/** What the renderer knows of a texture, and its types leave out. */
interface TextureRecord {
  readonly __webglTexture?: WebGLTexture;
}

/**
 * Sends the news that are marked, or all. The renderer hands over the whole array for each of them, and Firefox copies
 * it as often: a thousand rows would hold up the page for seconds.
 */
export function sendNews(renderer: WebGLRenderer, texture: DataTexture): void {
  const { properties, state } = renderer;
  const { updateRanges, image, source } = texture;
  source.dataReady = !updateRanges.length;
  renderer.initTexture(texture);
  source.dataReady = true;
  if (!updateRanges.length) return;
  const gl = renderer.getContext() as WebGL2RenderingContext;
  const { __webglTexture: handle } = properties.get(texture) as TextureRecord;
  if (!handle) return;
  state.bindTexture(gl.TEXTURE_2D, handle);
  state.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, false);
  state.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, false);
  state.pixelStorei(gl.UNPACK_ALIGNMENT, 4);
  state.pixelStorei(gl.UNPACK_ROW_LENGTH, 0);
  for (const { start, count } of updateRanges) {
    const [width, height] = [Math.min(count / 4, image.width), Math.ceil(count / 4 / image.width)];
    const part = (image.data as Uint8Array).subarray(start, start + count);
    const at = [0, start / 4 / image.width, width, height] as const;
    gl.texSubImage2D(gl.TEXTURE_2D, 0, ...at, gl.RGBA, gl.UNSIGNED_BYTE, part);
  }
  texture.clearUpdateRanges();
}

export class FarTexture {
  readonly tex: DataTexture;
  readonly #raster: FarRaster;
  /** The device has the rest, or gets it piece by piece. Else all of it goes at once. */
  #goesInParts = false;

  constructor(raster: FarRaster) {
    this.#raster = raster;
    this.tex = rgba8NearestTexture(raster.data, raster.w, raster.h);
    this.tex.onUpdate = () => {
      this.#goesInParts = true;
    };
  }

  /** Some megabytes in small pieces: at once they would hold up a frame. */
  async send(upload: Upload): Promise<void> {
    this.#goesInParts = true;
    const { w, h } = this.#raster;
    const rows = Math.ceil(PIECE_BYTES / (4 * w));
    const pieces = Array.from({ length: Math.ceil(h / rows) }, (_, i) =>
      upload(() => {
        this.#renew(i * rows, Math.min(h, (i + 1) * rows), w);
        return this.tex;
      }),
    );
    // What failed goes with the first drawing.
    await Promise.allSettled(pieces);
  }

  setLut({ rgba, w, h }: FarTable): void {
    const { data, w: width, rasH } = this.#raster;
    for (let row = 0; row < h; row++) {
      data.set(rgba.subarray(row * w * 4, (row + 1) * w * 4), (rasH + row) * width * 4);
    }
    this.#renew(rasH, rasH + h, w);
  }

  /** The graphics context is a new one, without anything that was sent. */
  resetGL(): void {
    this.#goesInParts = false;
    this.tex.clearUpdateRanges();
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

  /** The first `columns` of some rows. */
  #renew(from: number, to: number, columns: number): void {
    const { w } = this.#raster;
    if (!this.#goesInParts) this.tex.needsUpdate = true;
    else if (columns === w) this.tex.addUpdateRange(4 * w * from, 4 * w * (to - from));
    else for (let row = from; row < to; row++) this.tex.addUpdateRange(4 * w * row, 4 * columns);
  }
}
