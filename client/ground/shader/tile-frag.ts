// The one fragment shader of all ground, for the terrain scene's nodes (MERC_NODE) and the overview
// terrain. It writes display colour: nothing after it converts colour spaces.
//
// A device may offer no more than 16 samplers. AVY and CAST_SHADOWS bring theirs only while they show,
// and AVY leaves out four others; a new sampler needs one removed.

import { COVER_GLSL } from '../../shading/covers.ts';
import { NOT_KNOWN_GLSL } from '../../shading/not-known.ts';
import { AT_REST_GLSL } from './at-rest.ts';
import { AVALANCHE_GLSL } from './avalanche.ts';
import { DATA_LAYERS_GLSL } from './data-layers.ts';
import { FINISH_GLSL } from './finish.ts';
import { GROUND_COLOUR_GLSL } from './ground-colour.ts';
import { HEIGHTS_GLSL } from './heights.ts';
import { LIGHTING_GLSL } from './lighting.ts';
import { SOFT_END_GLSL } from './soft-end.ts';
import { MESH_UNIFORMS, NODE_GLSL, SHARED_UNIFORMS, type UniformRow } from './terrain-uniforms.ts';
import { groundVaryings } from './varyings.ts';

const declare = (table: Readonly<Record<string, UniformRow>>) =>
  Object.entries(table)
    .map(([name, { glsl }]) => `uniform ${glsl} ${name};`)
    .join('\n');

/** The language's own divides for each pixel, also by a constant: there are dozens, a tenth of a frame in software. */
const STEP_GLSL = `float stepped(float x, float from, float share) {
  float t = clamp((x - from) * share, 0.0, 1.0);
  return t * t * (3.0 - 2.0 * t);
}
#define smoothstep(from, to, x) stepped(x, from, 1.0 / ((to) - (from)))`;

export const TILE_FRAG = `precision highp float;
precision highp int;
precision highp sampler2D;
precision highp usampler2D;
${STEP_GLSL}
${declare(SHARED_UNIFORMS)}
#ifdef MERC_NODE
${NODE_GLSL}
#else
${declare(MESH_UNIFORMS)}
#endif
${groundVaryings('in')}
out vec4 fragColor;
${AT_REST_GLSL}
${HEIGHTS_GLSL}
${SOFT_END_GLSL}
${GROUND_COLOUR_GLSL}
${NOT_KNOWN_GLSL}
#ifdef AVY
${AVALANCHE_GLSL}
#endif
${DATA_LAYERS_GLSL}
#if defined(AVY) || defined(SLOPES) || defined(LANDCOVER)
#define COVERS
${COVER_GLSL}
#endif
${LIGHTING_GLSL}
${FINISH_GLSL}
void main() {
  float water;
  vec3 n = normalWaterAt(water);
  Ground g = groundAt(vUv, n, water);
  Layers k;
  vec3 c = layersOver(g, vUv, k);
  float shadeK = reliefStrength(g);
  c += k.ground * (reliefAt(g, shadeK) - 1.0);
  float dist = distance(cameraPosition, vCurved);
  vec3 V = (cameraPosition - vCurved) / max(dist, 0.001);
  float lit;
  c = litBy(c, g, k, n, V, dist, shadeK, lit);
#ifdef COVERS
  c = mix(c, coverIn(lightOn(g) * lit * (1.0 - g.ink), k.cover.rgb), k.cover.a);
#endif
  if (hlOn > 0.001) c = markedBy(c, dist);
  if (mePos.z > 0.0) c = positionOver(c, dist);
  if (dbgTint.a > 0.0) c = tinted(c, vUv);
  vec3 air = skyHorizonColor(-V);
  c = aerialPerspective(c, dist, 0.75 * k.cover.a, air);
  if (curvA.w > 0.0) c = onGlobe(c, vCurved);
#ifdef MERC_NODE
  fragColor = edgeOpen == vec4(0.0) ? vec4(c, 1.0) : endedBy(c, air);
#else
  fragColor = vec4(c, overviewEdge());
  if (fragColor.a < 0.004) discard;
#endif
}`;
