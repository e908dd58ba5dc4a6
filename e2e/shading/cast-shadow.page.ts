// Runs in the page: the shadow of the sun or moon on ground of one grey, under a raster that is dark
// all over.
import { CAST_SHADOW_GLSL } from '../../client/shading/cast-shadow.ts';
import { drawStrip } from './strip.ts';

export interface Ground {
  /** Place in the raster, 0 to 1 from west to east. */
  readonly x: number;
  readonly grey: number;
  readonly imageShare: number;
  readonly night: number;
}

const FUNCTIONS = `#define CAST_SHADOWS
#define csTex ramp
${CAST_SHADOW_GLSL.replace('uniform sampler2D csTex;', '').replaceAll('uniform ', '')}`;

/** Red of white ground that faces the low sun, by its place in the raster and how high the sun stands. */
export function warmed(places: readonly (readonly [x: number, sunY: number])[]): number[] {
  const functions = `${FUNCTIONS}
vec4 ground(vec4 v) {
  csRect = vec4(1000.0, 2000.0, 500.0, 300.0);
  csOn = 0.1;
  csGold = 1.0;
  csSunW = vec3(1.0, v.y, 0.0);
  return vec4(goldenTone(vec3(0.5), csSunW, lowSunAt(vec2(1000.0 + 500.0 * v.x, 2150.0)), 0.0), 1.0);
}`;
  const inputs = places.map(([x, sunY]) => [x, sunY, 0, 0]);
  const pixels = drawStrip(functions, 'ground(v)', inputs, new Uint8Array(4));
  return places.map((_, i) => pixels[4 * i]);
}

export function shadowed(grounds: readonly Ground[]): number[][] {
  const functions = `${FUNCTIONS}
vec4 ground(vec4 v) {
  csRect = vec4(1000.0, 2000.0, 500.0, 300.0);
  csOn = 1.0;
  csNight = v.w;
  return vec4(castShadow(nightTone(vec3(v.y), 1.0, 0.0), vec2(1000.0 + 500.0 * v.x, 2150.0), v.z, 1.0), 1.0);
}`;
  const inputs = grounds.map(({ x, grey, imageShare, night }) => [x, grey, imageShare, night]);
  const pixels = drawStrip(functions, 'ground(v)', inputs, new Uint8Array(4));
  return grounds.map((_, i) => [...pixels.subarray(4 * i, 4 * i + 3)]);
}
