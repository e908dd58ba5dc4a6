// Copies the picture of the ground to the screen, and draws the sky behind it anew: clouds drift while the
// ground stands still.
import {
  BufferGeometry,
  type Camera,
  Float32BufferAttribute,
  Matrix3,
  Matrix4,
  Mesh,
  ShaderMaterial,
  type WebGLRenderTarget,
} from 'three';
import type { SnowfallOptions } from '../../map/ports/snowfall.ts';
import { SKY_GLSL } from '../../shading/sky-colour.ts';

const VERTEX = `
varying vec2 at;
void main() {
  at = uv;
  gl_Position = vec4(position, 1.0);
}`;

/** Where the depth is this great nothing was drawn. */
const FRAGMENT = `
uniform sampler2D ground;
uniform sampler2D groundDepth;
uniform mat4 unproject;
uniform mat3 turn;
uniform float withSky;
varying vec2 at;
${SKY_GLSL}
void main() {
  vec3 colour = texture2D(ground, at).rgb;
  if (withSky > 0.5 && texture2D(groundDepth, at).r >= 0.999999) {
    vec4 ray = unproject * vec4(2.0 * at - 1.0, 1.0, 1.0);
    colour = skyColor(normalize(turn * (ray.xyz / ray.w)));
  }
  gl_FragColor = vec4(colour, 1.0);
}`;

/** One triangle that covers the screen. */
function screen(): BufferGeometry {
  return new BufferGeometry()
    .setAttribute('position', new Float32BufferAttribute([-1, -1, 0, 3, -1, 0, -1, 3, 0], 3))
    .setAttribute('uv', new Float32BufferAttribute([0, 0, 2, 0, 0, 2], 2));
}

export class GroundCopy extends Mesh<BufferGeometry, ShaderMaterial> {
  readonly #uniforms;

  /** `target` stays with its owner. */
  constructor(target: WebGLRenderTarget, sky: SnowfallOptions['sky']) {
    const uniforms = {
      ground: { value: target.texture },
      groundDepth: { value: target.depthTexture },
      unproject: { value: new Matrix4() },
      turn: { value: new Matrix3() },
      withSky: { value: 1 },
      skyTime: { value: 0 },
      skyNoise: { value: 1 },
    };
    const material = new ShaderMaterial({
      vertexShader: VERTEX,
      fragmentShader: FRAGMENT,
      uniforms: { ...sky.uniforms, ...uniforms },
      depthTest: false,
      depthWrite: false,
    });
    // The very object: a change of the sky's level reaches this material too.
    material.defines = sky.defines;
    super(screen(), material);
    this.frustumCulled = false;
    this.#uniforms = uniforms;
  }

  update(camera: Camera, time: number, withSky: boolean): void {
    const { unproject, turn, skyTime, ...own } = this.#uniforms;
    unproject.value.copy(camera.projectionMatrixInverse);
    turn.value.setFromMatrix4(camera.matrixWorld);
    skyTime.value = time;
    own.withSky.value = Number(withSky);
  }

  override dispose(): void {
    super.dispose();
    this.geometry.dispose();
    this.material.dispose();
  }
}
