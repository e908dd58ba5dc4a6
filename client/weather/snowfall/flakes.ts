// The flakes: points in a box of air that goes along with the camera, while the flakes themselves hang in
// the world.
import {
  BufferGeometry,
  type Camera,
  InterleavedBuffer,
  InterleavedBufferAttribute,
  type IUniform,
  Points,
  ShaderMaterial,
  type Texture,
  Vector2,
  Vector3,
} from 'three';

/** Metres east, up and south. */
const BOX = [240, 170, 240] as const;
/** Metres a second east and south, before the gusts. */
const WIND = [0.8, 0.3] as const;
const SEED = 1_234_567;

const VERTEX = `
attribute float own;
uniform vec3 eye;
uniform vec2 drift;
uniform float time;
uniform float strength;
uniform float pixelsAtOneM;
varying float alpha;
varying float softness;
varying float fog;
const vec3 BOX = vec3(${BOX.map((side) => side.toFixed(1)).join(', ')});
void main() {
  float sway = 0.8 + 1.5 * own;
  vec3 at = position * BOX;
  at.y -= time * 1.1 * (0.65 + 0.7 * own * own);
  at.x += drift.x + sin(0.8 * time + 37.0 * own) * sway;
  at.z += drift.y + cos(0.6 * time + 23.0 * own) * sway;
  vec3 fromEye = mod(at - eye, BOX) - 0.5 * BOX;
  vec3 inView = mat3(viewMatrix) * fromEye;
  float dist = -inView.z;
  gl_Position = projectionMatrix * vec4(inView, 1.0);
  // Flakes come nearer than the near plane, where no ground can hide them.
  gl_Position.z = max(gl_Position.z, -gl_Position.w);

  float px = pixelsAtOneM * mix(0.09, 0.4, own * own) / max(dist, 0.3);
  gl_PointSize = clamp(px, 1.8, 64.0);
  float side = 2.0 * max(length(fromEye.xz) / BOX.x, abs(fromEye.y) / BOX.y);
  alpha = strength * (1.0 - smoothstep(0.55, 1.0, side)) * smoothstep(0.4, 3.0, dist)
    * clamp(9.0 / max(px, 1.0), 0.4, 1.0);
  softness = smoothstep(6.0, 40.0, px);
  fog = smoothstep(0.0, 120.0, dist);
}`;

const FRAGMENT = `
uniform sampler2D groundDepth;
uniform vec2 resolution;
uniform vec3 haze;
varying float alpha;
varying float softness;
varying float fog;
void main() {
  vec2 q = 2.0 * gl_PointCoord - 1.0;
  float q2 = dot(q, q);
  if (q2 > 1.0) discard;
  if (gl_FragCoord.z > texture2D(groundDepth, gl_FragCoord.xy / resolution).r) discard;
  float a = 1.0 - q2;
  float body = mix(a * a * (1.0 - 0.35 * q2), a * a * a, softness);
  gl_FragColor = vec4(mix(vec3(0.93, 0.96, 1.0), haze, 0.5 * fog), body * alpha);
}`;

/** Four numbers from 0 to 1 a flake: its place in the box, and its own for size, speed and sway. */
export function flakeField(count: number): Float32Array {
  const field = new Float32Array(4 * count);
  let state = SEED;
  for (let at = 0; at < field.length; at++) {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    field[at] = state / 2 ** 32;
  }
  return field;
}

const positiveRest = (value: number, size: number) => ((value % size) + size) % size;

export interface FlakeFrame {
  readonly camera: Camera;
  /** Seconds on the snow's clock, and those since the last frame. */
  readonly time: number;
  readonly sinceS: number;
  readonly strength: number;
  /** Device pixels of the screen. */
  readonly size: Vector2;
}

export class Flakes extends Points<BufferGeometry, ShaderMaterial> {
  readonly #uniforms;
  readonly #count: number;

  /** `haze` and `groundDepth` stay with their owners. */
  constructor(count: number, haze: IUniform, groundDepth: Texture | null) {
    const uniforms = {
      haze,
      groundDepth: { value: groundDepth },
      eye: { value: new Vector3() },
      drift: { value: new Vector2() },
      time: { value: 0 },
      strength: { value: 0 },
      pixelsAtOneM: { value: 1 },
      resolution: { value: new Vector2(1, 1) },
    };
    const material = new ShaderMaterial({
      vertexShader: VERTEX,
      fragmentShader: FRAGMENT,
      uniforms,
      transparent: true,
      depthTest: false,
      depthWrite: false,
    });
    super(new BufferGeometry(), material);
    this.frustumCulled = false;
    this.#uniforms = uniforms;
    this.#count = count;
  }

  /** Not before the first snow falls: the page starts without. */
  #scatter(): void {
    const field = new InterleavedBuffer(flakeField(this.#count), 4);
    this.geometry
      .setAttribute('position', new InterleavedBufferAttribute(field, 3, 0))
      .setAttribute('own', new InterleavedBufferAttribute(field, 1, 3));
  }

  update({ camera, time, sinceS, strength, size }: FlakeFrame): void {
    if (!this.geometry.hasAttribute('position')) this.#scatter();
    const { eye, drift, resolution, pixelsAtOneM, ...own } = this.#uniforms;
    own.time.value = time;
    own.strength.value = strength;
    resolution.value.copy(size);
    // Half the screen's height over the tangent of half the field of view.
    pixelsAtOneM.value = (size.y / 2) * camera.projectionMatrix.elements[5];
    // Within one box, or 32 bits would be too few for places far from the range's middle.
    const { elements } = camera.matrixWorld;
    eye.value.fromArray(BOX.map((side, axis) => positiveRest(elements[12 + axis], side)));

    // Speed and bearing wander over a minute or so. Drift is their sum over time: wind times the page's age
    // would move the flakes ever faster.
    const gust = 1 + 0.45 * Math.sin(0.11 * time) * Math.sin(0.037 * time + 1);
    const turn = 0.4 * Math.sin(0.023 * time);
    const [east, south] = WIND;
    const [cos, sin] = [Math.cos(turn), Math.sin(turn)];
    const way = gust * sinceS;
    drift.value.set(
      positiveRest(drift.value.x + (east * cos - south * sin) * way, BOX[0]),
      positiveRest(drift.value.y + (east * sin + south * cos) * way, BOX[2]),
    );
  }

  override dispose(): void {
    super.dispose();
    this.geometry.dispose();
    this.material.dispose();
  }
}
