// How a panel's glass looks: the blurred map within its outline, bent at the rim, in the colours that its
// filter asks for, over the glass or the veil below. Colours are display values throughout, as browsers
// filter them. Points are CSS pixels, y downward.
import { OPS } from '../read/css-readers.ts';
import { COLUMNS } from './panel-rows.ts';

const perColumn = (line: (name: string, at: number) => string) => COLUMNS.map(line).join('\n');

export const PANEL_VERT = `
precision highp float;
precision highp int;
in vec3 position;
uniform highp sampler2D panels;
uniform vec2 css;
out vec2 at;
${perColumn((name) => `flat out vec4 ${name};`)}
void main() {
${perColumn((name, at) => `  ${name} = texelFetch(panels, ivec2(${at}, gl_InstanceID), 0);`)}
  // A pixel more on each side, for the soft edge.
  at = mix(rect.xy - 1.0, rect.zw + 1.0, position.xy);
  at = clamp(at, max(clip.xy, 0.0) - 1.0, min(clip.zw, css) + 1.0);
  gl_Position = vec4(at.x / css.x * 2.0 - 1.0, 1.0 - at.y / css.y * 2.0, 0.0, 1.0);
}`;

/** `vec3 coloured(vec3 colour, vec4 pair)`: two functions of a filter, as the Filter Effects standard has them. */
const COLOUR_GLSL = `
vec3 coloured(vec3 c, float code, float amount) {
  if (code == 0.0) return c;
  if (code == ${OPS.saturate}.0) {
    vec3 grey = vec3(dot(c, vec3(0.213, 0.715, 0.072)));
    return clamp(mix(grey, c, amount), 0.0, 1.0);
  }
  if (code == ${OPS.brightness}.0) return clamp(c * amount, 0.0, 1.0);
  if (code == ${OPS.contrast}.0) return clamp((c - 0.5) * amount + 0.5, 0.0, 1.0);
  float share = clamp(amount, 0.0, 1.0);
  if (code == ${OPS.grayscale}.0) return mix(c, vec3(dot(c, vec3(0.2126, 0.7152, 0.0722))), share);
  if (code == ${OPS.sepia}.0) {
    vec3 brown = vec3(
      dot(c, vec3(0.393, 0.769, 0.189)),
      dot(c, vec3(0.349, 0.686, 0.168)),
      dot(c, vec3(0.272, 0.534, 0.131))
    );
    return mix(c, min(brown, 1.0), share);
  }
  return mix(c, 1.0 - c, share);
}
vec3 filtered(vec3 c, vec4 first, vec4 second) {
  c = coloured(coloured(c, first.x, first.y), first.z, first.w);
  return coloured(coloured(c, second.x, second.y), second.z, second.w);
}`;

/** `float roundedAt(vec2 p, vec4 box, vec4 radii)`: the distance to a rounded box, negative inside. */
const ROUNDED_GLSL = `
float roundedAt(vec2 p, vec4 box, vec4 radii) {
  vec2 q = p - 0.5 * (box.xy + box.zw);
  vec2 side = q.x < 0.0 ? radii.xw : radii.yz;
  float r = q.y < 0.0 ? side.x : side.y;
  vec2 d = abs(q) - 0.5 * (box.zw - box.xy) + r;
  return length(max(d, 0.0)) + min(max(d.x, d.y), 0.0) - r;
}`;

export const PANEL_FRAG = `
precision highp float;
precision highp int;
uniform highp sampler2D panels;
uniform sampler2D t0;
uniform sampler2D t1;
uniform sampler2D t2;
uniform sampler2D t3;
uniform sampler2D t4;
uniform vec2 css;
uniform float dpr;
uniform float refractOn;
in vec2 at;
${perColumn((name) => `flat in vec4 ${name};`)}
out vec4 drawn;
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
  if (blur <= 0.01) return texture(t0, uv).rgb;
  if (blur < 3.0) return mix(texture(t0, uv).rgb, texture(t1, uv).rgb, blur / 3.0);
  if (blur < 6.0) return mix(texture(t1, uv).rgb, texture(t2, uv).rgb, (blur - 3.0) / 3.0);
  if (blur < 12.0) return mix(texture(t2, uv).rgb, texture(t3, uv).rgb, (blur - 6.0) / 6.0);
  if (blur >= 24.0) return texture(t4, uv).rgb;
  return mix(texture(t3, uv).rgb, texture(t4, uv).rgb, (blur - 12.0) / 12.0);
}

/** How far inside the panel the map is read, and whether this is the outermost rim, which mirrors it. */
vec2 bend(float depth, float strength, out bool isRim) {
  vec2 halfSize = 0.5 * (rect.zw - rect.xy);
  float corner = max(max(rad.x, rad.y), max(rad.z, rad.w));
  float bezel = max(6.0, min(min(0.75 * corner, 0.65 * halfSize.y), 20.0));
  isRim = false;
  if (depth <= 0.0 || depth >= bezel) return vec2(0.0);
  float rim = min(max(1.5, 0.07 * min(halfSize.x, halfSize.y)), 0.5 * bezel);
  isRim = depth < rim;
  vec2 outward = vec2(
    roundedAt(at + vec2(1.0, 0.0), rect, rad) - roundedAt(at - vec2(1.0, 0.0), rect, rad),
    roundedAt(at + vec2(0.0, 1.0), rect, rad) - roundedAt(at - vec2(0.0, 1.0), rect, rad)
  );
  if (dot(outward, outward) <= 1e-8) return vec2(0.0);
  float peak = 0.85 * (bezel - rim) / 1.5;
  float shift = isRim ? peak + 2.5 * (rim - depth) : peak * pow((bezel - depth) / (bezel - rim), 1.5);
  return -normalize(outward) * shift * strength;
}

void main() {
  if (any(lessThan(at, clip.xy)) || any(greaterThan(at, clip.zw))) discard;
  float edge = roundedAt(at, rect, rad);
  float coverage = clamp(0.5 - edge * dpr, 0.0, 1.0);
  int code = int(aPar.w + 0.5);
  int corners = code % 16;
  if (corners > 0) {
    float shape = shapeAt(at, corners, code / 16 % 2 == 1, code / 32);
    coverage = min(coverage, clamp(0.5 - shape * dpr, 0.0, 1.0));
  }
  if (coverage == 0.0) discard;

  vec2 offset = vec2(0.0);
  bool isRim = false;
  float strength = par.z * refractOn;
  if (strength > 0.0 && edge > -20.0) offset = bend(-edge, strength, isRim);

  bool isOver = aPar.y == 1.0 && roundedAt(at, aRect, aRad) < 0.0;
  float blur = isOver ? length(vec2(par.x, aPar.x)) : par.x;
  vec3 c = mapAt(at + offset, blur);
  if (isRim && par.w == 1.0) {
    c.g = mapAt(at + 1.04 * offset, blur).g;
    c.b = mapAt(at + 1.08 * offset, blur).b;
  }
  bool isNested = isOver && aPar.z == 1.0;
  if (isOver) c = mix(filtered(c, aOps0, aOps1), aBg.rgb, aBg.a);
  // Within other glass a browser gives this one only that glass' own colour to filter.
  if (isNested) c = mix(c, filtered(aBg.rgb, ops0, ops1), aBg.a);
  else c = filtered(c, ops0, ops1);
  drawn = vec4(mix(c, bg.rgb, bg.a), coverage * par.y);
}`;
