/** What a vertex shader of the ground hands to `TILE_FRAG`: GLSL, for either side. */
export const groundVaryings = (
  way: 'in' | 'out',
) => `${way} vec2 vUv; // from the mesh's north-west corner
${way} vec3 vWorld; // flat: x east, z south
${way} float vRise; // metres that the ground is drawn above its heights: at seams, and while it morphs
${way} vec2 vLocal; // metres from the corner, east and south
${way} vec3 vCurved; // as drawn, bent onto the globe
${way} float vInside; // metres to the border of the forecast's area, negative outside`;

/** For vertex shaders: distances run straight between vertices, and fragments have no sampler to spare. */
export const BORDER_GLSL = `uniform sampler2D borderTex;
uniform vec4 borderRect;
float insideForecast(vec2 world) {
  return textureLod(borderTex, (world - borderRect.xy) / borderRect.zw, 0.0).r;
}`;
