// All panels in one draw.
import {
  DataTexture,
  DoubleSide,
  Float32BufferAttribute,
  FloatType,
  InstancedBufferGeometry,
  Mesh,
  type RawShaderMaterial,
  RGBAFormat,
  type Texture,
} from 'three';
import type { GlassPanel } from '../panels.ts';
import { LEVEL_SIGMA, type ScreenSize } from './blur-pyramid.ts';
import { MAX_PANELS, PanelRows, ROW_TEXELS } from './panel-rows.ts';
import { PANEL_FRAG, PANEL_VERT } from './panel-shader.ts';
import { flatMaterial } from './screen-pass.ts';

/**
 * A unit square, drawn once for each row. The vertex shader stretches it between the corners of
 * the row's `rect`, so 0 and 1 here mean left or right, top or bottom.
 */
const corners = () =>
  new InstancedBufferGeometry()
    .setAttribute('position', new Float32BufferAttribute([0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 1, 0], 3))
    .setIndex([0, 1, 2, 2, 1, 3]);

export class PanelMesh extends Mesh<InstancedBufferGeometry, RawShaderMaterial> {
  readonly #rows = new PanelRows();
  /**
   * It shares the array of the rows, which are written in place; a row of the table is one panel
   * or box, a texel four of its numbers.
   */
  readonly #table = new DataTexture(this.#rows.data, ROW_TEXELS, MAX_PANELS, RGBAFormat, FloatType);

  constructor() {
    super(
      corners(),
      flatMaterial({
        vertexShader: PANEL_VERT,
        fragmentShader: PANEL_FRAG,
        transparent: true,
        side: DoubleSide,
        uniforms: {
          panels: { value: null },
          ...Object.fromEntries(LEVEL_SIGMA.map((_, level) => [`t${level}`, { value: null }])),
          css: { value: [1, 1] },
          dpr: { value: 1 },
          refractOn: { value: 1 },
        },
      }),
    );
    // Three.js would judge by the unit square whether the mesh is in view, but the shader places
    // it in CSS pixels without any camera.
    this.frustumCulled = false;
    // Only now, since the fields are set after `super` returns.
    this.material.uniforms.panels.value = this.#table;
  }

  /**
   * Rows, not panels: one with `shapeRects` takes a row for each box, and `MAX_PANELS` caps the
   * sum.
   */
  get shown(): number {
    return this.#rows.count;
  }

  /** From the lowest up. Answers whether they are drawn otherwise than before. */
  setPanels(panels: readonly GlassPanel[]): boolean {
    const isNew = this.#rows.write(panels);
    if (isNew) this.#table.needsUpdate = true;
    // Rows past the count keep their old numbers, so this must follow each write to leave them
    // undrawn.
    this.geometry.instanceCount = this.shown;
    return isNew;
  }

  /** The map's picture blurred ever further; `bends` at the rims of panels that do. */
  setPictures(
    pictures: readonly Texture[],
    { width, height, dpr }: ScreenSize,
    bends: boolean,
  ): void {
    const { uniforms } = this.material;
    // The order must be from the finest, as `t0` is read for the least blur.
    for (const [level, each] of pictures.entries()) uniforms[`t${level}`].value = each;
    uniforms.css.value = [width, height];
    uniforms.dpr.value = dpr;
    // At 0 the strength of each bend becomes 0, and the colour fringes go with it.
    uniforms.refractOn.value = Number(bends);
  }
}
