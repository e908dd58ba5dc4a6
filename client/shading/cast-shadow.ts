// How low sun, night and the shadows of sun and moon colour the ground. Every effect multiplies.
import {
  DataTexture,
  type IUniform,
  RGBAFormat,
  type Texture,
  UnsignedByteType,
  Vector3,
  Vector4,
} from 'three';

export const CAST_SHADOW_DEFAULTS = {
  /** How far fully shadowed ground goes toward `csShade`. */
  csDepth: 0.55,
  /** The share that a dark picture takes: it has shadows of its own. */
  csPhoto: 0.6,
  /** From where to where bright ground counts as snow, which takes all of it. */
  csSnowLuma: [0.55, 0.8],
  /** Degrees of elevation over which the shadows of sun or moon come and go. */
  csFadeEl: [-0.5, 6],
  csShade: [0.4, 0.46, 0.6],
  csNightDark: [0.26, 0.3, 0.42],
  csNightMoon: [0.74, 0.88, 1.14],
  csGoldTint: [1.16, 0.88, 0.66],
  /** The warmth on ground that faces away from the low sun. */
  csGoldAway: 0.35,
} as const;

/** The shadows' raster holds two squares with one middle: red the inner one, green one so many times as wide. */
export const SHADOW_REACH = 4;

/** Fully lit. */
const EMPTY = new DataTexture(new Uint8Array(4).fill(255), 1, 1, RGBAFormat, UnsignedByteType);
EMPTY.needsUpdate = true;

export const castShadowUniforms = (empty: Texture = EMPTY) => ({
  csTex: { value: empty } as IUniform<Texture>,
  csRect: { value: new Vector4(0, 0, 1, 1) },
  csOn: { value: 0 },
  csNight: { value: 0 },
  csMoon: { value: 0 },
  csGold: { value: 0 },
  csSunW: { value: new Vector3(0, 1, 0) },
});

type Key = keyof typeof CAST_SHADOW_DEFAULTS;

const ALWAYS: readonly Key[] = ['csNightDark', 'csNightMoon', 'csGoldTint', 'csGoldAway'];
const WITH_RASTER: readonly Key[] = ['csDepth', 'csPhoto', 'csSnowLuma', 'csShade'];

const constants = (keys: readonly Key[]) =>
  keys
    .map((key) => {
      const value = CAST_SHADOW_DEFAULTS[key];
      const numbers = [value].flat().map((each) => (each as number).toFixed(4));
      const type = numbers.length > 1 ? `vec${numbers.length}` : 'float';
      return `const ${type} ${key} = ${type}(${numbers.join(', ')});`;
    })
    .join('\n');

/**
 * GLSL: `goldenTone(c, n, keep, dataK)`, `nightTone(c, keep, dataK)`, `castShadow(c, world, imgK, keep)` and
 * `lowSunAt(world)`, the share of the low sun that reaches a place.
 * `keep` is how much of it the ground takes, `imgK` the share of the colour that is a picture, `dataK` that
 * of data, which stays readable.
 */
export const CAST_SHADOW_GLSL = `uniform float csNight;
uniform float csMoon;
uniform float csGold;
uniform vec3 csSunW;
${constants(ALWAYS)}
vec3 nightTone(vec3 c, float keep, float dataK) {
  if (csNight <= 0.0 || keep <= 0.0) return c;
  vec3 tone = mix(csNightDark, csNightMoon, csMoon);
  // Data keeps its hue, or deep snow by moonlight would have the legend's colour for half as much.
  tone = mix(tone, vec3(dot(tone, vec3(0.2126, 0.7152, 0.0722))), dataK);
  return c * mix(vec3(1.0), tone, csNight * keep * (1.0 - 0.4 * dataK));
}
vec3 goldenTone(vec3 c, vec3 n, float keep, float dataK) {
  if (csGold <= 0.0 || keep <= 0.0) return c;
  float face = mix(csGoldAway, 1.0, smoothstep(-0.05, 0.45, dot(n, csSunW)));
  // Data keeps its hue here too: a warm light only brightens it, or the depths of blue and violet turn pink.
  vec3 tint = mix(csGoldTint, vec3(csGoldTint.r), dataK);
  return c * mix(vec3(1.0), tint, csGold * keep * face * (1.0 - 0.4 * dataK));
}
#ifdef CAST_SHADOWS
uniform sampler2D csTex;
uniform vec4 csRect;
uniform float csOn;
${constants(WITH_RASTER)}
/** 1 well inside the unit square, 0 outside. */
float withinSquare(vec2 uv) {
  vec2 inner = min(uv, 1.0 - uv);
  return smoothstep(0.0, 0.08, min(inner.x, inner.y));
}
float shadowAt(vec2 uv) {
  vec2 wide = (uv - 0.5) / ${SHADOW_REACH.toFixed(1)} + 0.5;
  float inWide = withinSquare(wide);
  if (inWide <= 0.0) return 0.0;
  float near = withinSquare(uv);
  float lit = near < 1.0 ? textureLod(csTex, wide, 0.0).g : 0.0;
  if (near > 0.0) lit = mix(lit, textureLod(csTex, uv, 0.0).r, near);
  return (1.0 - lit) * inWide;
}
// Before sunrise the sky warms all ground alike. Shadows take that within its first degree, long before they are dark.
float lowSunAt(vec2 world) {
  float risen = smoothstep(0.0, 0.02, csSunW.y);
  if (csGold <= 0.0 || csOn <= 0.0 || risen <= 0.0) return 1.0;
  return 1.0 - risen * shadowAt((world - csRect.xy) / csRect.zw);
}
vec3 castShadow(vec3 c, vec2 world, float imgK, float keep) {
  if (keep <= 0.0 || csOn <= 0.0) return c;
  float shadow = shadowAt((world - csRect.xy) / csRect.zw) * csOn * keep;
  if (shadow <= 0.0) return c;
  float snowy = smoothstep(csSnowLuma.x, csSnowLuma.y, dot(c, vec3(0.2126, 0.7152, 0.0722)));
  float k = shadow * csDepth * (1.0 + 0.6 * csNight) * mix(mix(1.0, csPhoto, imgK), 1.0, snowy);
  return c * mix(vec3(1.0), csShade, min(1.0, k));
}
#else
float lowSunAt(vec2 world) { return 1.0; }
vec3 castShadow(vec3 c, vec2 world, float imgK, float keep) { return c; }
#endif`;
