// How lines and dots on the ground are drawn: as wide on the screen at any distance, never sunk into
// the mesh under them, and hidden behind the hills in front of them.
import { CURVE_GLSL } from '../../geo/globe-bend.ts';

/** Metres, and metres a metre of distance, that ground in front of a line may rise without hiding it. */
export const RAY_BIAS: readonly [number, number] = [3, 0.004];

/**
 * GLSL: `vec3 towardEye(vec3 world)`. Along its own ray a point keeps its place on the screen and only
 * its depth changes, so that a line does not seem to float.
 */
const RAY_BIAS_GLSL = `uniform vec2 rayBias;
vec3 towardEye(vec3 world) {
  vec3 toEye = cameraPosition - world;
  float dist = length(toEye);
  vec3 ray = toEye / max(dist, 0.001);
  float shift = (rayBias.x + rayBias.y * dist) / max(abs(ray.y), 0.25);
  return world + ray * min(shift, 0.4 * dist);
}`;

/** GLSL: `vec4 project(vec3 world)`. The view turns offsets from the eye: whole world coordinates would tremble. */
export const PROJECT_GLSL = `${CURVE_GLSL}
${RAY_BIAS_GLSL}
vec4 project(vec3 world) {
  return projectionMatrix * vec4(mat3(viewMatrix) * (towardEye(world) - cameraPosition), 1.0);
}`;

const PLACE_GLSL = `${PROJECT_GLSL}
uniform float exag;
uniform float liftBase;
uniform float liftDist;
vec3 onGround(vec3 raw) {
  return vec3(raw.x, raw.y * exag, raw.z);
}
vec3 lifted(vec3 ground) {
  float dist = distance(cameraPosition, curveWorld(ground));
  return curveWorld(ground + vec3(0.0, liftBase + liftDist * dist, 0.0));
}`;

const LINE_VARYINGS = `varying float vSide;
varying vec3 vColor;
varying float vPattern;
varying float vAlongM;
varying float vDrawnPx;
varying float vFactor;
varying float vHalo;
varying vec3 vFromEye;
varying float vStartM;
/** Times the distance, the metres that a CSS pixel covers. */
varying float vPixelAngle;`;

export const LINE_VERT = `${PLACE_GLSL}
uniform vec2 res;
uniform float pr;
uniform float width;
/** Metres from which lines grow thinner, and where they have this share of their width. */
uniform vec3 thinOut;
attribute vec3 pPrev;
attribute vec3 pNext;
attribute float side;
attribute float poff;
attribute vec3 pcol;
attribute vec4 aux;
attribute vec3 pStart;
${LINE_VARYINGS}

/** Metres before the viewer where lines that run on behind are cut off, out of sight. */
const float CUT_M = 1.0;

/**
 * The direction on the screen, and the length in CSS pixels. Not divided by either w before, so that it
 * holds for a line that runs on behind the viewer.
 */
vec3 runPx(vec4 from, vec4 to) {
  vec2 run = 0.5 * res * (to.xy * from.w - from.xy * to.w);
  float size = length(run);
  float px = size / max(abs(from.w * to.w), 1e-6);
  return px > 1e-4 ? vec3(run / size, px) : vec3(0.0);
}
vec3 fromEye(vec3 raw) {
  return curveWorld(onGround(raw)) - cameraPosition;
}

void main() {
  vec4 here = project(lifted(onGround(position)));
  vec4 next = project(lifted(onGround(pNext)));
  vec4 prev = project(lifted(onGround(pPrev)));
  float thin = mix(1.0, thinOut.z, smoothstep(thinOut.x, thinOut.y, length(fromEye(position))));
  // Rails lie as far apart everywhere.
  float factor = aux.x * (abs(aux.y - 5.0) < 0.5 ? 1.0 : thin);
  // One device pixel more on each side, for the soft edge.
  float drawnPx = width * factor + 2.0 / max(pr, 0.5);
  vec3 before = runPx(prev, here);
  vec3 after = runPx(here, next);
  // Pieces shorter than the line is wide hardly turn it, or a track's jitter would make it bristle.
  float beforePx = min(before.z, drawnPx);
  float afterPx = min(after.z, drawnPx);
  vec2 dir = before.xy * beforePx + after.xy * afterPx;
  dir = length(dir) > 1e-4 ? normalize(dir) : vec2(1.0, 0.0);
  // In a bend both edges reach farther out, so that the pieces beside it keep their width.
  float bend = beforePx > afterPx ? dot(dir, before.xy) : dot(dir, after.xy);
  float most = 1.0 + 2.0 * pow(min(beforePx, afterPx) / drawnPx, 2.0);
  float reach = min(1.0 / max(bend, 0.01), most);
  // A strip that crossed the viewer's plane would open into a wedge.
  bool isPrevSeen = prev.w > CUT_M;
  float cutOff = 0.0;
  vec3 seen = position;
  if (here.w < CUT_M && isPrevSeen != (next.w > CUT_M)) {
    vec4 seenClip = isPrevSeen ? prev : next;
    seen = isPrevSeen ? pPrev : pNext;
    cutOff = (CUT_M - here.w) / (seenClip.w - here.w);
    here = mix(here, seenClip, cutOff);
  }
  here.xy += vec2(-dir.y, dir.x) * reach * (side * drawnPx + 2.0 * poff) / res * here.w;
  gl_Position = here;

  vFromEye = mix(fromEye(position), fromEye(seen), cutOff);
  vStartM = length(fromEye(pStart));
  vPixelAngle = 2.0 / (projectionMatrix[1][1] * max(res.y, 1.0));
  vSide = side * here.w;
  vColor = pcol;
  vFactor = factor;
  vPattern = aux.y;
  vAlongM = aux.z + cutOff * distance(position.xz, seen.xz) * (isPrevSeen ? -1.0 : 1.0);
  vHalo = aux.w;
  vDrawnPx = drawnPx;
}`;

export const LINE_FRAG = `uniform float pr;
uniform float width;
uniform vec3 color;
uniform float alpha;
uniform float usePcol;
uniform float baseW;
uniform float tickPad;
uniform vec3 haloColor;
uniform float fadeNear;
uniform float fadeFar;
${LINE_VARYINGS}

bool isPattern(float code) {
  return abs(vPattern - code) < 0.5;
}
/**
 * Fits the screen where the line begins. Elsewhere only doubled or halved: a length that followed the
 * distance would stretch and squeeze the pattern, the more the longer the line.
 */
float periodM(float periodPx) {
  return periodPx * vPixelAngle * vStartM * exp2(round(log2(length(vFromEye) / vStartM)));
}
float phase(float periodPx) {
  return fract(vAlongM / periodM(periodPx));
}
/** CSS pixels from the middle of the nearest tick. */
float tickPx(float periodPx) {
  return abs(phase(periodPx) - 0.5) * periodM(periodPx) / (vPixelAngle * length(vFromEye));
}
/** How much of a pixel lies inside an edge that is this many CSS pixels away. */
float inside(float px) {
  return clamp(px * max(pr, 0.5) + 0.5, 0.0, 1.0);
}

void main() {
  if (vFactor < 0.001) discard;
  // The strip is flat on the screen, not a road that narrows with distance.
  float px = abs(vSide * gl_FragCoord.w) * 0.5 * vDrawnPx;
  float halfPx = 0.5 * width * vFactor;
  float cover = inside(halfPx - px);

  if (isPattern(1.0) && phase(15.0) > 0.58) discard;
  if (isPattern(4.0) && phase(6.5) > 0.5) discard;
  if (isPattern(2.0) || isPattern(3.0)) {
    float ticksPx = isPattern(2.0) ? 16.0 : 8.0;
    float tick = inside(0.7 + tickPad - tickPx(ticksPx)) * inside(0.5 * baseW * vFactor + tickPad - px);
    cover = max(inside(0.75 + tickPad - px), tick);
  }
  if (isPattern(5.0)) {
    float sleeper = inside(0.5 + tickPad - tickPx(6.0)) * inside(3.0 + tickPad - px);
    cover = max(inside(0.62 + tickPad - abs(px - 2.35)), sleeper);
  }
  if (isPattern(6.0)) {
    if (phase(9.0) > 0.45) discard;
    cover *= 0.65;
  }

  float a = cover * (1.0 - smoothstep(fadeNear, fadeFar, length(vFromEye)));
  if (a < 0.004) discard;
  vec3 c = usePcol > 0.5 ? vColor : mix(color, haloColor, step(0.5, vHalo));
  if (usePcol > 0.5 && vPattern > 7.5) {
    float rimPx = halfPx - 1.05;
    if (isPattern(9.0) && px < rimPx && phase(6.5) > 0.5) discard;
    c = mix(c, vec3(0.96, 0.98, 1.0), 0.9 * inside(px - rimPx));
  }
  gl_FragColor = vec4(c, alpha * a);
}`;

export const DOT_VERT = `${PLACE_GLSL}
uniform float size;
uniform float pxRatio;
attribute float kind;
varying float vKind;
varying float vDistM;

void main() {
  vec3 world = lifted(onGround(position));
  vKind = kind;
  vDistM = distance(cameraPosition, world);
  gl_PointSize = size * pxRatio;
  gl_Position = project(world);
}`;

export const DOT_FRAG = `uniform float alpha;
uniform vec3 colorA;
uniform vec3 colorB;
uniform float fadeNear;
uniform float fadeFar;
varying float vKind;
varying float vDistM;

void main() {
  float r = length(2.0 * gl_PointCoord - 1.0);
  if (r > 1.0) discard;
  vec3 c = mix(vKind > 0.5 ? colorB : colorA, vec3(0.04, 0.07, 0.13), smoothstep(0.62, 0.70, r));
  float a = alpha * (1.0 - smoothstep(0.93, 1.0, r)) * (1.0 - smoothstep(fadeNear, fadeFar, vDistM));
  if (a < 0.004) discard;
  gl_FragColor = vec4(c, a);
}`;
