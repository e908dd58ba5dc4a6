// The colour of the sky in a direction, as shader text. The dome and the falling snow draw the same sky
// from the same uniforms. Colours are display values: nothing converts them afterwards.

/**
 * GLSL: `vec3 skyAir(vec3 dir)`, the sky without sun, stars and the shapes of clouds, and `vec3
 * skyGlowing(vec3 s, vec3 dir)`, which lays the glow of a low sun over it. Distant ground and water take their
 * colour from both, so that they are one with the sky behind them.
 */
export const SKY_AIR_GLSL = `
float skySunward(vec3 dir) {
  return dot(dir.xz, skySun.xz) * inversesqrt(max(dot(dir.xz, dir.xz) * dot(skySun.xz, skySun.xz), 1e-8));
}
vec3 skyAir(vec3 dir) {
  vec3 low = mix(skyLowA, skyLow, 0.5 + 0.5 * skySunward(dir));
  // The air thins out upward; a low sun reaches little more than what lies on the horizon.
  vec3 s = mix(skyTop, low, exp(-(3.0 + 4.0 * skyGlow) * max(dir.y, 0.0)));
  return mix(s, skyGrey, 0.85 * skyCover * skyCover);
}
vec3 skyGlowing(vec3 s, vec3 dir) {
  float near = max(dot(dir, skySun), 0.0);
  near *= near * near;
  near *= near;
  float side = max(skySunward(dir), 0.0);
  side *= side;
  float glow = skyGlow * (0.5 * near * near + 0.6 * side * side * exp(-7.0 * max(dir.y, 0.0)));
  // Light over light as on film: it never burns out to a colour of its own.
  return s + (1.0 - s) * min(skySunC * glow, 1.0);
}`;

/**
 * GLSL: `vec3 skyColor(vec3 dir)`, `dir` a unit vector, x east, y up, z south. `SKY_OCT` is the number
 * of octaves of its noise; 0 leaves out stars and the shapes of clouds.
 */
export const SKY_GLSL = `
#ifndef SKY_OCT
#define SKY_OCT 3
#endif
uniform vec3 haze;
uniform vec3 zenith;
uniform float skyK;
uniform vec3 skyTop;
uniform vec3 skyLow;
uniform vec3 skyLowA;
uniform vec3 skyGrey;
uniform vec3 skySun;
uniform vec3 skySunC;
uniform float skyGlow;
uniform float skyDisc;
uniform float skyStars;
uniform float skyStarLim;
uniform float skyCover;
uniform float skyThin;
uniform vec3 skyLit;
uniform vec3 skyDark;
uniform vec3 skyMoon;
uniform float skyMoonK;
uniform float skyMoonF;
uniform float skyPx;
uniform float skyTime;
uniform float skyNoise;
${SKY_AIR_GLSL}
float skyHash(vec2 p) { return fract(sin(dot(p, vec2(127.1, 311.7))) * 43758.5453); }
#if SKY_OCT > 0
float skyValue(vec2 p) {
  vec2 i = floor(p);
  vec2 f = fract(p);
  f = f * f * (3.0 - 2.0 * f);
  return mix(mix(skyHash(i), skyHash(i + vec2(1.0, 0.0)), f.x),
    mix(skyHash(i + vec2(0.0, 1.0)), skyHash(i + vec2(1.0, 1.0)), f.x), f.y);
}
float skyFractal(vec2 p) {
  float sum = 0.0;
  float amplitude = 0.5;
  for (int octave = 0; octave < SKY_OCT; octave++) {
    sum += amplitude * skyValue(p);
    p = p * 2.03 + 17.0;
    amplitude *= 0.5;
  }
  return sum;
}
vec3 skyStar(vec3 dir, float up) {
  float cells = 260.0 / (1.0 + up);
  vec2 sp = dir.xz * cells;
  vec2 cell = floor(sp);
  float h = skyHash(cell);
  if (h <= 0.975) return vec3(0.0);
  float b = (h - 0.975) * 40.0;
  b *= b * b;
  vec2 centre = vec2(skyHash(cell + 7.1), skyHash(cell + 3.3)) * 0.6 + 0.2;
  float r = max(1.1 * skyPx * cells, 0.05 + 0.08 * b);
  float core = 1.0 - smoothstep(0.25 * r, r, length(fract(sp) - centre));
  vec3 tint = mix(vec3(1.0, 0.86, 0.72), vec3(0.78, 0.86, 1.0), skyHash(cell + 1.7));
  // Moonlight and dusk take the faintest first.
  return tint * core * (0.15 + 1.2 * b) * smoothstep(skyStarLim - 0.15, skyStarLim, b)
    * skyStars * smoothstep(0.01, 0.08, dir.y);
}
/** Colour and density of the clouds: two fields that drift over a plane, which shrinks toward the horizon. */
vec4 skyCloud(vec3 dir, float up) {
  vec2 p = dir.xz / (up + 0.08) * 0.7;
  p.x *= 1.0 + 1.5 * skyThin;
  float fine = skyFractal(2.1 * p - vec2(0.012, 0.004) * skyTime);
  float cloud = skyFractal(0.8 * p + vec2(0.006, 0.0025) * skyTime) + 0.35 * (fine - 0.44);
  float from = mix(0.74, 0.16, skyCover);
  float density = smoothstep(from - 0.05, from + 0.16, cloud) * mix(0.95, 0.55, skyThin)
    * smoothstep(0.0, 0.1, dir.y);
  return vec4(mix(skyDark, skyLit, clamp((fine - 0.25) * 2.2, 0.0, 1.0)), density);
}
#endif
/** The disc is shaded as a ball that the sun lights, which gives its phase. */
vec3 skyMoonlit(vec3 s, vec3 dir, float cm, float see) {
  s += (1.0 - s) * vec3(0.70, 0.80, 1.0) * skyMoonF * see
    * (0.3 * exp(-3000.0 * (1.0 - cm)) + 0.12 * exp(-1000.0 * (1.0 - cm)));
  vec3 t = (dir - skyMoon * cm) / 0.016;
  float r2 = dot(t, t);
  if (r2 >= 1.0) return s;
  float lit = smoothstep(-0.04, 0.10, dot(t - skyMoon * sqrt(1.0 - r2), skySun));
  float mare = 0.92 + 0.08 * sin(4.0 * t.x + 2.0 * t.y + 1.0) * sin(3.5 * t.y - 3.0 * t.z);
  vec3 ball = mix(s + vec3(0.025, 0.03, 0.04), vec3(1.05, 1.04, 0.98) * mare, lit);
  return mix(s, ball, (1.0 - smoothstep(0.85, 1.0, r2)) * see);
}
vec3 skyColor(vec3 dir) {
  float up = max(dir.y, 0.0);
  vec3 base = mix(haze, zenith, smoothstep(0.0, 0.45, up));
  if (skyK <= 0.0) return base;
  vec3 s = skyAir(dir);
  float clear = 1.0;
#if SKY_OCT > 0
  if (skyNoise > 0.5 && dir.y > -0.02) {
    if (skyStars > 0.0) s += skyStar(dir, up);
    if (skyCover > 0.0) {
      vec4 cloud = skyCloud(dir, up);
      s = mix(s, cloud.rgb, cloud.a);
      clear = 1.0 - cloud.a;
    }
  }
#endif
  s = skyGlowing(s, dir);
  float above = smoothstep(-0.02, 0.01, dir.y);
  float c = dot(dir, skySun);
  if (skyDisc > 0.0 && c > 0.9) {
    float see = skyDisc * clear * (1.0 - 0.9 * skyCover) * above;
    s += (1.0 - s) * skySunC * see * (0.9 * pow(c, 1500.0) + 0.3 * pow(c, 80.0));
    s += (1.0 - s) * (0.4 + 0.6 * skySunC) * see * smoothstep(0.99993, 0.99997, c);
  }
  float cm = dot(dir, skyMoon);
  if (skyMoonK > 0.0 && cm > 0.9955 && dir.y > -0.02) {
    s = skyMoonlit(s, dir, cm, skyMoonK * clear * (1.0 - 0.85 * skyCover) * above);
  }
  // Eight bits a channel would show as bands in a dark sky.
  s += (fract(52.9829189 * fract(dot(gl_FragCoord.xy, vec2(0.06711056, 0.00583715)))) - 0.5) / 255.0;
  return mix(base, s, skyK);
}
`;
