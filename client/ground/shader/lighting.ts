// Light of the hour on the ground, and how snow and water answer the sky. GLSL.
import { CAST_SHADOW_GLSL } from '../../shading/cast-shadow.ts';
import { SKY_AIR_GLSL } from '../../shading/sky-colour.ts';

export const LIGHTING_GLSL = `${CAST_SHADOW_GLSL}${SKY_AIR_GLSL}
/**
 * Roughly scattered light, after Oren and Nayar, by the cosines between the ground's normal, the light and the eye.
 */
float roughness(float toLight, float toEye, float between) {
  const float s2 = 0.3025;
  float high = max(max(toLight, toEye), 0.0);
  float turn = max(between - high * min(toLight, toEye), 0.0) / max(high, 0.08);
  return 1.0 - 0.5 * s2 / (s2 + 0.33) + 0.45 * s2 / (s2 + 0.09) * turn;
}
/** One facet in six of a grid on the ground may sparkle. */
float glitter(vec3 n, vec3 V) {
  vec3 H = normalize(sunDir + V);
  if (dot(H, n) <= 0.90) return 0.0;
  vec2 cell = floor(3.5 * vLocal);
  float r1 = fract(sin(dot(cell, vec2(127.1, 311.7))) * 43758.5453);
  float r2 = fract(sin(dot(cell, vec2(269.5, 183.3))) * 43758.5453);
  vec3 facet = normalize(n + vec3(0.36 * (r1 - 0.5), 0.0, 0.36 * (r2 - 0.5)));
  return r1 >= 0.84 ? smoothstep(0.965, 0.995, dot(H, facet)) : 0.0;
}
vec3 skyAndSnow(vec3 c, Ground g, Layers k, vec3 n, vec3 V, float dist, float dayLight, float shadeK, float matK) {
  float toLight = dot(n, sunDir);
  float toEye = dot(n, V);
  float ndotl = max(toLight, 0.0);
  float ndotv = max(toEye, 0.0);
  float shadowFace = (1.0 - ndotl) * (0.5 + 0.5 * clamp(n.y, 0.0, 1.0));
  vec3 skyFill = mix(skyTop, skyGrey, 0.65 * skyCover * skyCover);
  c += (0.85 * g.base + 0.04) * skyFill * shadowFace * 0.16 * matK * dayLight;
  c += g.base * mix(vec3(0.42, 0.46, 0.54), vec3(0.62, 0.68, 0.78), g.wt)
    * (1.0 - max(n.y, 0.0)) * shadowFace * 0.08 * matK * dayLight;

  float lum = luma(g.base);
  float chroma = max(max(g.base.r, g.base.g), g.base.b) - min(min(g.base.r, g.base.g), g.base.b);
  float albedo = smoothstep(0.54, 0.76, lum) * (1.0 - smoothstep(0.14, 0.28, chroma));
  float snow = clamp(max(max(g.wt * smoothstep(0.45, 0.70, lum), 0.75 * k.snowA), albedo), 0.0, 1.0)
    * (1.0 - g.water);
  if (snow <= 0.001) return c;
  c *= mix(1.0, clamp(roughness(toLight, toEye, dot(sunDir, V)), 0.85, 1.12), 0.55 * snow * matK * dayLight * shadeK);
  float grazing = (1.0 - ndotv) * (1.0 - ndotv);
  c += mix(skyLow, skyTop, 0.35) * (0.35 + 0.65 * dayLight) * 0.065 * grazing * grazing * snow * matK * (0.25 + 0.75 * ndotl);
  if (dist < 2200.0 && ndotl > 0.05 && dayLight > 0.05) {
    c += skySunC * glitter(n, V) * (1.0 - smoothstep(400.0, 2200.0, dist)) * snow * matK * dayLight * 0.55;
  }
  return c;
}
vec3 waterOver(vec3 c, Ground g, vec3 n, vec3 V, float dayLight, float snowA) {
  vec3 nW = normalize(mix(vec3(0.0, 1.0, 0.0), n, 0.35));
  float slant = 1.0 - clamp(dot(nW, V), 0.0, 1.0);
  float slant2 = slant * slant;
  float F = 0.02 + 0.98 * slant2 * slant2 * slant;
  vec3 r = reflect(-V, nW);
  vec3 sky = skyGlowing(skyAir(r), r);
  float glint = max(dot(nW, normalize(sunDir + V)), 0.0);
  for (int i = 0; i < 7; i++) glint *= glint; // to the 128th
  glint *= (1.0 - 0.85 * skyCover) * dayLight;
  float mask = g.water * skyK * (1.0 - g.regional) * (1.0 - ovTerr) * (1.0 - snowA) * (1.0 - 0.5 * topoMix);
  c = mix(c, sky, clamp(0.85 * F, 0.0, 0.85) * mask);
  return c + skySunC * glint * 0.65 * mask;
}
/** \`lit\` is what shadows of other mountains leave of the light. */
vec3 litBy(vec3 c, Ground g, Layers k, vec3 n, vec3 V, float dist, float shadeK, out float lit) {
  float keep = (1.0 - g.regional) * (1.0 - ovTerr);
  // A closed cover of clouds lets hardly any of the low sun's warmth through.
  float clear = 1.0 - 0.8 * skyK * skyCover * skyCover;
  c = goldenTone(c, n, keep * clear * lowSunAt(g.wpos), k.snowA);
  vec3 open = nightTone(c, keep, k.snowA);
  c = castShadow(open, g.wpos, g.photo, keep);
  lit = luma(c) / max(luma(open), 0.01);
  float dayLight = smoothstep(-0.10, 0.12, skySun.y);
  float matK = skyK * keep * (1.0 - 0.85 * topoMix) * (1.0 - 0.7 * k.snowA);
  if (matK > 0.001) c = skyAndSnow(c, g, k, n, V, dist, dayLight, shadeK, matK);
  if (g.water > 0.01 && skyK > 0.001 && g.regional < 0.999 && ovTerr < 0.5) {
    c = waterOver(c, g, n, V, dayLight, k.snowA);
  }
  return c;
}`;
