// The Earth around the ranges: how its picture is stored, how a globe takes the light, and the GLSL of both.
import { EARTH_R } from '../geo/globe-bend.ts';
import { glslFloat as float, type Rgb } from './colour.ts';
import { REGIONAL_SHADE, TINT_GLSL, WATER_SUMMER } from './map-look.ts';

/**
 * Bytes of the pictures, as shares of 255. Their light is 1 on level ground; land is coloured by heights from
 * `lowM` to `iceM`; shores lie in the middle of `reach` texels to either side.
 */
export const EARTH_PICTURE = { light: 255 / 128, lowM: 800, iceM: 4400, reach: 2 } as const;

/** Up to this height land is coloured by it; what the picture stores higher is ice. */
export const HIGHEST_LAND_M = 3400;

const DEEP_SEA: Rgb = [0.1, 0.23, 0.46];
const SAND: Rgb = [0.66, 0.58, 0.43];
const ICE: Rgb = [0.86, 0.9, 0.94];
/** The Earth without its picture. */
const PLAIN: Rgb = WATER_SUMMER.map((channel) => 0.8 * channel) as unknown as Rgb;
const AIR: Rgb = [0.48, 0.68, 0.95];

const vec3 = (colour: Rgb) => `vec3(${colour.map(float).join(', ')})`;

/**
 * GLSL: `vec3 earthColour(vec3 look, float light, float land)`, where `look` is how deep the sea, how high the land
 * and how dry it is, and `land` the share of it; and `EARTH_PLAIN`.
 */
export const EARTH_GLSL = `${TINT_GLSL}
const vec3 EARTH_PLAIN = ${vec3(PLAIN)};
vec3 earthColour(vec3 look, float light, float land) {
  float h = mix(${float(EARTH_PICTURE.lowM)}, ${float(EARTH_PICTURE.iceM)}, look.g);
  vec3 ground = mix(summerTint(h), ${vec3(SAND)}, look.b);
  ground = mix(ground, ${vec3(ICE)}, smoothstep(${float(HIGHEST_LAND_M)}, ${float(EARTH_PICTURE.iceM)}, h));
  ground *= mix(1.0, ${float(EARTH_PICTURE.light)} * light, ${float(REGIONAL_SHADE)});
  return mix(mix(WATER_SUMMER, ${vec3(DEEP_SEA)}, look.r), ground, land);
}`;

/**
 * GLSL: `vec3 onGlobe(vec3 c, vec3 p)`, the colour `c` of a place that is drawn at `p` in the light and air of a bent
 * map; around the Earth lies `airAt`, for a height in it from 0 to 1. A flat map, and what is looked at from above,
 * keep their colours. Needs the uniforms `curvA` and `sunDir`.
 */
export const GLOBE_LIGHT_GLSL = `vec3 upAt(vec3 p) { return normalize(p - vec3(curvA.x, ${float(-EARTH_R)}, curvA.y)); }
float daylightAt(vec3 p) { return smoothstep(-0.5, 0.4, dot(upAt(p), sunDir)); }
vec4 airAt(vec3 p, float high) { return vec4(${vec3(AIR)} * mix(0.25, 1.0, daylightAt(p)), 0.6 * pow(1.0 - high, 3.0)); }
vec3 onGlobe(vec3 c, vec3 p) {
  float slant = 1.0 - clamp(dot(upAt(p), normalize(cameraPosition - p)), 0.0, 1.0);
  vec4 air = airAt(p, 0.0);
  vec3 lit = c * mix(vec3(0.16, 0.19, 0.27), vec3(1.0), daylightAt(p));
  return mix(c, mix(lit, air.rgb, air.a * pow(slant, 4.0)), curvA.w);
}`;
