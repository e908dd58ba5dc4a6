// The material of the overview terrain: a whole range's relief, seen from far out. It shades like the
// terrain scene's nodes, over a simpler lattice of decimetres.
import { GLSL3, ShaderMaterial, type Texture } from 'three';
import { CURVE_GLSL } from '../../geo/globe-bend.ts';
import type { WorldRect } from '../../geo/rectangles.ts';
import {
  MESH_UNIFORMS,
  type MeshUniforms,
  makeUniforms,
  type SharedUniforms,
} from './terrain-uniforms.ts';
import { TILE_FRAG } from './tile-frag.ts';
import { BORDER_GLSL, groundVaryings } from './varyings.ts';

export interface OverviewMaterial extends ShaderMaterial {
  readonly uniforms: SharedUniforms & MeshUniforms;
}

/** A mesh may be coarser than its heights: each vertex takes the nearest of them. */
const TILE_VERT = `precision highp float;
precision highp int;
precision highp usampler2D;
uniform usampler2D hmap;
uniform float hN;
uniform vec2 hFirst;
uniform vec4 rect;
uniform float exag;
uniform float ovTerr;
uniform float ovDrop;
uniform vec4 ovHole;
${CURVE_GLSL}
${BORDER_GLSL}
${groundVaryings('out')}
void main() {
  vUv = uv;
  vLocal = uv * rect.zw;
  vRise = 0.0;
  float heightM = 0.1 * float(texelFetch(hmap, ivec2(uv * hN + 0.5) + ivec2(hFirst), 0).r);
  // The skirt hangs below the edge in the edge's own colour: it is seen from above, a fraction of a pixel wide.
  float drawnM = heightM - position.y * rect.z;
  vWorld = vec3(rect.x + vLocal.x, drawnM * exag - ovTerr * ovDrop, rect.y + vLocal.y);
  vCurved = curveWorld(vWorld);
  vInside = insideForecast(vWorld.xz);
  gl_Position = projectionMatrix * modelViewMatrix * vec4(vCurved, 1.0);
  if (ovTerr < 0.5 || ovHole.z <= ovHole.x) return;
  // Finer ground reaches over the hole's edge. Coarse slopes stand a few hundred metres before it, and must not show.
  const float BEHIND = 1500.0;
  vec3 way = vCurved - cameraPosition;
  vec4 behind = projectionMatrix * modelViewMatrix * vec4(vCurved + BEHIND * normalize(way), 1.0);
  gl_Position.z = behind.z / behind.w * gl_Position.w;
}`;

export function placeMesh({ rect, texelM, hN }: MeshUniforms, at: WorldRect): void {
  rect.value.set(...at);
  texelM.value.set(at[2] / hN.value, at[3] / hN.value);
}

/** `heights` has `intervals` + 1 samples a side. */
export function tileMaterial(
  shared: SharedUniforms,
  heights: Texture | null,
  intervals: number,
  rect: WorldRect,
): OverviewMaterial {
  const own = makeUniforms(MESH_UNIFORMS);
  if (heights) own.hmap.value = heights;
  own.hN.value = intervals;
  placeMesh(own, rect);
  return new ShaderMaterial({
    glslVersion: GLSL3,
    vertexShader: TILE_VERT,
    fragmentShader: TILE_FRAG,
    // A range has hundreds of these: to spread both into one object takes the browser a hundred times as long.
    uniforms: Object.assign({ ...shared }, own),
    // The relief's edge fades into the globe.
    transparent: true,
  }) as unknown as OverviewMaterial;
}
