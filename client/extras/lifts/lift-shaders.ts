// How ropes, pylons and stations are drawn: true to scale near by, and from afar so high above the ground and so
// far apart that one still tells them.
import { PROJECT_GLSL } from '../../ground/draped/draped-shaders.ts';
import { glslFloat } from '../../shading/colour.ts';

/** Metres of distance over which pylons fade. */
const PYLON_FADE_M: readonly [number, number] = [5500, 9000];
/** Over which stations do; the star of a lift on a list 1.5 times as far out. */
const STATION_FADE = 'vec2(9000.0, 14000.0)';

/** What a rope is raised, lowered and moved by on the screen. `drawnRope` does the same. */
export const SCREEN_LIFT = {
  liftBaseM: 2,
  liftDist: 0.0015,
  liftPx: 9,
  sagPx: 2.2,
  sepPx: 2.4,
  /** Pixels count less from afar: their share falls to the last number between these distances. */
  ease: [3000, 15_000, 0.55],
} as const;

/**
 * Unpacked for the shader text: `pixelM` multiplies by 1 up to 3000 m, by 0.775 halfway at 9000 m,
 * and by 0.55 from 15000 m on.
 */
const [EASE_FROM, EASE_TO, EASE_SHARE] = SCREEN_LIFT.ease;

/**
 * `hang` adds only what the true shape lacks on the screen. With a 50 degree view 1000 pixels
 * high, a pixel covers about 0.93 m at 1000 m, so 9 pixels ask for 8.4 m and a height of 12 m
 * stays as it is; at 3000 m they ask for 25 m, and 13 m are added. Sag grows in the same way, and
 * ropes part only by what their true distance falls short of, an effect gone by 9000 m. The
 * distance is taken before anything is raised, so the lift doesn't feed back into itself.
 */
const HANG_GLSL = `${PROJECT_GLSL}
uniform vec2 res;
uniform float exag;
/** Metres that a CSS pixel covers at a distance. */
float pixelM(float dist) {
  float ease = mix(1.0, ${glslFloat(EASE_SHARE)}, smoothstep(${glslFloat(EASE_FROM)}, ${glslFloat(EASE_TO)}, dist));
  return 2.0 * dist / (projectionMatrix[1][1] * max(res.y, 1.0)) * ease;
}
/** hung: shares of the least height and sag, true sag and height; aside: the way to the side, true distance. */
vec3 hang(vec3 raw, vec4 hung, vec3 aside) {
  vec3 place = vec3(raw.x, raw.y * exag, raw.z);
  float dist = distance(cameraPosition, curveWorld(place));
  float px = pixelM(dist);
  float up = hung.x * max(0.0, ${glslFloat(SCREEN_LIFT.liftPx)} * px - hung.w)
    - hung.y * max(0.0, ${glslFloat(SCREEN_LIFT.sagPx)} * px - hung.z);
  place.y += up * exag + ${glslFloat(SCREEN_LIFT.liftBaseM)} + ${glslFloat(SCREEN_LIFT.liftDist)} * dist;
  float apart = ${glslFloat(SCREEN_LIFT.sepPx)} * px * (1.0 - smoothstep(4000.0, 9000.0, dist));
  place.xz += aside.xy * max(0.0, apart - aside.z);
  return curveWorld(place);
}`;

/**
 * Put into both rope shaders from here, since the two stages must declare the same names and
 * types. `vSidePx` is signed and includes the soft margin, `vHalfPx` leaves it out; the fragment
 * shader gets the edge from their difference.
 */
const ROPE_VARYINGS = `varying float vSidePx;
varying float vHalfPx;
varying vec3 vColor;
varying float vPylon;
varying float vDistM;`;

/**
 * Widens the rope on the screen. The neighbours are hung with their own values, so the direction
 * follows the rope as raised, not as stored; where both fall on one pixel position, a fixed
 * direction avoids normalising zero. The floor of 0.1 under `w` keeps the division finite for
 * points beside or behind the camera. Clip space is 2 wide, so half of `drawnPx` on each side
 * comes to `drawnPx / res`, and the factor `here.w` undoes the later perspective division. Width 2
 * at `pr` 2 draws 3 pixels: `vSidePx` runs to 1.5, `vHalfPx` is 1.
 */
export const ROPE_VERT = `${HANG_GLSL}
uniform float pr;
uniform float width;
attribute vec3 pPrev;
attribute vec3 pNext;
attribute vec4 hung;
attribute vec4 hungPrev;
attribute vec4 hungNext;
attribute vec3 aside;
attribute vec3 asidePrev;
attribute vec3 asideNext;
attribute float side;
attribute vec3 pcol;
attribute vec2 aw;
${ROPE_VARYINGS}

void main() {
  vec4 here = project(hang(position, hung, aside));
  vec4 prev = project(hang(pPrev, hungPrev, asidePrev));
  vec4 next = project(hang(pNext, hungNext, asideNext));
  vec2 run = res * (next.xy / max(next.w, 0.1) - prev.xy / max(prev.w, 0.1));
  vec2 dir = length(run) > 1e-4 ? normalize(run) : vec2(1.0, 0.0);
  // One device pixel more on each side, for the soft edge.
  float drawnPx = width * aw.x + 2.0 / max(pr, 0.5);
  here.xy += vec2(-dir.y, dir.x) * side * drawnPx / res * here.w;
  gl_Position = here;
  vSidePx = 0.5 * side * drawnPx;
  vHalfPx = 0.5 * width * aw.x;
  vColor = pcol;
  vPylon = aw.y;
  vDistM = distance(cameraPosition, curveWorld(vec3(position.x, position.y * exag, position.z)));
}`;

/**
 * Opacity is 0.5 right at the rope's edge and runs from full to nothing within one device pixel
 * across it. Pylons share the buffer with ropes, so their own fade multiplies the common one, and
 * whichever ends first hides them.
 */
export const ROPE_FRAG = `uniform float pr;
uniform vec3 color;
uniform float alpha;
uniform float usePcol;
uniform float fadeNear;
uniform float fadeFar;
${ROPE_VARYINGS}

void main() {
  float a = clamp((vHalfPx - abs(vSidePx)) * max(pr, 0.5) + 0.5, 0.0, 1.0);
  a *= 1.0 - smoothstep(fadeNear, fadeFar, vDistM);
  if (vPylon > 0.5) a *= 1.0 - smoothstep(${glslFloat(PYLON_FADE_M[0])}, ${glslFloat(PYLON_FADE_M[1])}, vDistM);
  if (a < 0.004) discard;
  gl_FragColor = vec4(usePcol > 0.5 ? vColor : color, alpha * a);
}`;

/**
 * `vSizePx` is in CSS pixels; the fragment shader needs it to turn the unit square of a point into
 * device pixels.
 */
const SIGN_VARYINGS = `varying float vKind;
varying vec3 vColor;
varying float vDistM;
varying float vSizePx;`;

/** Signs by number: 0 a valley station, 1 a mountain station, 2 the star of a lift on a list. */
export const STATION_VERT = `${HANG_GLSL}
uniform float pr;
attribute vec4 hung;
attribute float kind;
attribute vec3 pcol;
${SIGN_VARYINGS}

void main() {
  vKind = kind;
  vColor = pcol;
  vDistM = distance(cameraPosition, curveWorld(vec3(position.x, position.y * exag, position.z)));
  vSizePx = kind > 1.5 ? 18.0 : 9.0;
  gl_PointSize = vSizePx * pr;
  gl_Position = project(hang(position, hung, vec3(0.0)));
}`;

/**
 * Each shape gives a signed distance in units of half the point, so one formula softens all edges:
 * size 9 at `pr` 2 makes 9 device pixels a unit. The triangle's slanted sides are divided by
 * 2.016, the length of (1.75, 1), to make theirs a true distance too. The star is folded into half
 * of one of its five points, where a single straight edge is left to measure. The rim is the band
 * within 0.30 of the edge, here 2.7 device pixels, or 0.18 for the star.
 */
export const STATION_FRAG = `uniform float pr;
uniform float alpha;
uniform float fadeNear;
uniform float fadeFar;
${SIGN_VARYINGS}

float star(vec2 p) {
  float turn = 0.4 * 3.14159265;
  float angle = abs(mod(atan(p.x, p.y) + 0.5 * turn, turn) - 0.5 * turn);
  vec2 q = length(p) * vec2(sin(angle), cos(angle));
  // From a point of the star to the corner between it and the next.
  vec2 tip = vec2(0.0, 0.92);
  vec2 corner = 0.45 * 0.92 * vec2(sin(0.5 * turn), cos(0.5 * turn));
  vec2 edge = corner - tip;
  return dot(q - tip, normalize(vec2(-edge.y, edge.x)));
}
void main() {
  // Both from -1 to 1, y up. The distance to the edge is negative inside.
  vec2 p = vec2(2.0 * gl_PointCoord.x - 1.0, 1.0 - 2.0 * gl_PointCoord.y);
  float outside = max(abs(p.x), abs(p.y)) - 0.62;
  if (vKind > 0.5) outside = max(-0.62 - p.y, (p.y - 0.92 + 1.75 * abs(p.x)) / 2.016);
  if (vKind > 1.5) outside = star(p);
  float perPx = 0.5 * vSizePx * max(pr, 0.5);
  float a = clamp(0.5 - outside * perPx, 0.0, 1.0);
  a *= 1.0 - smoothstep(fadeNear, fadeFar, vDistM);
  vec2 fade = ${STATION_FADE} * (vKind > 1.5 ? 1.5 : 1.0);
  a *= 1.0 - smoothstep(fade.x, fade.y, vDistM);
  if (a < 0.004) discard;
  bool isStar = vKind > 1.5;
  float rim = clamp(0.5 + (outside + (isStar ? 0.18 : 0.30)) * perPx, 0.0, 1.0);
  vec3 rimColor = isStar ? vec3(0.20, 0.13, 0.02) : vec3(0.04, 0.07, 0.13);
  gl_FragColor = vec4(mix(vColor, rimColor, rim), alpha * a);
}`;
