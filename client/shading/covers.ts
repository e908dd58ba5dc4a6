// How colours of the terrain lie over the ground. People look them up in a legend, and some differ in brightness alone.
import { smoothstep } from '../geo/smoothstep.ts';
import { glslFloat as float, type Rgb } from './colour.ts';

/** The share of the ground that a cover hides, by the opacity chosen: what is left of the ground turns its colours. */
export const coverShare = (opacity: number) => 1 - (1 - opacity) ** 2;

/** A smaller share passes for light and shade of the ground. */
const LEAST_SHARE = 0.25;

/** Whether colours of this opacity can't be read. */
export const isFaint = (percent: number) => coverShare(percent / 100) < LEAST_SHARE;

const LUMA = [0.2126, 0.7152, 0.0722] as const;
/** What shade leaves of black, and of white: in a bright colour less is seen as much. */
const SHADED = [0.78, 0.87] as const;
/** From deep shade to a slope that faces the sun; level ground has 1. */
const LIGHT = [0.3, 1.25] as const;

/**
 * A cover's colour in light and shade. They leave its hue and strength, and move its brightness by less than half of
 * what tells danger level 4 from 5.
 */
export function coverIn(light: number, colour: Rgb): Rgb {
  const luma = LUMA.reduce((sum, share, i) => sum + share * colour[i], 0);
  const shaded = SHADED[0] + (SHADED[1] - SHADED[0]) * luma;
  const k = shaded + (1 - shaded) * smoothstep(light, ...LIGHT);
  return [k * colour[0], k * colour[1], k * colour[2]];
}

/** GLSL: `vec3 coverIn(float light, vec3 c)`. */
export const COVER_GLSL = `vec3 coverIn(float light, vec3 c) {
  float shaded = mix(${SHADED.map(float).join(', ')}, dot(c, vec3(${LUMA.map(float).join(', ')})));
  return c * mix(shaded, 1.0, smoothstep(${LIGHT.map(float).join(', ')}, light));
}`;
