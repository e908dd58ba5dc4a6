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

/** For each vertex along a side: the texel before it, and its share of the way to the next. */
const texelsAlong = (from: number, length: number, texels: number) =>
  Array.from({ length: SAMPLES }, (_, i) => {
    const at = clamp(texels * (from + (i / SEG) * length) - 0.5, 0, texels - 1);
    const first = Math.min(Math.floor(at), texels - 2);
    return [first, at - first] as const;
  });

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
  for (const [row, v] of rows) {
    for (const [column, u] of columns) {
      const nw = row * w + column;
      const sw = nw + w;
      const northM = lerp(metres[data[nw]], metres[data[nw + 1]], u);
      const southM = lerp(metres[data[sw]], metres[data[sw + 1]], u);
      heights[at++] += HEIGHT_OF_METRE * lerp(northM, southM, v);
    }
  }
  return heights;
}
