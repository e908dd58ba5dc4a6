// The ground's own colour before any data, and its relief shading after. GLSL.
import { glslFloat as float } from '../../shading/colour.ts';
import { CONTOUR_GLSL } from '../../shading/contours.ts';
import { REGIONAL_SHADE, SKY_SHARE, SUN_SHARE, TINT_GLSL } from '../../shading/map-look.ts';
import { SHADOW_LIFT_GLSL } from '../../shading/shadow-lift.ts';

export const GROUND_COLOUR_GLSL = `${SHADOW_LIFT_GLSL}
${TINT_GLSL}
${CONTOUR_GLSL}
struct Ground {
  vec3 base;
  float shade; // the hillshade
  float yRaw; // luminance of the picture as it was taken
  float imgK; // share that is a picture
  float photo; // share that is lit as one: so is a tint that stands in for it
  float regional; // the map from far out
  vec2 wpos; // world x and z
  float wt; // weight of the winter palette
  float water;
  float ink; // of contour lines
};
float luma(vec3 c) { return dot(c, vec3(0.2126, 0.7152, 0.0722)); }
vec4 pictureAt(vec2 uv) {
  vec4 o = hasOrtho > 0.5 ? texture(ortho, orect.xy + uv * orect.zw) : vec4(0.0);
  if (omix >= 1.0) return o;
  // A first picture fades in by its share alone: mixed with black it would darken the ground on its way.
  vec4 before = hasOrthoP > 0.5 ? texture(orthoP, orectP.xy + uv * orectP.zw) : vec4(o.rgb, 0.0);
  return mix(before, o, omix);
}
/**
 * A summer picture as that ground looks under snow: open ground white, forest frosted, steep rock bare. Winter's own
 * pictures have none of summer's warm colours and stay as they were taken, as ice and lakes do.
 */
vec3 snowedIn(vec3 c, float heightM, vec3 n, float water) {
  float y = luma(c);
  float dark = 1.0 - min(y, 1.0);
  // Winter's forests are a little green as well.
  float warm = max(c.r - c.b, c.g - max(c.r, c.b) - 0.2 * dark * c.g) / max(max(c.r, c.g), 0.05);
  float summer = smoothstep(-0.05, 0.03, warm) * (1.0 - water);
  float high = smoothstep(1400.0, 2000.0, heightM);
  float light = mix(0.95 * smoothstep(-0.1, 0.75, y), 0.94 - 0.94 * dark * dark * dark, high);
  light = mix(light, 0.9 * y, high * (1.0 - smoothstep(0.6, 0.8, n.y)));
  // Lowlands are pale, but seldom white.
  light = mix(y, light, mix(0.4, 1.0, smoothstep(200.0, 800.0, heightM)));
  vec3 hue = mix(vec3(0.95, 1.0, 1.08), c / max(y, 0.05), 0.15 - 0.12 * high);
  return mix(c, light * hue, summer);
}
Ground groundAt(vec2 uv, vec3 n, float water) {
  Ground g;
  g.shade = max(dot(n, sunDir), 0.0) * ${float(SUN_SHARE)} + ${float(SKY_SHARE)};
  vec4 o = pictureAt(uv);
  g.yRaw = luma(o.rgb);
  o.rgb = linearToDisplay(shadowLift(o.rgb));
  if (winterOn > 0.0) o.rgb = snowedIn(o.rgb, heightM, n, water);
  g.imgK = o.a * orthoOpacity;
  g.photo = orthoOpacity * (1.0 - topoMix);
  // By the distance alone: nodes and the overview's relief lie side by side.
  g.regional = smoothstep(24.0, 64.0, topoMpp);
  g.wpos = rect.xy + vLocal;

  float hz = heightM;
  // The globe around the ranges knows no seasons: as it comes in sight, lowlands and seas take its colours.
  float winter = winterOn * mix(1.0, smoothstep(1000.0, 2000.0, hz), smoothstep(350.0, 800.0, topoMpp));
  vec3 tint = mix(summerTint(hz), winterTint(hz), winter);
  g.wt = winter * (1.0 - g.imgK);
  bool isTintSeen = topoMix > 0.0 || g.imgK < 0.999;
  bool mayReflect = skyK > 0.001 && g.regional < 0.999 && ovTerr < 0.5;
  g.water = isTintSeen || mayReflect ? water : 0.0;
  if (isTintSeen) tint = mix(tint, mix(WATER_SUMMER, WATER_WINTER, g.wt), g.water);

  float wh = fwidth(hz);
  float line = isTintSeen && ovTerr < 0.5 ? contourLines(hz, wh, topoMpp) : 0.0;
  // From far out it rings each valley, and the relief tells heights better.
  line *= mix(1.0, 0.35, g.regional);
  vec3 topo = tint * (1.0 - min(1.3 * line, 0.6));
  // Lines that a picture will cover would flash up before it.
  g.ink = min(line, 0.45) * (1.0 - g.photo);
  tint *= 1.0 - g.ink;
  g.base = mix(mix(tint, o.rgb, g.imgK), topo, topoMix);
  return g;
}
float slopeLight(Ground g) { return g.shade / max(${float(SUN_SHARE)} * sunDir.y + ${float(SKY_SHARE)}, 0.05); }
/** Strength of the relief, which steps back in pictures. */
float reliefStrength(Ground g) {
  return shadeMix * mix(1.0, mix(1.0, 0.4, g.photo), max(photoMix, 1.0 - topoMix));
}
float reliefAt(Ground g, float shadeK) {
  float winterShade = mix(1.0, slopeLight(g), 0.78);
  float regionalShade = mix(1.0, slopeLight(g), ${float(REGIONAL_SHADE)});
  float k = mix(1.0, mix(mix(g.shade, winterShade, g.wt * (1.0 - g.photo)), regionalShade, g.regional), shadeK);
  // A picture's own deep shadow is not darkened again.
  float photoK = max(photoMix, 1.0 - topoMix);
  return k < 1.0 ? mix(k, 1.0, g.imgK * photoK * (1.0 - smoothstep(0.01, 0.08, g.yRaw))) : k;
}`;
