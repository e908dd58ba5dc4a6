// Draws fall lines as ribbons of some pixels.
import { BufferGeometry, DoubleSide, Mesh, type Scene, ShaderMaterial, Vector2 } from 'three';
import type { GroundPoint } from '../map/drawn-ground.ts';
import type { FallLine } from './fall-lines.ts';
import { writeAttribute } from './paint-mask.ts';

/** `shape`: metres of the line, its phase, turns a second and fade. */
const VERTEX = /* glsl */ `
attribute vec3 other;
attribute float side;
attribute float along;
attribute vec4 shape;
uniform float exag;
uniform float lift;
uniform float width;
uniform vec2 size;
uniform float seconds;
uniform vec3 brush;
varying float vAcross;
varying float vAlpha;
vec4 place(vec3 at, float metres) {
  return projectionMatrix * viewMatrix * vec4(at.x, at.y * exag + metres, at.z, 1.0);
}
void main() {
  vec3 own = vec3(position.x, position.y * exag, position.z);
  float metres = lift + 0.003 * distance(own, cameraPosition);
  vec4 a = place(position, metres);
  vec4 b = place(other, metres);
  vec2 way = (b.xy / b.w - a.xy / a.w) * size;
  vec2 dir = length(way) > 1e-4 ? normalize(way) : vec2(1.0, 0.0);
  a.xy += vec2(-dir.y, dir.x) * side * width / size * a.w;
  gl_Position = a;
  float u = along / shape.x;
  if (brush.z > 0.0) {
    float f = fract(0.75 * u - seconds * shape.z + shape.y);
    float ends = smoothstep(0.0, 0.12, u) * (1.0 - smoothstep(0.85, 1.0, u));
    float edge = 1.0 - smoothstep(0.6 * brush.z, brush.z, distance(position.xz, brush.xy));
    vAlpha = f * f * f * ends * edge;
  } else {
    float ends = smoothstep(0.0, 0.1, u) * (1.0 - smoothstep(0.86, 1.0, u));
    vAlpha = ends * (0.25 + 0.75 * u) * shape.w;
  }
  vAcross = side;
}`;

const FRAGMENT = /* glsl */ `
uniform float opacity;
varying float vAcross;
varying float vAlpha;
void main() {
  float alpha = vAlpha * (1.0 - vAcross * vAcross) * opacity;
  if (alpha < 0.01) discard;
  gl_FragColor = vec4(1.0, 1.0, 1.0, alpha);
}`;

export interface StreakLook {
  readonly order: number;
  readonly opacity: number;
  readonly lift: number;
  /** CSS pixels. */
  readonly width: number;
}

export class Streaks {
  readonly #mesh: Mesh<BufferGeometry, ShaderMaterial>;

  constructor(scene: Scene, { order, ...look }: StreakLook) {
    const uniforms = {
      ...{ exag: { value: 1 }, seconds: { value: 0 }, size: { value: new Vector2(1, 1) } },
      ...{ opacity: { value: look.opacity }, lift: { value: look.lift } },
      ...{ width: { value: look.width }, brush: { value: [0, 0, 0] } },
    };
    const material = new ShaderMaterial({
      ...{ vertexShader: VERTEX, fragmentShader: FRAGMENT, uniforms, side: DoubleSide },
      ...{ transparent: true, depthWrite: false },
    });
    this.#mesh = new Mesh(new BufferGeometry(), material);
    this.#mesh.frustumCulled = false;
    this.#mesh.renderOrder = order;
    this.#mesh.visible = false;
    scene.add(this.#mesh);
  }

  get isShown(): boolean {
    return this.#mesh.visible;
  }

  hide(): void {
    this.#mesh.visible = false;
  }

  /** Around the brush they move; along a tour they are still. */
  show(lines: readonly FallLine[]): void {
    const at: number[] = [];
    const other: number[] = [];
    const side: number[] = [];
    const along: number[] = [];
    const shape: number[] = [];
    for (const { points, step, phase, steepness, fade } of lines) {
      const count = points.length / 3 - 1;
      const turns = 0.35 + Math.min(0.5, 0.5 * steepness);
      for (let k = 0; k < count; k++) {
        const a = points.slice(3 * k, 3 * k + 3);
        const b = points.slice(3 * k + 3, 3 * k + 6);
        // Seen from its other end, a point's sides are swapped.
        for (const [isEnd, own] of [
          [0, -1],
          [0, 1],
          [1, 1],
          [1, 1],
          [0, 1],
          [1, -1],
        ] as const) {
          at.push(...(isEnd ? b : a));
          other.push(...(isEnd ? a : b));
          side.push(own);
          along.push((k + isEnd) * step);
          shape.push(count * step, phase, turns, fade);
        }
      }
    }
    const { geometry } = this.#mesh;
    writeAttribute(geometry, 'position', at, 3);
    writeAttribute(geometry, 'other', other, 3);
    writeAttribute(geometry, 'side', side, 1);
    writeAttribute(geometry, 'along', along, 1);
    writeAttribute(geometry, 'shape', shape, 4);
    geometry.setDrawRange(0, side.length);
    this.#mesh.visible = side.length > 0;
  }

  /** `brush`: its place, and metres around it; for streaks that move. */
  frame(w: number, h: number, exag: number, seconds = 0, brush?: readonly [GroundPoint, number]) {
    const { uniforms } = this.#mesh.material;
    uniforms.size.value.set(w, h);
    uniforms.exag.value = exag;
    uniforms.seconds.value = seconds;
    if (brush) uniforms.brush.value = [...brush[0], brush[1]];
  }
}
