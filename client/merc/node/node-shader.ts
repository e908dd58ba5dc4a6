// The vertex shader of a node: lifts the shared grid onto the node's heights, and places its rows.
import { CURVE_GLSL } from '../../geo/globe-bend.ts';
import { AT_REST_GLSL } from '../../ground/shader/at-rest.ts';
import { NODE_GLSL } from '../../ground/shader/terrain-uniforms.ts';
import { BORDER_GLSL, groundVaryings } from '../../ground/shader/varyings.ts';

/** How deep it hangs, in steps of the grid. */
export const SKIRT_STEPS = 3;

export const MERC_VERT = `precision highp float;
precision highp int;
precision highp sampler2D;
precision highp usampler2D;
${NODE_GLSL}
uniform float exag;
uniform float ovDrop;
${CURVE_GLSL}
${BORDER_GLSL}
${groundVaryings('out')}
${AT_REST_GLSL}
const int N = 128;
uint codeAt(usampler2D tex, int column, int row) { return texelFetch(tex, ivec2(column, row), 0).r; }
/**
 * The tile's own samples begin after so many of its neighbours. Whether there is data is a flag of its own: some
 * phones compile tests for NaN away.
 */
float sampleH(usampler2D tex, int pad, vec2 uv, float scale, float offset, out bool valid) {
  vec2 t = clamp(uv * float(N), 0.0, float(N));
  ivec2 nw = ivec2(t) + pad;
  ivec2 se = min(nw + 1, N + pad);
  uvec4 c = uvec4(codeAt(tex, nw.x, nw.y), codeAt(tex, se.x, nw.y), codeAt(tex, nw.x, se.y), codeAt(tex, se.x, se.y));
  if (any(equal(c, uvec4(0u)))) {
    uint near = texelFetch(tex, ivec2(t + 0.5) + pad, 0).r;
    valid = near != 0u;
    return valid ? (float(near) - 1.0) * scale + offset : 0.0;
  }
  valid = true;
  vec4 h = (vec4(c) - 1.0) * scale + offset;
  vec2 f = fract(t);
  return mix(mix(h.x, h.y, f.x), mix(h.z, h.w, f.x), f.y);
}
void main() {
  bool valid;
  float h = sampleH(hmap, int(hPad), hRect.xy + uv * hRect.zw, hScale, hOff, valid);
  float ownM = h;
  ivec2 cell = ivec2(uv * float(N) + 0.5);
  int side = -1;
  if (cell.y == 0 && edgeStitch.x > 0.5) side = 0;
  else if (cell.x == N && edgeStitch.y > 0.5) side = 1;
  else if (cell.y == N && edgeStitch.z > 0.5) side = 2;
  else if (cell.x == 0 && edgeStitch.w > 0.5) side = 3;
  if (side >= 0) {
    // Both sides of a seam draw the same heights, whatever their insides do.
    int along = side == 0 || side == 2 ? cell.x : cell.y;
    h = texelFetch(seamH, ivec2(seamOrigin) + ivec2(along, side), 0).r;
  } else if (morph < 1.0) {
    bool validP;
    float hp = sampleH(hmapP, int(hPadP), pRect.xy + uv * pRect.zw, hScaleP, hOffP, validP);
    if (validP) h = valid ? mix(hp, h, morph) : hp;
  }
  vRise = h - ownM;
  // The skirt hangs below the edge in the edge's own colour, and closes the cracks between neighbours that leave out
  // different vertices. There are some on the flat map too, by rounding.
  float hangM = ${SKIRT_STEPS.toFixed(1)} * position.y * rect.z * max(exag, 1.0);
  float lx = uv.x * rect.z;
  float lz = mix(zEnds.x - rect.y, zEnds.y - rect.y, uv.y)
    + uv.y * (uv.y - 1.0) * (zPoly.x + uv.y * (zPoly.y + uv.y * zPoly.z));
  // World coordinates are too coarse near the camera: the flat map stays with local ones.
  mat4 localToView = viewMatrix;
  localToView[3] = vec4(viewAt, 1.0);
  vec3 local = vec3(lx, h * exag - hangM - ovTerr * ovDrop, lz);
  vUv = uv;
  vWorld = vec3(rect.x, 0.0, rect.y) + local;
  vLocal = vec2(lx, lz);
#ifndef AT_REST
  vCurved = curveWorld(vWorld);
  vInside = insideForecast(vWorld.xz);
#endif
  gl_Position = curvA.w > 0.0
    ? projectionMatrix * viewMatrix * vec4(vCurved, 1.0)
    : projectionMatrix * localToView * vec4(local, 1.0);
}`;
