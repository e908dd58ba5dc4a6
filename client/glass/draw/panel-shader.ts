// How a panel's glass looks: the blurred map within its outline, bent at the rim, in the colours that its
// filter asks for, over the glass or the veil below. Colours are display values throughout, as browsers
// filter them. Points are CSS pixels, y downward.
import { LEVEL_SIGMA } from './blur-pyramid.ts';
import { COLUMNS } from './panel-rows.ts';

/** A number needs its point there. */
const glsl = (value: number) => value.toFixed(4);
const perColumn = (line: (name: string, at: number) => string) => COLUMNS.map(line).join('\n');

export const PANEL_VERT = `
precision highp float;
precision highp int;
in vec3 position;
uniform highp sampler2D panels;
uniform vec2 css;
out vec2 at;
flat out vec2 bezel;
${perColumn((name) => `flat out vec4 ${name};`)}
void main() {
${perColumn((name, at) => `  ${name} = texelFetch(panels, ivec2(${at}, gl_InstanceID), 0);`)}
  vec2 halfSize = 0.5 * (rect.zw - rect.xy);
  float corner = max(max(rad.x, rad.y), max(rad.z, rad.w));
  bezel.x = max(6.0, min(min(0.75 * corner, 0.65 * halfSize.y), 20.0));
  bezel.y = min(max(1.5, 0.07 * min(halfSize.x, halfSize.y)), 0.5 * bezel.x);
  // A pixel more on each side, for the soft edge.
  at = mix(rect.xy - 1.0, rect.zw + 1.0, position.xy);
  at = clamp(at, max(clip.xy, 0.0) - 1.0, min(clip.zw, css) + 1.0);
  gl_Position = vec4(at.x / css.x * 2.0 - 1.0, 1.0 - at.y / css.y * 2.0, 0.0, 1.0);
}`;

/** Software renderers run what stands behind an `if` in any case, and only skip loops. */
const WHEN_GLSL = '#define WHEN(condition) for (bool once = condition; once; once = false)';

/** `vec3 filtered(vec3 colour, vec4 first, vec4 second)`: the steps of a filter's colour functions. */
const COLOUR_GLSL = `
vec3 stepped(vec3 c, vec4 by) {
  float grey = dot(c, vec3(0.213, 0.715, 0.072));
  float brown = dot(c, vec3(0.393, 0.769, 0.189));
  vec3 added = by.w * brown * vec3(1.0, 0.89, 0.692) + (by.y * grey + by.z);
  return clamp(by.x * c + added, 0.0, 1.0);
}
vec3 filtered(vec3 c, vec4 first, vec4 second) {
  return stepped(stepped(c, first), second);
}`;

/**
 * `vec3 cornerOf(vec2 p, vec4 box, vec4 radii)`: how far a point of a rounded box lies beyond the middle of the
 * nearest corner's arc, and the arc's radius. `float outside(vec3 corner)`: its distance to the box, negative inside.
 */
const ROUNDED_GLSL = `
vec3 cornerOf(vec2 p, vec4 box, vec4 radii) {
  vec2 q = p - 0.5 * (box.xy + box.zw);
  vec2 side = q.x < 0.0 ? radii.xw : radii.yz;
  float r = q.y < 0.0 ? side.x : side.y;
  return vec3(abs(q) - 0.5 * (box.zw - box.xy) + r, r);
}
float outside(vec3 corner) {
  return length(max(corner.xy, 0.0)) + min(max(corner.x, corner.y), 0.0) - corner.z;
}`;

/** A level counts from the blur of the one before it to that of the one after. */
const LEVEL_GLSL = LEVEL_SIGMA.map((sigma, level) => {
  const below = LEVEL_SIGMA[level - 1];
  const above = LEVEL_SIGMA[level + 1];
  const rise = below === undefined ? '1.0' : `(blur - ${glsl(below)}) / ${glsl(sigma - below)}`;
  const fall = above === undefined ? '1.0' : `(${glsl(above)} - blur) / ${glsl(above - sigma)}`;
  return `  float w${level} = clamp(min(${rise}, ${fall}), 0.0, 1.0);
  WHEN(w${level} > 0.0) c += w${level} * textureLod(t${level}, uv, 0.0).rgb;`;
}).join('\n');

export const PANEL_FRAG = `
precision highp float;
precision highp int;
uniform highp sampler2D panels;
${LEVEL_SIGMA.map((_, level) => `uniform sampler2D t${level};`).join('\n')}
uniform vec2 css;
uniform float dpr;
uniform float refractOn;
in vec2 at;
flat in vec2 bezel;
${perColumn((name) => `flat in vec4 ${name};`)}
out vec4 drawn;
${WHEN_GLSL}
${COLOUR_GLSL}
${ROUNDED_GLSL}

vec2 cornerAt(int corner, int row) {
  vec4 two = texelFetch(panels, ivec2(${COLUMNS.length} + corner / 2, row), 0);
  return corner % 2 == 0 ? two.xy : two.zw;
}

/** The distance to the panel's own shape. */
float shapeAt(vec2 p, int corners, bool isEvenOdd, int row) {
  float nearest = 1e9;
  int crossings = 0;
  int winding = 0;
  vec2 a = cornerAt(corners - 1, row);
  for (int i = 0; i < corners; i++) {
    vec2 b = cornerAt(i, row);
    vec2 edge = b - a;
    vec2 along = p - a;
    nearest = min(nearest, length(along - edge * clamp(dot(along, edge) / max(dot(edge, edge), 1e-9), 0.0, 1.0)));
    if ((a.y > p.y) != (b.y > p.y) && p.x < a.x + edge.x * (p.y - a.y) / edge.y) {
      crossings++;
      winding += b.y > a.y ? 1 : -1;
    }
    a = b;
  }
  bool isInside = isEvenOdd ? crossings % 2 == 1 : winding != 0;
  return isInside ? -nearest : nearest;
}

/** The map, blurred by so many pixels: between the two levels that lie next to it. */
vec3 mapAt(vec2 p, float blur) {
  vec2 uv = vec2(p.x / css.x, 1.0 - p.y / css.y);
  vec3 c = vec3(0.0);
${LEVEL_GLSL}
  return c;
}

/** How far from here the map is read, at a depth within the bezel. The outermost rim mirrors it. */
vec2 bend(float depth, vec3 corner, bool isRim) {
  // On the diagonal of a sharp corner, one side gives way to the other within a pixel.
  vec2 outward = max(corner.xy - min(max(corner.x, corner.y) - 1.0, 0.0), 0.0);
  float peak = 0.85 * (bezel.x - bezel.y) / 1.5;
  float rise = (bezel.x - depth) / (bezel.x - bezel.y);
  float shift = isRim ? peak + 2.5 * (bezel.y - depth) : peak * rise * sqrt(rise);
  return sign(0.5 * (rect.xy + rect.zw) - at) * normalize(outward) * shift;
}

void main() {
  vec3 corner = cornerOf(at, rect, rad);
  float edge = outside(corner);
  float coverage = clamp(0.5 - edge * dpr, 0.0, 1.0);
  if (any(lessThan(at, clip.xy)) || any(greaterThan(at, clip.zw))) coverage = 0.0;
  int code = int(aPar.w + 0.5);
  WHEN(code % 16 > 0) {
    float shape = shapeAt(at, code % 16, code / 16 % 2 == 1, code / 32);
    coverage = min(coverage, clamp(0.5 - shape * dpr, 0.0, 1.0));
  }
  if (coverage == 0.0) discard;

  vec2 offset = vec2(0.0);
  float strength = par.z * refractOn;
  bool isBent = strength > 0.0 && edge < 0.0 && edge > -bezel.x;
  bool isRim = isBent && edge > -bezel.y;
  WHEN(isBent) offset = strength * bend(-edge, corner, isRim);

  bool isOver = aPar.y == 1.0 && outside(cornerOf(at, aRect, aRad)) < 0.0;
  float blur = isOver ? length(vec2(par.x, aPar.x)) : par.x;
  vec3 c = mapAt(at + offset, blur);
  WHEN(isRim && par.w == 1.0) {
    c.g = mapAt(at + 1.04 * offset, blur).g;
    c.b = mapAt(at + 1.08 * offset, blur).b;
  }
  WHEN(isOver) c = mix(filtered(c, aOps0, aOps1), aBg.rgb, aBg.a);
  // Within other glass a browser gives this one only that glass' own colour to filter.
  bool isNested = isOver && aPar.z == 1.0;
  vec3 own = filtered(isNested ? aBg.rgb : c, ops0, ops1);
  c = isNested ? mix(c, own, aBg.a) : own;
  drawn = vec4(mix(c, bg.rgb, bg.a), coverage * par.y);
}`;
