// The globe's material. It writes display colour, as all ground does.
import {
  CustomBlending,
  GLSL3,
  type IUniform,
  ShaderMaterial,
  type Texture,
  Vector2,
  Vector3,
  Vector4,
} from 'three';
import { CURVE_GLSL } from '../geo/globe-bend.ts';
import { EMPTY_R8, EMPTY_RGBA } from '../ground/placeholders.ts';
import { EARTH_GLSL, GLOBE_LIGHT_GLSL } from '../shading/earth.ts';

const VERTEX = `precision highp float;
uniform vec4 lookAt; // x and z, then longitude and latitude in radians
uniform vec2 mPerRad; // of the frame, east and north
uniform float drop;
${CURVE_GLSL}
out vec2 vPlace; // share of the way around the Earth, and from its north pole to the south pole
out vec3 vCurved;
out float vAir; // height in the air, -1 on the ground
const float AIR_M = 220000.0;
vec3 ringAt(float turn, float high) {
  vec3 middle = vec3(curvA.x, -EARTH_R, curvA.y);
  vec3 toEye = cameraPosition - middle;
  float away = length(toEye);
  vec3 axis = toEye / away;
  vec3 side = normalize(cross(axis, vec3(0.0, 0.0, 1.0)));
  vec3 outward = cos(turn) * side + sin(turn) * cross(axis, side);
  // Rays that touch a sphere do so on a circle nearer than its middle.
  float r = EARTH_R - drop + high * AIR_M;
  float share = r / away;
  return middle + r * (share * axis + sqrt(max(1.0 - share * share, 0.0)) * outward);
}
void main() {
  bool isAir = position.z > 0.5;
  vAir = isAir ? position.y : -1.0;
  vec2 away = vec2(position.x, lookAt.w - position.y) * mPerRad;
  vPlace = vec2((lookAt.z + position.x) / 6.283185307 + 0.5, 0.5 - position.y / 3.141592654);
  vCurved = isAir ? ringAt(position.x, position.y) : curveWorld(vec3(lookAt.x + away.x, -drop, lookAt.y + away.y));
  gl_Position = projectionMatrix * viewMatrix * vec4(vCurved, 1.0);
}`;

const FRAGMENT = `precision highp float;
precision highp sampler2D;
uniform sampler2D look;
uniform sampler2D light;
uniform sampler2D shores;
uniform sampler2D nearLight;
uniform sampler2D nearShores;
uniform sampler2D footprint;
uniform vec4 nearRect; // as parts of the way around and down, like the next
uniform vec4 footRect;
uniform float hasEarth;
uniform float hasNear;
uniform vec3 sunDir;
uniform vec4 curvA;
in vec2 vPlace;
in vec3 vCurved;
in float vAir;
out vec4 fragColor;
${EARTH_GLSL}
${GLOBE_LIGHT_GLSL}
/** 0 at the rim of a rectangle and outside it. */
float inside(vec2 uv, float rim) {
  vec2 m = min(uv, 1.0 - uv);
  return smoothstep(0.0, rim, min(m.x, m.y));
}
/** The shore is a pixel wide, however far its texels are drawn apart. */
float landShare(float distance) {
  return clamp((distance - 0.5) / max(fwidth(distance), 0.002) + 0.5, 0.0, 1.0);
}
vec3 earthAt() {
  // Meridians draw together: toward the poles neighbouring texels say the same.
  vec2 narrow = vec2(sin(3.141592654 * vPlace.y), 1.0);
  vec2 dx = dFdx(vPlace) * narrow;
  vec2 dy = dFdy(vPlace) * narrow;
  vec2 nearUv = (vPlace - nearRect.xy) / nearRect.zw;
  float near = hasNear * inside(nearUv, 0.06);
  float land = landShare(textureGrad(shores, vPlace, dx, dy).r);
  land = mix(land, landShare(texture(nearShores, nearUv).r), near);
  float lit = mix(textureGrad(light, vPlace, dx, dy).r, texture(nearLight, nearUv).r, near);
  return earthColour(textureGrad(look, vPlace, dx, dy).rgb, lit, land);
}
void main() {
  if (vAir >= 0.0) {
    fragColor = airAt(vCurved, vAir) * vec4(1.0, 1.0, 1.0, smoothstep(0.9, 1.0, curvA.w));
    return;
  }
  vec3 c = mix(EARTH_PLAIN, earthAt(), hasEarth);
  c *= 1.0 + 0.08 * texture(footprint, (vPlace - footRect.xy) / footRect.zw).r;
  fragColor = vec4(onGlobe(c, vCurved), 1.0);
}`;

export const globeUniforms = () => ({
  lookAt: { value: new Vector4() },
  mPerRad: { value: new Vector2(1, 1) },
  drop: { value: 0 },
  curvA: { value: new Vector4() },
  curvB: { value: new Vector2(1, 1) },
  sunDir: { value: new Vector3(0, 1, 0) },
  look: { value: EMPTY_RGBA as Texture },
  light: { value: EMPTY_R8 as Texture },
  shores: { value: EMPTY_R8 as Texture },
  nearLight: { value: EMPTY_R8 as Texture },
  nearShores: { value: EMPTY_R8 as Texture },
  nearRect: { value: new Vector4(0, 0, 1, 1) },
  footprint: { value: EMPTY_R8 as Texture },
  footRect: { value: new Vector4(0, 0, 1, 1) },
  hasEarth: { value: 0 },
  hasNear: { value: 0 },
});

export type GlobeUniforms = ReturnType<typeof globeUniforms>;

export const globeMaterial = (uniforms: GlobeUniforms & Record<string, IUniform>) =>
  new ShaderMaterial({
    glslVersion: GLSL3,
    vertexShader: VERTEX,
    fragmentShader: FRAGMENT,
    uniforms,
    // It counts as opaque, and so lies under the relief that fades into it; only its air is mixed with the sky.
    blending: CustomBlending,
  });
