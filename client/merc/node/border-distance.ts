// Vertices tell how far away the border of the forecast's area is, where its colours end. Around a corner that does not
// run straight between them: they have to lie as close there as on rough ground.
import { MathUtils } from 'three';
import { halfValues } from '../../core/raster/half-float.ts';
import { SAMPLES, SEG } from '../../geo/mercator.ts';
import { isInForecast } from '../../ground/shader/at-rest.ts';
import type { SharedUniforms } from '../../ground/shader/terrain-uniforms.ts';
import type { MercNode } from './node.ts';

const { clamp } = MathUtils;

/** Metres that count like one toward the border: height hardly shows from above, and on the flat map not at all. */
const HEIGHT_OF_METRE = 8;

/** For each vertex along a side, the texel before it, and how far it lies toward the next one. */
function texelsAlong(from: number, length: number, texels: number) {
  const before = new Uint16Array(SAMPLES);
  const share = new Float64Array(SAMPLES);
  for (let i = 0; i < SAMPLES; i++) {
    const at = clamp(texels * (from + (i / SEG) * length) - 0.5, 0, texels - 1);
    before[i] = Math.min(Math.floor(at), texels - 2);
    share[i] = at - before[i];
  }
  return { before, share };
}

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
  // Done for several nodes in a frame of a moving view: without objects and calls the first ones take half the time.
  for (let i = 0, at = 0; i < SAMPLES; i++) {
    const row = w * rows.before[i];
    const v = rows.share[i];
    for (let j = 0; j < SAMPLES; j++, at++) {
      const nw = row + columns.before[j];
      const u = columns.share[j];
      const northM = metres[data[nw]] * (1 - u) + metres[data[nw + 1]] * u;
      const southM = metres[data[nw + w]] * (1 - u) + metres[data[nw + w + 1]] * u;
      heights[at] += HEIGHT_OF_METRE * (northM * (1 - v) + southM * v);
    }
  }
  return heights;
}
