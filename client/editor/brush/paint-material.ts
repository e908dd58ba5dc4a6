// How paint on the ground is shaded.
import { Color, DoubleSide, ShaderMaterial } from 'three';
import type { Brush } from '../../route/document/types.ts';

export const BRUSH_HEX: Readonly<Record<Brush, number>> = {
  A: 0x8b5cf6,
  B: 0x22c55e,
  C: 0xe879f9,
};

/** Metres, and of the way to the eye. */
export const PAINT_LIFT = { leastM: 4, share: 0.006 };

const WET_OPACITY = 0.42;

/** Lifted a little towards the eye, so that the ground's own triangles don't break through. */
const VERTEX = /* glsl */ `
attribute float inside;
attribute float layers;
uniform float exag;
varying float vInside;
varying float vLayers;
void main() {
  vec3 at = vec3(position.x, position.y * exag, position.z);
  at.y += ${PAINT_LIFT.leastM.toFixed(1)} + ${PAINT_LIFT.share} * distance(at, cameraPosition);
  vInside = inside;
  vLayers = layers;
  gl_Position = projectionMatrix * viewMatrix * vec4(at, 1.0);
}`;

const WET = /* glsl */ `
uniform vec3 colour;
varying float vInside;
varying float vLayers;
void main() {
  float edge = clamp(vInside + 0.5, 0.0, 1.0);
  if (edge <= 0.003) discard;
  gl_FragColor = vec4(colour, min(0.92, edge * (1.0 - pow(${(1 - WET_OPACITY).toFixed(2)}, vLayers))));
}`;

/** An outline of the same width from near and afar: whatever colours the ground has stay what they mean. */
const DRY = /* glsl */ `
uniform vec3 colour;
varying float vInside;
void main() {
  float px = vInside / max(fwidth(vInside), 1e-6);
  float rim = smoothstep(-0.5, 0.5, px) * (1.0 - smoothstep(2.0, 3.0, px));
  if (rim <= 0.003) discard;
  gl_FragColor = vec4(colour, 0.75 * rim);
}`;

/** As it is written to the screen: no lights, no conversion. */
export const plainColour = (hex: number): Color =>
  new Color(((hex >> 16) & 255) / 255, ((hex >> 8) & 255) / 255, (hex & 255) / 255);

function paintMaterial(brush: Brush, fragmentShader: string): ShaderMaterial {
  return new ShaderMaterial({
    vertexShader: VERTEX,
    fragmentShader,
    side: DoubleSide,
    transparent: true,
    depthWrite: false,
    uniforms: {
      colour: { value: plainColour(BRUSH_HEX[brush]) },
      exag: { value: 1 },
    },
  });
}

/** Under the hand. */
export const wetPaint = (brush: Brush): ShaderMaterial => paintMaterial(brush, WET);

/** Of strokes that the tour keeps. */
export const dryPaint = (brush: Brush): ShaderMaterial => paintMaterial(brush, DRY);
