// Draws fall lines as ribbons of some pixels.
import {
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  InstancedBufferAttribute,
  InstancedBufferGeometry,
  Mesh,
  type Scene,
  ShaderMaterial,
  Vector2,
} from 'three';
import type { GroundPoint } from '../map/drawn-ground.ts';
import { BAND_M, type FallLine } from './fall-lines.ts';

/** One ribbon a segment: `corner` is which end and which side, `along` each end's share of the line, `shape` the
    line's phase, turns a second and fade. */
const VERTEX = /* glsl */ `
attribute vec2 corner;
attribute vec3 end;
attribute vec2 along;
attribute vec3 shape;
uniform float exag;
uniform float lift;
uniform float width;
uniform vec2 size;
uniform float seconds;
uniform vec3 brush;
varying float vAcross;
varying float vAlpha;
const float BAND_M = ${BAND_M.toFixed(1)};
vec4 place(vec3 at, float metres) {
  return projectionMatrix * viewMatrix * vec4(at.x, at.y * exag + metres, at.z, 1.0);
}
void main() {
  vec3 own = mix(position, end, corner.x);
  float metres = lift + 0.003 * distance(vec3(own.x, own.y * exag, own.z), cameraPosition);
  vec4 a = place(position, metres);
  vec4 b = place(end, metres);
  vec2 way = (b.xy / b.w - a.xy / a.w) * size;
  vec2 dir = length(way) > 1e-4 ? normalize(way) : vec2(1.0, 0.0);
  gl_Position = corner.x < 0.5 ? a : b;
  gl_Position.xy += vec2(-dir.y, dir.x) * corner.y * width / size * gl_Position.w;
  float u = mix(along.x, along.y, corner.x);
  if (brush.z > 0.0) {
    float f = fract(0.75 * u - seconds * shape.y + shape.x);
    float ends = smoothstep(0.0, 0.12, u) * (1.0 - smoothstep(0.85, 1.0, u));
    float edge = 1.0 - smoothstep(0.6 * brush.z, brush.z, distance(own.xz, brush.xy));
    vAlpha = f * f * f * ends * edge;
  } else {
    float ends = smoothstep(0.0, 0.1, u) * (1.0 - smoothstep(0.86, 1.0, u));
    // From far away so many lines on so few pixels would only fray the tour's own.
    float pixelM = 2.0 * max(a.w, 1.0) / (projectionMatrix[1][1] * size.y);
    vAlpha = ends * (0.25 + 0.75 * u) * shape.z * smoothstep(30.0, 45.0, 2.0 * BAND_M / pixelM);
  }
  vAcross = corner.y;
}`;

/**
 * Alpha falls with the square of the distance from the ribbon's middle: all of it at 0, three
 * quarters at 0.5, none at either side, so edges fade without a hard border.
 */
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
  /**
   * Higher is drawn later: the route's 6 comes before the paint at 8, the flow's 12 after it.
   */
  readonly order: number;
  readonly opacity: number;
  /**
   * Metres, to which the shader adds 0.003 of the distance to the eye: 3.5 becomes 6.5 at 1000 m.
   */
  readonly lift: number;
  /** CSS pixels. */
  readonly width: number;
}

export class Streaks {
  readonly #mesh: Mesh<BufferGeometry, ShaderMaterial>;

  constructor(scene: Scene, { order, ...look }: StreakLook) {
    // `size` must be set by `frame` before the first drawing, since ribbon widths are divided by
    // it. `brush` holds x, z and radius; a radius of 0 picks the still streaks.
    const uniforms = {
      exag: { value: 1 },
      seconds: { value: 0 },
      size: { value: new Vector2(1, 1) },
      opacity: { value: look.opacity },
      lift: { value: look.lift },
      width: { value: look.width },
      brush: { value: [0, 0, 0] },
    };
    const material = new ShaderMaterial({
      vertexShader: VERTEX,
      fragmentShader: FRAGMENT,
      uniforms,
      side: DoubleSide,
      transparent: true,
      depthWrite: false,
    });
    this.#mesh = new Mesh(new BufferGeometry(), material);
    // Bounds taken from `position` would miss each line's last point and the heights as the shader
    // stretches them.
    this.#mesh.frustumCulled = false;
    this.#mesh.renderOrder = order;
    this.#mesh.visible = false;
    scene.add(this.#mesh);
  }

  /**
   * False too after a trace that found no lines, so `showFlow` then traces again even if the brush
   * has hardly moved.
   */
  get isShown(): boolean {
    return this.#mesh.visible;
  }

  hide(): void {
    this.#mesh.visible = false;
  }

  /** Around the brush they move; along a tour they are still. */
  show(lines: readonly FallLine[]): void {
    // Three numbers a point, and one segment fewer than points: 12 numbers make 3 segments. Each
    // line needs at least one point, or the count goes wrong.
    const count = lines.reduce((sum, { points }) => sum + points.length / 3 - 1, 0);
    const [from, to] = [new Float32Array(3 * count), new Float32Array(3 * count)];
    const [along, shape] = [new Float32Array(2 * count), new Float32Array(3 * count)];
    let i = 0;
    for (const { points, phase, steepness, fade } of lines) {
      const own = points.length / 3 - 1;
      // From 0.35 for flat ground to 0.85 from a steepness of 1 on; 0.4 gives 0.55.
      const turns = 0.35 + Math.min(0.5, 0.5 * steepness);
      // Starts leave out the last point and ends the first, so segment k joins points k and k + 1.
      // Both are written before the inner loop moves `i` past this line.
      from.set(points.slice(0, -3), 3 * i);
      to.set(points.slice(3), 3 * i);
      for (let k = 0; k < own; k++, i++) {
        // Neighbours share a value where they meet, as 1/3 in a line of three segments, so the
        // fade runs on unbroken.
        along.set([k / own, (k + 1) / own], 2 * i);
        shape.set([phase, turns, fade], 3 * i);
      }
    }
    const geometry = new InstancedBufferGeometry();
    geometry.setIndex([0, 1, 2, 2, 1, 3]);
    geometry.setAttribute(
      'corner',
      new BufferAttribute(Float32Array.of(0, -1, 0, 1, 1, -1, 1, 1), 2),
    );
    // Advances once a ribbon, while `corner` advances with each of its four vertices.
    geometry.setAttribute('position', new InstancedBufferAttribute(from, 3));
    geometry.setAttribute('end', new InstancedBufferAttribute(to, 3));
    geometry.setAttribute('along', new InstancedBufferAttribute(along, 2));
    geometry.setAttribute('shape', new InstancedBufferAttribute(shape, 3));
    geometry.instanceCount = count;
    // Buffers on the graphics card are freed only by this; the material stays, and its uniforms
    // with it.
    this.#mesh.geometry.dispose();
    this.#mesh.geometry = geometry;
    this.#mesh.visible = count > 0;
  }

  /** `brush`: its place, and metres around it; for streaks that move. */
  frame(w: number, h: number, exag: number, seconds = 0, brush?: readonly [GroundPoint, number]) {
    const { uniforms } = this.#mesh.material;
    uniforms.size.value.set(w, h);
    uniforms.exag.value = exag;
    uniforms.seconds.value = seconds;
    // Left out, the last value stays, so a caller that never passes it keeps still streaks.
    if (brush) uniforms.brush.value = [...brush[0], brush[1]];
  }
}
