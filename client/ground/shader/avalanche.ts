// Avalanche risk from computed terrain near by, danger levels far away. GLSL, only with AVY.
import { avyRiskGlsl } from '../../shading/avy-classes.ts';
import { FADE_VUROR_S, LUT_ROWS, LUT_STEP_M, PATIENCE_S } from '../../shading/avy-far.ts';

/** Metres a CSS pixel over which far colours become a map of regions, with their borders. */
const AFAR_MPP = [100, 300] as const;
/** As wide as a border is drawn where pixels are wider, so that far out it does not cover its regions. */
const BORDER_M = 600;
const BORDER = [20, 24, 32].map((byte) => (byte / 255).toFixed(4)).join(', ');

export const AVALANCHE_GLSL = `${avyRiskGlsl()}
uvec4 bytesOf(vec4 texel) { return uvec4(floor(255.0 * texel + 0.5)); }
/** Texel i of a side of s lies at i / (s - 1). */
ivec2 nearestOf(vec2 uv, vec2 last) { return ivec2(min(floor(clamp(uv, 0.0, 1.0) * last + 0.5), last)); }
/** Degrees of slope over 40 m; -1 for no data and for rock walls. */
float avyMsaOf(uvec2 texel) {
  return texel.r == 0u || texel.r == 255u ? -1.0 : (float(texel.r) - 1.0) * 0.25;
}
/** Bits set in a byte: summed by pairs, fours and eights, as it runs up to 16 times a pixel. */
int avyPop8(uint mask) {
  mask -= (mask >> 1u) & 0x55u;
  mask = (mask & 0x33u) + ((mask >> 2u) & 0x33u);
  return int((mask + (mask >> 4u)) & 15u);
}
float avyAofOf(uint mask, uint critical, int count) {
  return count == 0 ? 0.0 : float(avyPop8(mask & critical)) / float(count);
}
/** 0 while what is missing may still come within a moment, else 1. */
float avyIsUnknown() {
  return step(max(avyChosen, hasAvy > 0.5 ? 0.0 : avyT0) + ${PATIENCE_S.toFixed(1)}, avyNow);
}
/** The steeper, the darker. */
vec4 avyNotRated(float deg) {
  float a = deg < 30.0 ? NOT_KNOWN_A : deg < 35.0 ? 0.68 : deg < 40.0 ? 0.76 : 0.84;
  return vec4(NOT_KNOWN, a * avyIsUnknown());
}
float avyFineWall(vec2 uv) {
  float m = avyDim.y;
  if (m < 1.0) return 0.0;
  ivec2 p = nearestOf(uv, vec2(m - 1.0)) + ivec2(0, int(avyDim.z));
  return (bytesOf(texelFetch(avyTer, p, 0)).r & 1u) > 0u ? 1.0 : 0.0;
}
/** Negative alpha where nothing was measured. */
vec4 avyAt(vec2 uv) {
  vec2 tuv = avyTerRect.xy + vUv * avyTerRect.zw;
  float last = avyDim.x - 1.0;
  vec2 tp = clamp(tuv, 0.0, 1.0) * last;
  uvec2 nearest = bytesOf(texelFetch(avyTer, nearestOf(tuv, vec2(last)), 0)).rg;
  if (nearest.r == 0u) return vec4(-1.0);

  vec2 regionLast = vec2(textureSize(avyReg, 0) - 1);
  uvec4 region = bytesOf(texelFetch(avyReg, nearestOf(avyRegRect.xy + uv * avyRegRect.zw, regionLast), 0));
  int column = int(region.r + 256u * region.g);
  ivec2 bulletins = textureSize(avyBul, 0);
  // Column 0 is for ground of no region that is known.
  if (column >= bulletins.x) column = 0;
  vec4 row = texelFetch(avyBul, ivec2(column, 0), 0);
  bool isRated = row.x > 0.0 && (int(row.w) & 128) == 0;
  if (avyMsaOf(nearest) < 0.0 || avyFineWall(tuv) > 0.5) return isRated ? vec4(0.0) : avyNotRated(90.0);

  // Blending what goes into the classes, not the classes, keeps their borders smooth.
  vec2 f = fract(tp);
  float weights[4];
  uint masks[4];
  int steep[4];
  float ws = 0.0;
  float msa = 0.0;
  for (int i = 0; i < 4; i++) {
    vec2 o = vec2(i & 1, i >> 1);
    uvec2 texel = bytesOf(texelFetch(avyTer, ivec2(min(floor(tp) + o, last)), 0)).rg;
    vec2 w = mix(1.0 - f, f, o);
    float slope = avyMsaOf(texel);
    weights[i] = slope < 0.0 ? 0.0 : w.x * w.y;
    masks[i] = texel.g;
    steep[i] = avyPop8(texel.g);
    ws += weights[i];
    msa += weights[i] * slope;
  }
  msa /= ws;
  if (!isRated) return avyNotRated(msa);

  float worst = -1e9;
  int flags = 0;
  for (int p = 0; p < bulletins.y; p++) {
    row = texelFetch(avyBul, ivec2(column, p), 0);
    if (row.x <= 0.0) break;
    uint critical = uint(row.z);
    int fl = int(row.w);
    float aof = 0.0;
    for (int i = 0; i < 4; i++) aof += weights[i] * avyAofOf(masks[i], critical, steep[i]);
    float dce = (fl & 2) > 0 ? row.y - heightM : heightM - row.y;
    float risk = avyLnRR(msa, row.x, dce, aof / ws);
    if (risk > worst) {
      worst = risk;
      flags = fl;
    }
  }
  vec4 c = avyColor(worst);
  vec2 window = gl_FragCoord.xy;
  // An estimate is hatched, half of every 12 CSS pixels.
  float period = 12.0 * max(uAvydpr, 1.0);
  if ((flags & 64) > 0 && mod(window.x - window.y, period) >= 0.5 * period) c.a *= 0.4;
  // Fine dark lines where risk is elevated and nobody can call for help.
  uint source = (region.b >> 4u) & 7u;
  bool hasNoSignal = source != 0u && source != 7u && (region.b & 3u) == 0u;
  if (worst >= 0.916291 && hasNoSignal && mod(window.x + window.y, 9.0 * uAvydpr) < 1.6 * uAvydpr) {
    return vec4(0.47, 0.0, 0.04, 0.95);
  }
  return c;
}
/** Column of the far colours for a point; 0 for ground outside of all regions. */
int avyFarColumn(vec2 uv) {
  vec2 size = avyFarDim.xy;
  uvec4 region = bytesOf(texelFetch(avyFar, ivec2(clamp(floor(uv * size), vec2(0.0), size - 1.0)), 0));
  int column = int(region.r + 256u * region.g);
  bool isOutside = any(lessThan(uv, vec2(0.0))) || any(greaterThanEqual(uv, vec2(1.0)));
  return isOutside || column >= int(avyFarDim.z) ? 0 : column;
}
/**
 * A border's strength at a pixel: half of the square around it is other regions' where the border runs through it. No
 * two of the places lie in one row or column, so that a border along these is no coarser than others.
 */
float avyBorderAt(vec2 uv, vec2 across, vec2 down, float widthPx, int column) {
  int others = 0;
  for (int i = 0; i < 16; i++) {
    vec2 place = vec2((float(i) + 0.5) / 16.0, fract(0.618034 * (float(i) + 0.5))) - 0.5;
    others += avyFarColumn(uv + widthPx * (place.x * across + place.y * down)) == column ? 0 : 1;
  }
  return clamp(1.0 - (0.5 - float(others) / 16.0) * widthPx, 0.0, 1.0);
}
vec4 avyFarColour(int column, float heightM) {
  float row = clamp(floor(heightM / ${LUT_STEP_M.toFixed(1)}), 0.0, ${(LUT_ROWS - 1).toFixed(1)});
  vec4 c = texelFetch(avyFar, ivec2(column, int(avyFarDim.y + row)), 0);
  if (c.a < 1.0) c.a *= avyIsUnknown(); // levels are opaque
  return c;
}
vec4 avyFarAt() {
  if (avyFarK.x < 0.5) return vec4(NOT_KNOWN, NOT_KNOWN_A * avyIsUnknown());
  vec2 uv = (vWorld.xz - avyFarRect.xy) / avyFarRect.zw;
  int column = avyFarColumn(uv);
  vec4 c = avyFarColour(column, heightM);
  float afar = smoothstep(${AFAR_MPP.map((mpp) => mpp.toFixed(1)).join(', ')}, topoMpp);
  if (afar > 0.0) {
    // A pixel as large as a valley wears the colours of all its heights.
    float reach = fwidth(heightM) / 3.0;
    c = (c + avyFarColour(column, heightM - reach) + avyFarColour(column, heightM + reach)) / 3.0;
    // Plains and sea are nobody's to rate, and the map ends in them.
    if (column == 0) c.a *= 1.0 - afar;
    // Over two of the regions' texels their steps go.
    vec2 regionM = avyFarRect.zw / avyFarDim.xy;
    float widthPx = 2.0 * max(1.0, max(regionM.x, regionM.y) / topoMpp);
    float border = avyBorderAt(uv, uAvydpr * dFdx(uv), uAvydpr * dFdy(uv), widthPx, column);
    c = mix(c, vec4(${BORDER}, 1.0), afar * border * min(1.0, ${BORDER_M.toFixed(1)} / topoMpp));
  }
  return c;
}
vec4 avyLayerAt(vec2 uv) {
  float dist = distance(cameraPosition, vCurved);
  float ready = hasAvy > 0.5 ? clamp((avyNow - avyT0) / ${FADE_VUROR_S.toFixed(4)}, 0.0, 1.0) : 0.0;
  float isFar = avyFarK.x * smoothstep(avyFarK.y, max(avyFarK.z, avyFarK.y + 1.0), dist);
  float farShare = max(isFar, 1.0 - ready);
  vec4 s = hasAvy > 0.5 && farShare < 0.999 ? avyAt(uv) : vec4(0.0);
  if (s.a < 0.0) farShare = 1.0;
  if (farShare < 0.001) return s;
  vec4 far = avyFarAt();
  float aS = s.a * (1.0 - farShare);
  float aF = far.a * farShare;
  float a = aS + aF;
  return a > 0.0 ? vec4((s.rgb * aS + far.rgb * aF) / a, a) : vec4(0.0);
}`;
