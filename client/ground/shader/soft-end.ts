// How data and pictures end on the ground: along an uneven line, since mountains know no ruler. GLSL.

export const SOFT_END_GLSL = `float chanceAt(vec2 cell) { return fract(sin(dot(cell, vec2(127.1, 311.7))) * 43758.5453); }
/** Smooth between chances that lie 1 apart. */
float wavesAt(vec2 at) {
  vec2 cell = floor(at);
  vec2 f = at - cell;
  f = f * f * (3.0 - 2.0 * f);
  return bilinear(vec4(chanceAt(cell), chanceAt(cell + vec2(1.0, 0.0)),
    chanceAt(cell + vec2(0.0, 1.0)), chanceAt(cell + 1.0)), f);
}
/** How far the line strays here, 0 to 1. */
float strayHere() {
  vec2 at = (rect.xy + vLocal) / 3000.0;
  return smoothstep(0.15, 0.85, 0.7 * wavesAt(at) + 0.3 * wavesAt(3.1 * at));
}
/** 0 at a border and 1 at \`reachM\` inside it. The line strays over a share of that, and is soft over the rest. */
float softEnd(float insideM, float reachM, float strays) {
  if (insideM <= 0.0 || insideM >= reachM) return step(reachM, insideM);
  return smoothstep(0.0, 1.0, (insideM / reachM - strays * strayHere()) / (1.0 - strays));
}`;
