// What the ground shader reads from a mesh's heights: normal, water, slope and aspect. GLSL.
//
// A lattice has hN + 1 samples a side, the first and last on its edges; positions `t` on it count
// texels, (column, row) from the north-west. Around it lie hPad samples of its neighbours on each side, without
// data where nothing is known. World x is east, z south.
import { glslFloat } from '../../shading/colour.ts';
import { RELIEF_GLSL } from '../../shading/map-look.ts';
import {
  SLOPE_BREAK_HI,
  SLOPE_BREAK_LO,
  SLOPE_CLIFF_DEG,
  SLOPE_CLIFF_RELIEF_M,
  SLOPE_INSET,
  slopeFootKGlsl,
  slopeGainGlsl,
} from '../../shading/slope.ts';

/** Reading one sample: as codes of a scene node, or as decimetres of the overview terrain. */
const SAMPLES = `#ifdef MERC_NODE
#define AROUND ivec2(hPad)
#define CODE_M hScale
float decoded(float code) { return (code - 1.0) * hScale + hOff; }
vec2 latticeAt(vec2 uv) { return clamp((hRect.xy + uv * hRect.zw) * hN, 0.0, hN); }
#else
#define AROUND ivec2(hFirst)
#define CODE_M 0.1
float decoded(float code) { return 0.1 * code; }
vec2 latticeAt(vec2 uv) { return uv * hN; }
#endif
uvec2 texelAt(ivec2 p) { return texelFetch(hmap, p, 0).rg; }
uvec2 sampleAt(ivec2 p) { return texelAt(p + AROUND); }
float decodeH(uint c, float fallback) { return c == 0u ? fallback : decoded(float(c)); }
/** A slope is worked out in codes, and turned into metres once. */
float codeOr(uint c, float fallback) { return c == 0u ? fallback : float(c); }
float bilinear(vec4 corners, vec2 f) {
  return mix(mix(corners.x, corners.y, f.x), mix(corners.z, corners.w, f.x), f.y);
}
/** The shore lies where the cover crosses one half, about a pixel wide. */
float shore(float cover) {
  float aa = clamp(0.5 * fwidth(cover), 0.005, 0.25);
  return smoothstep(0.5 - aa, 0.5 + aa, cover);
}
/**
 * A sample says yes or no for ground that is pixels wide from afar: over a disc of them the steps go. What is too
 * narrow to fill its part of the disc keeps its own cover.
 */
float roundedCover(vec2 t, float cover) {
  ivec2 p = ivec2(floor(t));
  vec2 sum = vec2(0.0);
  for (int j = -3; j <= 4; j++) {
    for (int i = -3; i <= 4; i++) {
      ivec2 at = p + ivec2(i, j);
      vec2 away = (vec2(at) - t) / 3.5;
      float weight = max(1.0 - dot(away, away), 0.0);
      sum += weight * weight * vec2(sampleAt(clamp(at, ivec2(0), ivec2(hN))).g, 1.0);
    }
  }
  float share = sum.x / sum.y;
  return mix(cover, share, smoothstep(0.26, 0.38, share));
}
${RELIEF_GLSL}
/** By the spacing that heights have so far away, not by the mesh's own: neighbours of two levels shade alike. */
float farGain() { return reliefGain(distance(cameraPosition, vCurved) / 190.0); }`;

/** One lookup of twelve samples gives the normal and the water. */
const NORMAL = `/** Metres as drawn, never exaggerated. Known once the normal is. */
float heightM;
vec3 normalWaterAt(out float water) {
  vec2 t = latticeAt(vUv);
  vec2 p0 = min(floor(t), hN - 1.0);
  vec2 f = t - p0;
  ivec2 p = ivec2(p0) + AROUND;
  uvec2 nw = texelAt(p), ne = texelAt(p + ivec2(1, 0));
  uvec2 sw = texelAt(p + ivec2(0, 1)), se = texelAt(p + ivec2(1, 1));
  uvec2 nw_n = texelAt(p + ivec2(0, -1)), ne_n = texelAt(p + ivec2(1, -1));
  uvec2 nw_w = texelAt(p + ivec2(-1, 0)), ne_e = texelAt(p + ivec2(2, 0));
  uvec2 sw_w = texelAt(p + ivec2(-1, 1)), se_e = texelAt(p + ivec2(2, 1));
  uvec2 sw_s = texelAt(p + ivec2(0, 2)), se_s = texelAt(p + ivec2(1, 2));
  vec4 h = vec4(nw.r, ne.r, sw.r, se.r);
  heightM = vRise + decoded(bilinear(h, f));
  // Where heights end, the ground goes on as steep as before.
  vec2 west = vec2(codeOr(nw_w.r, 2.0 * h.x - h.y), codeOr(sw_w.r, 2.0 * h.z - h.w));
  vec2 east = vec2(codeOr(ne_e.r, 2.0 * h.y - h.x), codeOr(se_e.r, 2.0 * h.w - h.z));
  vec2 north = vec2(codeOr(nw_n.r, 2.0 * h.x - h.z), codeOr(ne_n.r, 2.0 * h.y - h.w));
  vec2 south = vec2(codeOr(sw_s.r, 2.0 * h.z - h.x), codeOr(se_s.r, 2.0 * h.w - h.y));
  // Each corner's rise, over two samples.
  vec2 tilt = vec2(
    bilinear(vec4(west.x - h.y, h.x - east.x, west.y - h.w, h.z - east.y), f),
    bilinear(vec4(north - h.zw, h.xy - south), f)) * (CODE_M * farGain() / (2.0 * texelM));
  float cover = bilinear(vec4(nw.g, ne.g, sw.g, se.g), f);
  uint wet = nw.g + ne.g + sw.g + se.g;
  uint around = nw_n.g + ne_n.g + nw_w.g + ne_e.g + sw_w.g + se_e.g + sw_s.g + se_s.g;
  if (texelM.x > 40.0 && wet + around > 0u && wet + around < 12u) cover = roundedCover(t, cover);
  water = shore(cover);
  return normalize(vec3(tilt.x, 1.0, tilt.y));
}`;

/** The stencil's footprint follows the rules that the readouts follow too. */
const SLOPE = `/** Sets \`hole\` where a sample has no data. */
float Hb(vec2 t, inout bool hole) {
  vec2 p0 = floor(t);
  ivec2 p = ivec2(p0);
  uvec4 c = uvec4(sampleAt(p).r, sampleAt(p + ivec2(1, 0)).r,
    sampleAt(p + ivec2(0, 1)).r, sampleAt(p + ivec2(1, 1)).r);
  if (any(equal(c, uvec4(0u)))) hole = true;
  return bilinear(vec4(decodeH(c.x, 0.0), decodeH(c.y, 0.0), decodeH(c.z, 0.0), decodeH(c.w, 0.0)), t - p0);
}
struct Stencil {
  float share; // of the reach asked for
  vec2 rise; // metres a metre, east and south
  float highest;
  float lowest;
  float curvature; // metres that the middle lies off its neighbours
  bool hole;
};
/** Whether what lies beyond an edge near by is known, or there is none. */
bool isKnown(vec2 first, vec2 last) {
  if (min(first.x, first.y) >= 0.0 && max(last.x, last.y) <= hN) return true;
  ivec4 p = ivec4(floor(first), ceil(last));
  return sampleAt(p.xy).r > 0u && sampleAt(p.zy).r > 0u && sampleAt(p.xw).r > 0u && sampleAt(p.zw).r > 0u;
}
/** Over k texels to either side; where heights end, both ways no farther than to there. */
Stencil stencilAt(vec2 t, vec2 k, float middle) {
  vec2 first = max(t - k, ${SLOPE_INSET} - hPad), last = min(t + k, hN + hPad - ${SLOPE_INSET});
  float share = 1.0;
  if (!isKnown(first, last)) {
    vec2 room = max(min(t, hN - t), 0.5) / k;
    share = min(1.0, min(room.x, room.y));
    first = max(t - share * k, ${SLOPE_INSET});
    last = min(t + share * k, hN - ${SLOPE_INSET});
  }
  bool hole = false;
  float nw = Hb(first, hole), nn = Hb(vec2(t.x, first.y), hole), ne = Hb(vec2(last.x, first.y), hole);
  float ww = Hb(vec2(first.x, t.y), hole), ee = Hb(vec2(last.x, t.y), hole);
  float sw = Hb(vec2(first.x, last.y), hole), ss = Hb(vec2(t.x, last.y), hole), se = Hb(last, hole);
  vec2 spanM = 3.0 * max(last - first, 0.001) * texelM;
  return Stencil(
    share,
    vec2((ne + ee + se) - (nw + ww + sw), (sw + ss + se) - (nw + nn + ne)) / spanM,
    max(max(max(nw, nn), max(ne, ww)), max(max(middle, ee), max(max(sw, ss), se))),
    min(min(min(nw, nn), min(ne, ww)), min(min(middle, ee), min(min(sw, ss), se))),
    abs(0.5 * (ee + ww) - middle) + abs(0.5 * (ss + nn) - middle),
    hole);
}
float steepness(vec2 rise) { return degrees(atan(length(rise))); }
float facing(vec2 rise) {
  float az = rise == vec2(0.0) ? 0.0 : degrees(atan(-rise.x, rise.y));
  return az < 0.0 ? az + 360.0 : az;
}
#ifdef MERC_NODE
${slopeGainGlsl()}
/** Slope (-1 without data) and where it faces, in degrees. */
vec2 slopeAsp(vec2 uv) {
  vec2 t = min(latticeAt(uv), hN - ${SLOPE_INSET});
  bool hole = false;
  float middle = Hb(t, hole);
  Stencil near = stencilAt(t, slopeReach / texelM, middle);
  if (hole || near.hole) return vec2(-1.0, 0.0);
  float local = steepness(near.rise);
  float slope = local;
  vec2 rise = near.rise;
  if (slopeSkiReach > 0.0 && slopeSkiReach > slopeReach + 0.1) {
    // Smooth slopes are read over the length of a turn, breaks and cliffs where they are.
    Stencil ski = stencilAt(t, slopeSkiReach / texelM, middle);
    if (!ski.hole) {
      float atBreak = smoothstep(${glslFloat(SLOPE_BREAK_LO)}, ${glslFloat(SLOPE_BREAK_HI)}, ski.curvature);
      slope = mix(steepness(ski.rise), local, atBreak);
      rise = mix(ski.rise, near.rise, atBreak);
    }
    if (local >= ${glslFloat(SLOPE_CLIFF_DEG)} && near.highest - near.lowest > ${glslFloat(SLOPE_CLIFF_RELIEF_M)} && local > slope) {
      slope = local;
      rise = near.rise;
    }
  }
  return vec2(applySlopeGain(slope, slopeGainM(slopeReach * near.share)), facing(rise));
}
#else
${slopeFootKGlsl()}
vec2 slopeAsp(vec2 uv) {
  vec2 t = min(latticeAt(uv), hN - ${SLOPE_INSET});
  bool hole = false;
  float middle = Hb(t, hole);
  Stencil around = stencilAt(t, vec2(slopeFootK()), middle);
  if (hole || around.hole) return vec2(-1.0, 0.0);
  return vec2(steepness(around.rise), facing(around.rise));
}
#endif`;

export const HEIGHTS_GLSL = `${SAMPLES}
${NORMAL}
#ifdef SLOPES
${SLOPE}
#endif`;
