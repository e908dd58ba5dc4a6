// The last strokes: a reported square and how sure a position is, haze, the overview's edge. GLSL.
import { GLOBE_LIGHT_GLSL } from '../../shading/earth.ts';

export const FINISH_GLSL = `${GLOBE_LIGHT_GLSL}
/**
 * Metres a pixel covers of a length on the ground. Ground that is seen from its edge, as on a ridge, covers
 * hundreds in one, and would bear specks of any line near by.
 */
float seenM(float metres, float dist) {
  const float MOST_SLANT = 8.0;
  float across = length(vec2(dFdx(metres), dFdy(metres)));
  return clamp(across, 0.0001, MOST_SLANT * pixelRad * dist / uAvydpr);
}
/** In metres from the mesh's corner: world coordinates are too coarse for lines a few pixels wide. */
vec3 markedBy(vec3 c, float dist) {
  const vec3 AMBER = vec3(0.984, 0.749, 0.141);
  const vec3 BLUE = vec3(0.376, 0.647, 0.980);
  vec4 square = hlRect - rect.xyxy;
  vec2 e = min(vLocal - square.xy, square.zw - vLocal);
  float inside = min(e.x, e.y) >= 0.0 ? 1.0 : 0.0;
  c = mix(c, 0.72 * c, hlOn * hlDim * (1.0 - inside));
  c = mix(c, min(1.25 * c + 0.02, 1.0), hlOn * hlDim * inside);
  // Each axis in pixels of its own: the nearer edge changes at the corners, and a derivative of that bears specks.
  float edgePx = abs(min(e.x / seenM(vLocal.x, dist), e.y / seenM(vLocal.y, dist)));
  float halfPx = 1.3 * uAvydpr;
  float line = 1.0 - smoothstep(halfPx - 0.5, halfPx + 0.5, edgePx);
  // From far away it would only fray the pin on it.
  float sidePx = (square.z - square.x) / (pixelRad * dist);
  c = mix(c, AMBER, hlOn * line * max(hlDim, smoothstep(24.0, 34.0, sidePx)));
  if (hlGps.z <= 0.0) return c;
  vec2 dv = vLocal - (hlGps.xy - rect.xy);
  float r = length(dv);
  float rp = seenM(r, dist);
  float along = dv == vec2(0.0) ? 0.0 : atan(dv.y, dv.x) * hlGps.z;
  float dash = fract(along / 2.6) >= 0.5 ? 1.0 : 0.0;
  return mix(c, BLUE, hlOn * dash * (1.0 - smoothstep(0.5 * rp, 1.2 * rp, abs(r - hlGps.z))));
}
/** How sure a device is of its place, inside a rim one pixel wide. */
vec3 positionOver(vec3 c, float dist) {
  float r = length(vLocal - (mePos.xy - rect.xy));
  float pixelM = seenM(r, dist);
  float fill = 1.0 - smoothstep(mePos.z - 1.5 * pixelM, mePos.z, r);
  float rim = 1.0 - smoothstep(0.45 * pixelM, 1.5 * pixelM, abs(r - mePos.z));
  return mix(c, vec3(0.259, 0.522, 0.957), max(0.16 * fill, 0.5 * rim));
}
vec3 tinted(vec3 c, vec2 uv) {
  vec2 g = abs(fract(8.0 * uv) - 0.5);
  float grid = max(g.x, g.y) >= 0.47 ? 1.0 : 0.0;
  return mix(c, dbgTint.rgb, dbgTint.a * (0.55 + 0.45 * grid));
}
vec3 skyHorizonColor(vec3 d) {
  return mix(fogColor, skyGlowing(skyAir(d), d), skyK);
}
/** \`clear\` is the share that keeps out of the haze: hazy red would pass for the legend's darker one. */
vec3 aerialPerspective(vec3 c, float dist, float clear, vec3 air) {
  if (fogFar > 1e7) return c;
  float haze = smoothstep(fogNear, fogFar, dist);
  if (skyK <= 0.0) return mix(c, fogColor, haze);
  float thin = exp(-max(heightM, 0.0) / 2200.0);
  float day = smoothstep(-0.15, 0.08, skySun.y);
  float valleyAir = (1.0 - exp(-dist / 100000.0)) * 0.65 * thin * skyK * day;
  // The last of the loaded ground melts into the horizon, however high it is.
  float edge = smoothstep(0.86 * fogFar, fogFar, dist);
  float k = max(valleyAir, haze * thin * mix(0.35, 1.0, day));
  k = clamp(max(k * (1.0 - clear), edge), 0.0, 1.0);
  return mix(c, air, k);
}
#ifdef MERC_NODE
/** The outermost ground melts into what lies behind it: an overview, which shows between its samples, or the air. */
vec4 endedBy(vec3 c, vec3 air) {
  vec4 m = mix(vec4(1e9), vec4(vUv.y, 1.0 - vUv.x, 1.0 - vUv.y, vUv.x) * rect.wzwz, edgeOpen);
  float insideM = min(min(m.x, m.y), min(m.z, m.w));
  if (ovDrop > 0.0) return vec4(c, softEnd(insideM, 100.0 * topoMpp, 0.4));
  float land = softEnd(insideM, clamp(30.0 * topoMpp, 1000.0, 5000.0), 0.7);
  return vec4(mix(air, c, land), 1.0);
}
#endif
float overviewEdge() {
  if (ovTerr < 0.5) return 1.0;
  vec4 hole = vec4(vWorld.xz - ovHole.xy, ovHole.zw - vWorld.xz);
  if (min(min(hole.x, hole.y), min(hole.z, hole.w)) > 0.0) return 0.0;
  if (ovFeather <= 0.0) return 1.0;
  vec2 m = min(vWorld.xz - ovEdge.xy, ovEdge.xy + ovEdge.zw - vWorld.xz);
  return smoothstep(0.0, ovFeather, min(m.x, m.y));
}`;
