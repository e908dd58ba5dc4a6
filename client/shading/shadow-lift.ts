// One tone curve for every aerial and satellite picture: lifts shadows a little, leaves deep blacks and
// bright snow, and takes some blue out of the dark. It works on linear light.
import { smoothstep } from '../geo/smoothstep.ts';
import { glslFloat, type Rgb } from './colour.ts';

const SHADOW_LIFT = {
  /** Haze at the foot of a picture's blacks, which is not lifted. */
  veil: 0.005,
  gain: 1.6,
  /** From this luminance above the veil on, shadows end. */
  knee: 0.22,
  midGain: 0.045,
  midStart: 0.55,
  midEnd: 0.92,
  blueEase: 0.2,
  luma: [0.2126, 0.7152, 0.0722],
} as const;

export function shadowLift([r, g, b]: Rgb, p: typeof SHADOW_LIFT = SHADOW_LIFT): Rgb {
  const [lr, lg, lb] = p.luma;
  const y = lr * r + lg * g + lb * b;
  const above = Math.max(0, y - p.veil);
  const dark = 1 - smoothstep(above, 0, p.knee);
  const soft = (above * above) / (above + p.veil);
  const middle = p.midGain * soft * (1 - smoothstep(y, p.midStart, p.midEnd));
  const lifted = y + soft * (p.gain - 1) * dark + middle;
  const ease = Math.max(0, b - y) * p.blueEase * dark;
  const eased = y - lb * ease;
  const k = eased > 1e-5 ? lifted / eased : 1;
  return [r * k, g * k, (b - ease) * k];
}

const P = SHADOW_LIFT;

/** GLSL: `vec3 shadowLift(vec3 c)` on linear light, and `vec3 linearToDisplay(vec3 c)`. */
export const SHADOW_LIFT_GLSL = `vec3 linearToDisplay(vec3 c) {
  c = clamp(c, 0.0, 1.0);
  return mix(1.055 * pow(c, vec3(1.0 / 2.4)) - 0.055, 12.92 * c, vec3(lessThan(c, vec3(0.0031308))));
}
vec3 shadowLift(vec3 c) {
  float y = dot(c, vec3(${P.luma.map(glslFloat).join(', ')}));
  float above = max(y - ${glslFloat(P.veil)}, 0.0);
  float dark = 1.0 - smoothstep(0.0, ${glslFloat(P.knee)}, above);
  float soft = above * above / (above + ${glslFloat(P.veil)});
  float lifted = y + soft * ${glslFloat(P.gain - 1)} * dark
    + ${glslFloat(P.midGain)} * soft * (1.0 - smoothstep(${glslFloat(P.midStart)}, ${glslFloat(P.midEnd)}, y));
  float ease = max(c.b - y, 0.0) * ${glslFloat(P.blueEase)} * dark;
  float eased = y - ${glslFloat(P.luma[2])} * ease;
  return vec3(c.rg, c.b - ease) * (eased > 1e-5 ? lifted / eased : 1.0);
}`;
