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

/** Lifted a little towards the eye, so that the ground's own triangles don't break through. */
const VERTEX = /* glsl */ `
attribute float alpha;
uniform float exag;
varying float vAlpha;
void main() {
  vec3 at = vec3(position.x, position.y * exag, position.z);
  at.y += ${PAINT_LIFT.leastM.toFixed(1)} + ${PAINT_LIFT.share} * distance(at, cameraPosition);
  vAlpha = alpha;
  gl_Position = projectionMatrix * viewMatrix * vec4(at, 1.0);
}`;

const FRAGMENT = /* glsl */ `
uniform vec3 colour;
uniform float opacity;
varying float vAlpha;
void main() {
  if (vAlpha <= 0.003) discard;
  gl_FragColor = vec4(colour, min(0.92, opacity * vAlpha));
}`;

/** As it is written to the screen: no lights, no conversion. */
export const plainColour = (hex: number): Color =>
  new Color(((hex >> 16) & 255) / 255, ((hex >> 8) & 255) / 255, (hex & 255) / 255);

export function paintMaterial(brush: Brush, opacity: number): ShaderMaterial {
  return new ShaderMaterial({
    vertexShader: VERTEX,
    fragmentShader: FRAGMENT,
    side: DoubleSide,
    transparent: true,
    depthWrite: false,
    uniforms: {
      colour: { value: plainColour(BRUSH_HEX[brush]) },
      opacity: { value: opacity },
      exag: { value: 1 },
    },
  });
}
