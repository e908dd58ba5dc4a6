// Snow, slope, aspect, land cover and danger over the ground, one at a time, and their crossfades. GLSL.
import { aspectGlsl, landcoverGlsl } from '../../shading/ramps.ts';
import { slopeGlsl } from '../../shading/slope.ts';
import { COVER_CASES, FAR_SNOW_CASES, LAYER_TESTS_GLSL, SNOW_CASES } from './layer-readers.ts';

export const DATA_LAYERS_GLSL = `${LAYER_TESTS_GLSL}
const vec3 NOT_KNOWN = vec3(0.07, 0.08, 0.11);
#ifdef SLOPES
${slopeGlsl()}
${aspectGlsl()}
vec4 steepnessAt(int m) {
#ifndef MERC_NODE
  // The overview's heights lie so far apart that whole faces would pass for gentle ground.
  if (m == LAYER_SLOPE) return vec4(NOT_KNOWN, 0.6);
#endif
  vec2 ground = slopeAsp(vUv);
  vec4 c = m == LAYER_SLOPE ? slopeColor(ground.x)
    : vec4(aspectColor(ground.y), smoothstep(4.0, 7.0, ground.x));
  return ground.x >= 0.0 ? c : vec4(0.0);
}
#endif
#ifdef LANDCOVER
${landcoverGlsl()}
vec4 landcoverAt(vec2 fuv) {
  if (hasLC < 0.5) return vec4(0.0);
  vec2 last = vec2(textureSize(lcTex, 0) - 1);
  return landcoverColor(texelFetch(lcTex, ivec2(clamp(floor(fuv * last + 0.5), vec2(0.0), last)), 0).r);
}
#endif
vec4 rampAt(sampler2D ramp, vec2 range, float value) {
  float t = clamp((value - range.x) / (range.y - range.x), 0.0, 1.0);
  return textureLod(ramp, vec2(t, 0.5), 0.0);
}
/**
 * Light and shade on snow colours, 1 on level snow. Pictures bring much of it in their own brightness; that of
 * tints tells heights.
 */
float lightOn(Ground g) {
  const float SNOW = 0.8; // how bright pictures show snow on level ground
  float photo = g.imgK * (1.0 - topoMix);
  float relief = mix(1.0, slopeLight(g), shadeMix * mix(1.0, 0.5, photo));
  return mix(1.0, mix(1.0, luma(g.base) / SNOW, photo) * relief, 0.65);
}
/** Over a metre of new snow glows, and takes hardly any shade. */
float glowOf(int m, float alpha) { return m == LAYER_POWDER ? 0.95 * smoothstep(0.85, 1.0, alpha) : 0.0; }
/** The field of now; while it fades in, blended with the one before where both have data. */
float depthAt(vec2 fuv) {
  float d = textureLod(fieldA, frectA.xy + fuv * frectA.zw, 0.0).r;
#ifndef AVY
  if (fmix < 1.0 && hasAP > 0.5) {
    float before = textureLod(fieldAP, frectP.xy + fuv * frectP.zw, 0.0).r;
    if (before >= 0.0 && d >= 0.0) d = mix(before, d, fmix);
  }
#endif
  return d;
}
vec4 snowAt(sampler2D ramp, vec2 range, vec2 fuv) {
  float d = hasA > 0.5 ? depthAt(fuv) : -1.0;
  // Half floats lie up to half a millimetre below what they were made from.
  return d >= 0.0 && d >= snowFloor - 0.0005 ? rampAt(ramp, range, d) : vec4(0.0);
}
/**
 * A depth that leaves out texels without data. The filter would mix their -1 into it, and where only one of two days
 * is known yet, their difference would show snow that never fell. x is what the filter gives: negative in a hole.
 */
vec2 wholeDepthAt(sampler2D field, vec2 uv) {
  ivec2 last = textureSize(field, 0) - 1;
  vec2 p = uv * vec2(last + 1) - 0.5;
  ivec2 i = ivec2(floor(p));
  vec4 d = vec4(texelFetch(field, clamp(i, ivec2(0), last), 0).r,
    texelFetch(field, clamp(i + ivec2(1, 0), ivec2(0), last), 0).r,
    texelFetch(field, clamp(i + ivec2(0, 1), ivec2(0), last), 0).r,
    texelFetch(field, clamp(i + ivec2(1, 1), ivec2(0), last), 0).r);
  vec2 f = fract(p);
  vec4 weight = vec4(1.0 - f.x, f.x, 1.0 - f.x, f.x) * vec4(1.0 - f.y, 1.0 - f.y, f.y, f.y);
  vec4 known = weight * step(0.0, d);
  return vec2(dot(weight, d), dot(known, d) / max(dot(known, vec4(1.0)), 0.0001));
}
vec4 changeAt(sampler2D ramp, vec2 range, vec2 fuv) {
  if (hasA < 0.5 || hasB < 0.5) return vec4(0.0);
  vec2 fa = frectA.xy + fuv * frectA.zw;
  vec2 a = wholeDepthAt(fieldA, fa);
  vec2 b = wholeDepthAt(fieldB, fa);
  float change = a.y - b.y;
#ifndef AVY
  if (fmix < 1.0 && hasAP > 0.5 && hasBP > 0.5) {
    vec2 fp = frectP.xy + fuv * frectP.zw;
    vec2 ap = wholeDepthAt(fieldAP, fp);
    vec2 bp = wholeDepthAt(fieldBP, fp);
    if (min(min(a.x, b.x), min(ap.x, bp.x)) >= 0.0) change = mix(ap.y - bp.y, change, fmix);
  }
#endif
  return min(a.x, b.x) >= 0.0 ? rampAt(ramp, range, change) : vec4(0.0);
}
/** How much of a layer's snow is not there; a change takes two days. */
float missingAt(int m, vec2 fuv) {
  if (hasA < 0.5) return 1.0;
  float d = depthAt(fuv);
  if (isChange(m)) d = hasB > 0.5 ? min(d, textureLod(fieldB, frectA.xy + fuv * frectA.zw, 0.0).r) : -1.0;
  return clamp(-d, 0.0, 1.0);
}
/** Straight alpha. Every pixel of a draw takes the same way through here. */
vec4 layerAt(int m, sampler2D ramp, vec2 range, vec2 fuv) {
  ${SNOW_CASES}
${COVER_CASES}
  return vec4(0.0);
}
float insideOf(vec2 uv) {
  return all(greaterThanEqual(uv, vec2(0.0))) && all(lessThanEqual(uv, vec2(1.0))) ? 1.0 : 0.0;
}
#ifdef AVY
vec4 overviewChangeAt(vec2 uv, vec2 range, sampler2D ramp) { return vec4(0.0); }
#else
/** Depth in metres from whole centimetres in two bytes, and how much of it has data. */
vec2 precAt(sampler2D tex, vec2 uv) {
  ivec2 size = textureSize(tex, 0);
  vec2 p = uv * vec2(size) - 0.5;
  vec2 i = floor(p);
  vec2 f = p - i;
  vec2 sum = vec2(0.0);
  for (int k = 0; k < 4; k++) {
    ivec2 o = ivec2(k & 1, k >> 1);
    vec4 c = texelFetch(tex, clamp(ivec2(i) + o, ivec2(0), size - 1), 0);
    vec2 bytes = floor(255.0 * c.rg + 0.5);
    vec2 w2 = mix(1.0 - f, f, vec2(o));
    float w = w2.x * w2.y * c.a;
    sum += vec2(w * (bytes.x * 256.0 + bytes.y) * 0.01, w);
  }
  return vec2(sum.y > 0.0001 ? sum.x / sum.y : 0.0, sum.y);
}
vec4 overviewChangeAt(vec2 uv, vec2 range, sampler2D ramp) {
  if (ovPrec > 0.5) {
    vec2 a = precAt(ovTexPA, uv);
    vec2 b = precAt(ovTexB, uv);
    float change = a.x - b.x;
    return abs(change) < 0.0099 ? vec4(0.0) : rampAt(ramp, range, change) * vec4(1.0, 1.0, 1.0, a.y * b.y * ovOnB);
  }
  vec4 s = textureLod(ovTex, uv, 0.0);
  vec4 b = textureLod(ovTexB, uv, 0.0);
  float da = ovDmax * s.r * s.r;
  float db = ovDmaxB * b.r * b.r;
  // The depths are coded in 255 steps of their square root: less than this is noise.
  float noise = max(0.005, 2.6 * 2.0 * sqrt(max(da, db) * max(ovDmax, ovDmaxB)) / 255.0);
  return abs(da - db) < noise ? vec4(0.0) : rampAt(ramp, range, da - db) * vec4(1.0, 1.0, 1.0, s.a * b.a * ovOnB);
}
#endif
vec4 overviewDepthAt(vec2 world, vec2 uv, vec2 range, sampler2D ramp) {
  vec4 s = texture(ovTex, uv);
  vec2 u1 = (world - ov1Rect.xy) / ov1Rect.zw;
  vec4 near = texture(ov1Tex, clamp(u1, 0.0, 1.0));
  s = mix(s, near, ov1On * insideOf(u1));
  float d = ovDmax * s.r * s.r;
  vec4 c = rampAt(ramp, range, d);
  c.a *= d < snowFloor ? 0.0 : s.a;
  return c;
}
vec4 overviewSnowAt(int m, vec2 world, vec2 uv, vec2 range, sampler2D ramp) {
  ${FAR_SNOW_CASES}
  return vec4(0.0);
}
/** The day's snow from the one picture of the whole range. */
vec4 overviewAt(vec2 world, vec2 range, sampler2D ramp, int m) {
  vec2 uv = (world - ovRect.xy) / ovRect.zw;
  return overviewSnowAt(m, world, uv, range, ramp) * vec4(1.0, 1.0, 1.0, insideOf(uv));
}
/** Snow colours fade out toward the border of the forecast, and in with a mesh's first field. */
float forecastCover() {
  float come = hasAP > 0.5 ? 1.0 : fmix;
  return borderOn < 0.5 ? come : come * softEnd(vInside, 3000.0, 0.7);
}
/** Whether the overview's picture has a layer. */
bool isInOverview(int m) {
#ifdef AVY
  return isSnow(m) && !isChange(m);
#else
  return isSnow(m) && (!isChange(m) || ovOnB > 0.001);
#endif
}
/** Both with straight alpha. */
vec4 laidOver(vec4 top, vec4 below) {
  float a = mix(below.a, 1.0, top.a);
  return vec4(a > 0.0 ? mix(below.rgb * below.a, top.rgb, top.a) / a : top.rgb, a);
}
struct Layers {
  float snowA; // share of snow colours
  vec3 ground; // what the colour owes to all else
  vec4 cover; // what lies over the lit ground, with straight alpha
};
vec3 layersOver(Ground g, vec2 uv, out Layers k) {
  vec3 c = g.base;
  k.ground = c;
  vec2 fuv = frect.xy + uv * frect.zw;
  float arriving = 1.0 - prevMix;
  vec4 lay = layerAt(layerMode, cmap, vrange, fuv);
  float cover = forecastCover();
  if (isSnow(layerMode)) lay.a *= cover;
  // Where the node's own snow ends the overview's goes on, but for ground so near that it would be a blur.
  float missing = max(1.0 - cover, missingAt(layerMode, fuv));
  float pixelM = max(topoMpp, min(length(dFdx(vWorld)), length(dFdy(vWorld))));
  float beyond = min(1.0, 3.0 * missing) * smoothstep(14.0, 32.0, pixelM);
  float ovThere = ovOn * max(ovTile, beyond);
  float ovK = isInOverview(layerMode) ? ovThere : 0.0;
  vec4 ovl = ovK > 0.001 ? overviewAt(vWorld.xz, vrange, cmap, layerMode) : vec4(0.0);
  float ovA = ovl.a * layerOpacity * ovK * arriving;
  float layA = lay.a * layerOpacity * arriving * (1.0 - (isInOverview(layerMode) ? ovOn * ovTile : 0.0));
  float unknown = isSnow(layerMode) ? arriving * (1.0 - ovK) : 0.0;
  k.cover = vec4(lay.rgb, isSnow(layerMode) ? 0.0 : layA);
  layA = isSnow(layerMode) ? layA : 0.0;
  k.snowA = ovA + layA;
  float glow = arriving * glowOf(layerMode, max(lay.a, ovl.a));
  if (prevMix > 0.0) {
    vec4 lp = layerAt(prevMode, cmapP, vrangeP, fuv);
    if (isSnow(prevMode)) lp.a *= cover;
    float ovP = isInOverview(prevMode) ? ovThere : 0.0;
    if (ovP > 0.001) {
      lp.a *= 1.0 - ovOn * ovTile;
      lp = laidOver(lp, overviewAt(vWorld.xz, vrangeP, cmapP, prevMode) * vec4(1.0, 1.0, 1.0, ovP));
    }
    float pA = lp.a * prevOpacity * prevMix;
    if (isSnow(prevMode)) {
      c = mix(c, lp.rgb, pA);
      k.ground *= 1.0 - pA;
      k.snowA += pA;
      glow += prevMix * glowOf(prevMode, lp.a);
      unknown += prevMix * (1.0 - ovP);
    } else k.cover = laidOver(k.cover, vec4(lp.rgb, pA));
  }
  c = mix(mix(c, ovl.rgb, ovA), lay.rgb, layA);
  k.ground *= (1.0 - ovA) * (1.0 - layA);
  k.snowA = min(k.snowA, 1.0);
  // All of the mixture takes the light, or the ground's share would wash out the colours in shade: their hue and
  // strength are what the legend is read by.
  float light = mix(1.0, lightOn(g), k.snowA * (1.0 - glow));
  c *= light;
  k.ground *= light;
  // Ground without a forecast must not pass for bare ground; lakes have none either.
  if (unknown > 0.0) {
    // Far out it would darken and brighten again with each day whose picture is on its way.
    float isKnown = mix(1.0, ovNone, ovTerr);
    // Well inside the forecast's area it is still to come, and on white ground a light dimming looks like no new snow.
    float toCome = borderOn * smoothstep(3000.0, 6000.0, vInside);
    float dim = mix(0.42, 0.56, toCome) * missing * (1.0 - g.water) * unknown * isKnown;
    c = mix(c, NOT_KNOWN, dim);
    k.ground = mix(k.ground, NOT_KNOWN, dim);
  }
  return c;
}`;
