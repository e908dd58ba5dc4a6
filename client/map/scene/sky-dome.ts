// The dome behind everything: a sphere seen from inside that stays around the camera.
import { BackSide, Mesh, ShaderMaterial, SphereGeometry } from 'three';
import { SKY_GLSL } from '../../shading/sky-colour.ts';
import type { SkyBg } from '../ports/sky.ts';

const VERTEX = `
varying vec3 dir;
void main() {
  dir = position;
  vec4 clip = projectionMatrix * vec4(mat3(viewMatrix) * position, 1.0);
  gl_Position = clip.xyww;
}`;

const FRAGMENT = `
precision highp float;
varying vec3 dir;
${SKY_GLSL}
void main() { gl_FragColor = vec4(skyColor(normalize(dir)), 1.0); }`;

export function skyDome({ uniforms, defines }: SkyBg): Mesh {
  const material = new ShaderMaterial({
    vertexShader: VERTEX,
    fragmentShader: FRAGMENT,
    // The falling snow repaints the sky with clouds of its own clock, and switches the dome's off.
    uniforms: { ...uniforms, skyTime: { value: 0 }, skyNoise: { value: 1 } },
    side: BackSide,
    depthWrite: false,
  });
  // The very object: a change of level reaches both materials.
  material.defines = defines;
  const dome = new Mesh(new SphereGeometry(1, 24, 12), material);
  dome.frustumCulled = false;
  // After the ground, which covers most of it in most views, and before all that is blended into the picture.
  dome.renderOrder = 1;
  return dome;
}
