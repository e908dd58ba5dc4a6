// Runs in the page: the map's tones as shaders compute them, beside the same rules in the page.
import type { Rgb } from '../../client/shading/colour.ts';
import {
  RELIEF_GLSL,
  reliefGain,
  SUMMER_TINT,
  TINT_GLSL,
  WINTER_TINT,
} from '../../client/shading/map-look.ts';
import { SHADOW_LIFT_GLSL, shadowLift } from '../../client/shading/shadow-lift.ts';
import { differing, drawStrip } from '../shading/strip.ts';

const greys = Array.from({ length: 64 }, (_, i) => [(i / 63) ** 2, i / 63, (1 - i / 63) * 0.4]);

export const lift = () =>
  differing(
    drawStrip(SHADOW_LIFT_GLSL, 'vec4(shadowLift(v.rgb), 1.0)', greys),
    greys,
    ([r, g, b]) => [...shadowLift([r, g, b]), 1],
  );

export const relief = () => {
  const sizes = [0, 30, 120, 131, 245, 490, 980, 2000].map((size) => [size]);
  const pixels = drawStrip(RELIEF_GLSL, 'vec4(reliefGain(v.x) / 2.0)', sizes);
  return differing(pixels, sizes, ([size]) => Array(4).fill(reliefGain(size) / 2));
};

/** The colours at the stops themselves. */
export const tints = () =>
  Object.entries({ summerTint: SUMMER_TINT, winterTint: WINTER_TINT }).flatMap(([name, tint]) => {
    const heights = tint.map(([heightM]) => [heightM]);
    const colours = new Map<number, Rgb>(tint);
    const pixels = drawStrip(TINT_GLSL, `vec4(${name}(v.x), 1.0)`, heights);
    return differing(pixels, heights, ([heightM]) => [...colours.get(heightM)!, 1]);
  });
