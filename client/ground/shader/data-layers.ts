// Snow, slope, aspect, land cover and danger over the ground, one at a time, and their crossfades. GLSL.
import { aspectGlsl, HALF_FLOAT_M, landcoverGlsl } from '../../shading/ramps.ts';
import { slopeGlsl } from '../../shading/slope.ts';
import { COVER_CASES, LAYER_TESTS_GLSL } from './layer-readers.ts';

export const DATA_LAYERS_GLSL = `${LAYER_TESTS_GLSL}
#ifdef SLOPES
${slopeGlsl()}
${aspectGlsl()}
/** Slope and aspect: read once, as below. */
vec2 slopeHere;
vec4 steepnessOf(int m) {
  vec4 unknown = m == LAYER_SLOPE ? vec4(NOT_KNOWN, NOT_KNOWN_A) : vec4(0.0);
#ifndef MERC_NODE
  // The overview's heights lie so far apart that whole faces would pass for gentle ground.
  if (m == LAYER_SLOPE) return unknown;
#endif
  vec4 c = m == LAYER_SLOPE ? slopeColor(slopeHere.x)
    : vec4(aspectColor(slopeHere.y), smoothstep(4.0, 7.0, slopeHere.x));
  return slopeHere.x >= 0.0 ? c : unknown;
}
#endif
#ifdef LANDCOVER
${landcoverGlsl()}
vec4 landcoverAt(vec2 uv) {
  if (hasLC < 0.5) return vec4(0.0);
  vec2 last = vec2(textureSize(lcTex, 0) - 1);
  return landcoverColor(texelFetch(lcTex, ivec2(clamp(floor(uv * last + 0.5), vec2(0.0), last)), 0).r);
}
#endif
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
/** What is known of the snow at a place: how deep it lies, or how much came and went. */
struct Snow {
  float metres;
  float seen; // share that has a colour
  float missing; // share without data
};
const Snow NO_SNOW = Snow(0.0, 0.0, 1.0);
/** The field of now; while it fades in, blended with the one before where both have data. */
Snow depthAt(vec2 uv) {
  if (hasA < 0.5) return NO_SNOW;
  float d = textureLod(fieldA, frectA.xy + uv * frectA.zw, 0.0).r;
#ifndef AVY
  if (fmix < 1.0 && hasAP > 0.5) {
    float before = textureLod(fieldAP, frectP.xy + uv * frectP.zw, 0.0).r;
    if (before >= 0.0 && d >= 0.0) d = mix(before, d, fmix);
  }
#endif
  return Snow(d, step(max(snowFloor - ${HALF_FLOAT_M}, 0.0), d), clamp(-d, 0.0, 1.0));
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
Snow changeAt(vec2 uv) {
  if (hasA < 0.5 || hasB < 0.5) return NO_SNOW;
  vec2 fa = frectA.xy + uv * frectA.zw;
  vec2 a = wholeDepthAt(fieldA, fa);
  vec2 b = wholeDepthAt(fieldB, fa);
  float change = a.y - b.y;
  float least = min(a.x, b.x);
#ifndef AVY
  if (fmix < 1.0 && hasAP > 0.5 && hasBP > 0.5) {
    vec2 fp = frectP.xy + uv * frectP.zw;
    vec2 ap = wholeDepthAt(fieldAP, fp);
    vec2 bp = wholeDepthAt(fieldBP, fp);
    if (min(least, min(ap.x, bp.x)) >= 0.0) change = mix(ap.y - bp.y, change, fmix);
  }
#endif
  return Snow(change, step(0.0, least), clamp(-least, 0.0, 1.0));
}
/** Slope, aspect and the like, with straight alpha. */
vec4 coverAt(int m, vec2 uv) {
${COVER_CASES}
  return vec4(0.0);
}
float insideOf(vec2 uv) {
  return all(greaterThanEqual(uv, vec2(0.0))) && all(lessThanEqual(uv, vec2(1.0))) ? 1.0 : 0.0;
}
// The day's snow from the one picture of the whole range: metres, and the share that has a colour.
#ifdef AVY
vec2 farChangeAt(vec2 uv) { return vec2(0.0); }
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
vec2 farChangeAt(vec2 uv) {
  if (ovPrec > 0.5) {
    vec2 a = precAt(ovTexPA, uv);
    vec2 b = precAt(ovTexB, uv);
    float change = a.x - b.x;
    return vec2(change, step(0.0099, abs(change)) * a.y * b.y * ovOnB);
  }
  vec4 s = textureLod(ovTex, uv, 0.0);
  vec4 b = textureLod(ovTexB, uv, 0.0);
  float da = ovDmax * s.r * s.r;
  float db = ovDmaxB * b.r * b.r;
  // The depths are coded in 255 steps of their square root: less than this is noise.
  float noise = max(0.005, 2.6 * 2.0 * sqrt(max(da, db) * max(ovDmax, ovDmaxB)) / 255.0);
  return vec2(da - db, step(noise, abs(da - db)) * s.a * b.a * ovOnB);
}
#endif
vec2 farDepthAt(vec2 uv) {
  vec4 s = texture(ovTex, uv);
  vec2 u1 = (vWorld.xz - ov1Rect.xy) / ov1Rect.zw;
  vec4 near = texture(ov1Tex, clamp(u1, 0.0, 1.0));
  s = mix(s, near, ov1On * insideOf(u1));
  float d = ovDmax * s.r * s.r;
  return vec2(d, step(snowFloor, d) * s.a);
}
/** Snow colours fade out toward the border of the forecast, and in with a mesh's first field. */
float forecastCover() {
  float come = hasAP > 0.5 ? 1.0 : fmix;
  return borderOn < 0.5 ? come : come * softEnd(vInside, 3000.0, 0.7);
}
/**
 * Where the node's own snow ends the overview's goes on, but for ground so near that it would be a blur. \`inside\` is
 * the share that lies within the forecast's border, \`fromAfar\` that of ground far enough.
 */
Snow continued(Snow own, float inside, float fromAfar, bool isChange) {
  own.seen *= inside;
  own.missing = max(1.0 - inside, own.missing);
#ifdef AVY
  if (isChange) return own;
#endif
  float share = ovOn * max(ovTile, fromAfar * min(1.0, 3.0 * own.missing));
  if (share <= 0.001 || (isChange && ovOnB <= 0.001)) return own;
  vec2 uv = (vWorld.xz - ovRect.xy) / ovRect.zw;
  vec2 far = (isChange ? farChangeAt(uv) : farDepthAt(uv)) * vec2(1.0, share * insideOf(uv));
  own.seen *= 1.0 - ovOn * ovTile;
  float seen = mix(far.y, 1.0, own.seen);
  own.metres = mix(far.x, own.metres, own.seen / max(seen, 0.0001));
  own.seen = seen;
  own.missing *= 1.0 - share;
  return own;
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
  float glow; // of the deepest new snow
  float unknown; // share that nobody knows the snow of
};
// What both layers show while one takes over from the other is read once.
Snow depthHere;
Snow changeHere;
void lay(int m, float share, float opacity, sampler2D ramp, vec2 range, vec2 uv, inout vec3 c, inout Layers k) {
  if (isSnow(m)) {
    Snow snow = depthHere;
    if (isChange(m)) snow = changeHere;
    float t = clamp((snow.metres - range.x) / (range.y - range.x), 0.0, 1.0);
    vec4 colour = textureLod(ramp, vec2(t, 0.5), 0.0) * vec4(1.0, 1.0, 1.0, snow.seen);
    float a = colour.a * opacity * share;
    c = mix(c, colour.rgb, a);
    k.ground *= 1.0 - a;
    k.snowA = mix(k.snowA, 1.0, a);
    k.glow += share * glowOf(m, colour.a);
    k.unknown += share * snow.missing;
  } else {
    vec4 cover = coverAt(m, uv);
    k.cover = laidOver(vec4(cover.rgb, cover.a * opacity * share), k.cover);
  }
}
vec3 layersOver(Ground g, vec2 uv, out Layers k) {
  vec3 c = g.base;
  k = Layers(0.0, c, vec4(0.0), 0.0, 0.0);
  bool isFading = prevMix > 0.0;
  float inside = forecastCover();
  float pixelM = max(topoMpp, min(length(dFdx(vWorld)), length(dFdy(vWorld))));
  float fromAfar = smoothstep(14.0, 32.0, pixelM);
  depthHere = changeHere = NO_SNOW;
  if (isDepth(layerMode) || (isFading && isDepth(prevMode))) depthHere = continued(depthAt(uv), inside, fromAfar, false);
  if (isChange(layerMode) || (isFading && isChange(prevMode))) changeHere = continued(changeAt(uv), inside, fromAfar, true);
#ifdef SLOPES
  slopeHere = slopeAsp(uv);
#endif
  if (isFading) lay(prevMode, prevMix, prevOpacity, cmapP, vrangeP, uv, c, k);
  lay(layerMode, 1.0 - prevMix, layerOpacity, cmap, vrange, uv, c, k);
  // All of the mixture takes the light, or the ground's share would wash out the colours in shade: their hue and
  // strength are what the legend is read by.
  float light = mix(1.0, lightOn(g), k.snowA * (1.0 - k.glow));
  c *= light;
  k.ground *= light;
  // Ground without a forecast must not pass for bare ground; lakes have none either.
  if (k.unknown > 0.0) {
    // Far out it would darken and brighten again with each day whose picture is on its way.
    float isKnown = mix(1.0, ovNone, ovTerr);
    // Well inside the forecast's area it is still to come, and on white ground a light dimming looks like no new snow.
    float toCome = borderOn * smoothstep(3000.0, 6000.0, vInside);
    float dim = mix(0.42, 0.56, toCome) * (1.0 - g.water) * k.unknown * isKnown;
    c = mix(c, NOT_KNOWN, dim);
    k.ground = mix(k.ground, NOT_KNOWN, dim);
  }
  return c;
}`;
