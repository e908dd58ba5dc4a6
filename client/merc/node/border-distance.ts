// Vertices tell how far away the border of the forecast's area is, where its colours end. Around a corner that does not
// run straight between them: they have to lie as close there as on rough ground.
import { MathUtils } from 'three';
import { halfValues } from '../../core/raster/half-float.ts';
import { SAMPLES, SEG } from '../../geo/mercator.ts';
import { isInForecast } from '../../ground/shader/at-rest.ts';
import type { SharedUniforms } from '../../ground/shader/terrain-uniforms.ts';
import type { MercNode } from './node.ts';

const { clamp, lerp } = MathUtils;

/** Metres that count like one toward the border: height hardly shows from above, and on the flat map not at all. */
const HEIGHT_OF_METRE = 8;

/** For each vertex along a side, where it lies between the texels: their middles are whole numbers. */
const texelsAlong = (from: number, length: number, texels: number) =>
  Float64Array.from({ length: SAMPLES }, (_, i) =>
    clamp(texels * (from + (i / SEG) * length) - 0.5, 0, texels - 1),
  );

/** Adds the distance to a node's heights, by which its triangles are chosen. */
export function addBorder(
  heights: Float32Array,
  { rect }: MercNode,
  shared: SharedUniforms,
): Float32Array {
  if (isInForecast(rect, shared)) return heights;
  const { data, width: w, height: h } = shared.borderTex.value.image as ImageData;
  const { x, y: z, z: across, w: down } = shared.borderRect.value;
  const [west, north, width, depth] = rect;
  const columns = texelsAlong((west - x) / across, width / across, w);
  const rows = texelsAlong((north - z) / down, depth / down, h);
  const metres = halfValues();
  let at = 0;
  for (let i = 0; i < SAMPLES; i++) {
    const row = Math.min(Math.floor(rows[i]), h - 2);
    for (let j = 0; j < SAMPLES; j++) {
      const column = Math.min(Math.floor(columns[j]), w - 2);
      const [u, v] = [columns[j] - column, rows[i] - row];
      const nw = row * w + column;
      const northM = lerp(metres[data[nw]], metres[data[nw + 1]], u);
      const southM = lerp(metres[data[nw + w]], metres[data[nw + w + 1]], u);
      heights[at++] += HEIGHT_OF_METRE * lerp(northM, southM, v);
    }
  }
  return heights;
}
