// Markers that stand in the scene, of one size on the screen near and far. Terrain before them hides them,
// but never cuts one in half.
import {
  BufferAttribute,
  BufferGeometry,
  type Camera,
  Points,
  type Scene,
  ShaderMaterial,
  Sphere,
  Vector3,
} from 'three';
import type { PointLayer as MapPointLayer } from '../map/ports/point-layer.ts';
import type { StationMark } from '../map/ports/stations.ts';

/** A marker comes this much nearer to the camera, so that the slope rising before it does not cut it. */
const NEARER_SHARE = 0.04;
/**
 * The cap takes over at 15 km, where 4 % is just 600 m.
 */
const NEARER_M = 600;
/** Shares of the haze's reach: beyond it there is no ground, and markers would hang in the sky. */
const FADES_FROM = 0.6;
/**
 * Used by the shader and by pick(), so a marker that has faded out completely takes no taps.
 */
const GONE_AT = 0.9;
const RENDER_ORDER = 5;
/**
 * Serves twice: smaller changes of opacity are ignored, and at or below it the layer is not drawn
 * at all.
 */
const FADE_STEP = 0.004;
/** Fainter markers take no taps: nobody sees them. */
const FAINTEST_TAP = 0.05;

/**
 * With a haze of 50 km a marker is full up to 30 km and gone at 45 km. The size factor is 1.3 up
 * to about 6.9 km, 1 at 9 km and 0.85 from about 10.6 km. The cap is printed as "600.0" because a
 * bare 600 would be an integer in GLSL, which min() does not take beside a float.
 */
const VERTEX = `
attribute float size;
attribute vec4 col;
attribute float shape;
attribute float ring;
uniform float pxRatio;
uniform float fade;
uniform float hazeM;
varying vec4 vCol;
varying float vShape;
varying float vRing;
varying float vSeen;
void main() {
  vCol = col;
  vShape = shape;
  vRing = ring;
  vec4 world = modelMatrix * vec4(position, 1.0);
  vec3 toEye = cameraPosition - world.xyz;
  float dist = max(length(toEye), 1.0);
  vSeen = fade * (1.0 - smoothstep(${FADES_FROM} * hazeM, ${GONE_AT} * hazeM, dist));
  world.xyz += toEye / dist * min(${NEARER_SHARE} * dist, ${NEARER_M.toFixed(1)});
  vec4 view = viewMatrix * world;
  gl_Position = projectionMatrix * view;
  gl_PointSize = size * pxRatio * clamp(9000.0 / max(-view.z, 1.0), 0.85, 1.3);
}`;

/**
 * Shapes above 0.5 measure |x| + |y|, whose outline is a diamond, and the others plain distance, a
 * disc. Both reach the edge of the point at 0.5. The rim is darkened, and a ring paints it white
 * and nearly opaque even where the marker itself is faint.
 */
const FRAGMENT = `
varying vec4 vCol;
varying float vShape;
varying float vRing;
varying float vSeen;
void main() {
  vec2 p = gl_PointCoord - 0.5;
  float r = vShape > 0.5 ? abs(p.x) + abs(p.y) : length(p);
  if (r > 0.5) discard;
  float edge = 1.0 - smoothstep(0.4, 0.5, r);
  vec3 rgb = mix(vCol.rgb, vec3(0.04, 0.05, 0.07), 0.7 * smoothstep(0.30, 0.38, r));
  float alpha = vCol.a * edge * 0.92;
  if (vRing > 0.5) {
    float halo = (1.0 - smoothstep(0.44, 0.50, r)) * smoothstep(0.34, 0.40, r);
    rgb = mix(rgb, vec3(1.0), halo);
    alpha = max(alpha, 0.95 * halo);
  }
  gl_FragColor = vec4(rgb, alpha * vSeen);
}`;

/**
 * Working vectors shared by all layers to spare allocations in pick(). Their values mean nothing
 * between two calls.
 */
const toEye = new Vector3();
const place = new Vector3();

/**
 * One draw call for all markers: their properties lie in parallel buffers, joined by index with
 * `meta`. An owner calls set() first and may then change single values in place.
 */
export class PointLayer implements MapPointLayer {
  n = 0;
  meta: readonly StationMark[] = [];
  /** Opacity as last set. */
  fadeA = 1;
  /** The owner wants it shown. */
  want = true;
  readonly #scene: Scene;
  /**
   * The material holds these same objects, so writing a `value` is enough for the next frame.
   */
  readonly #uniforms = {
    pxRatio: { value: 1 },
    fade: { value: 1 },
    hazeM: { value: 1e9 },
  };
  readonly #points: Points<BufferGeometry, ShaderMaterial>;

  constructor(scene: Scene) {
    this.#scene = scene;
    const material = new ShaderMaterial({
      uniforms: this.#uniforms,
      vertexShader: VERTEX,
      fragmentShader: FRAGMENT,
      transparent: true,
      depthWrite: false,
    });
    this.#points = new Points(new BufferGeometry(), material);
    // The bounding sphere that set() gives encloses nothing, so culling by it could hide markers
    // that are in view.
    this.#points.frustumCulled = false;
    this.#points.renderOrder = RENDER_ORDER;
    scene.add(this.#points);
  }

  /**
   * Takes three numbers a point for positions, four for colours and one for the rest. Replaces all
   * points at once; visibility, fade and haze stay as they were.
   */
  set(
    positions: ArrayLike<number>,
    sizes: ArrayLike<number>,
    colors: ArrayLike<number>,
    shapes: ArrayLike<number>,
    meta: readonly StationMark[],
    rings: ArrayLike<number> = new Float32Array(positions.length / 3),
  ): void {
    this.n = positions.length / 3;
    this.meta = meta;
    // Buffers on the card keep their length, so other points need other ones.
    this.#points.geometry.dispose();
    const geometry = new BufferGeometry();
    // Float32Array.from copies, so the caller's arrays stay its own and later writes do not reach
    // them.
    const put = (name: string, values: ArrayLike<number>, each: number) =>
      geometry.setAttribute(name, new BufferAttribute(Float32Array.from(values), each));
    put('position', positions, 3);
    put('size', sizes, 1);
    put('col', colors, 4);
    put('shape', shapes, 1);
    put('ring', rings, 1);
    // The renderer only sorts by it, and would go through all points to find it.
    geometry.boundingSphere = new Sphere();
    this.#points.geometry = geometry;
  }

  /**
   * Null before the first set(). Whoever writes into it has to set needsUpdate, or the graphics
   * card keeps the old values.
   */
  positions(): BufferAttribute | null {
    return this.#attribute('position');
  }

  colors(): BufferAttribute | null {
    return this.#attribute('col');
  }

  setSize(i: number, sizePx: number): void {
    this.#write('size', i, sizePx);
  }

  setRing(i: number, on: 0 | 1): void {
    this.#write('ring', i, on);
  }

  setPixelRatio(ratio: number): void {
    this.#uniforms.pxRatio.value = ratio;
  }

  setHaze(reachM: number): void {
    this.#uniforms.hazeM.value = reachM;
  }

  setVisible(on: boolean): void {
    this.want = on;
    this.#sync();
  }

  /**
   * Compared with the last opacity taken over, so many tiny steps in one direction add up and come
   * through in the end.
   */
  setFade(opacity: number): void {
    const fade = Math.min(1, Math.max(0, opacity));
    if (Math.abs(fade - this.fadeA) < FADE_STEP) return;
    this.fadeA = fade;
    this.#uniforms.fade.value = fade;
    this.#sync();
  }

  /**
   * Repeats the shader's steps on the processor: the same haze limit, the same shift towards the
   * camera, then projection to pixels. Changes to one have to be made in the other. Terrain is not
   * looked at here.
   */
  pick(
    camera: Camera,
    x: number,
    y: number,
    w: number,
    h: number,
    radius: number,
  ): StationMark | null {
    const positions = this.positions();
    if (!positions || !this.#points.visible || this.fadeA < FAINTEST_TAP) return null;
    const goneM = GONE_AT * this.#uniforms.hazeM.value;
    // Shrinks with each hit. A marker at exactly the radius misses, and of two equally near the
    // earlier one stays.
    let nearest = radius;
    let hit: StationMark | null = null;
    for (let i = 0; i < this.n; i++) {
      place.fromBufferAttribute(positions, i);
      toEye.subVectors(camera.position, place);
      // Measured before the shift, as in the shader. At least 1, so that a marker at the camera
      // causes no division by zero.
      const dist = Math.max(toEye.length(), 1);
      if (dist > goneM) continue;
      // At 20 km the 800 m are capped to 600, a share of 0.03 of the way. The move runs along the
      // line of sight, so it changes the depth but not the place on the screen.
      place.addScaledVector(toEye, Math.min(NEARER_SHARE * dist, NEARER_M) / dist).project(camera);
      // Drops what lies beyond the far plane, and also what lies behind the camera, which a
      // perspective projection puts above 1 too.
      if (place.z > 1) continue;
      // From -1..1 to pixels: 0 becomes the middle. The vertical axis is turned, since pixels
      // count downwards.
      const off = Math.hypot(((place.x + 1) / 2) * w - x, ((1 - place.y) / 2) * h - y);
      if (off >= nearest) continue;
      nearest = off;
      hit = this.meta[i];
    }
    return hit;
  }

  /**
   * Three.js does not free buffers and programs by itself when an object leaves the scene.
   */
  dispose(): void {
    this.#scene.remove(this.#points);
    this.#points.geometry.dispose();
    this.#points.material.dispose();
  }

  #sync(): void {
    // Both must hold, and whichever of the two changes last calls this. Hidden points cost no draw
    // call.
    this.#points.visible = this.want && this.fadeA > FADE_STEP;
  }

  #attribute(name: string): BufferAttribute | null {
    const { attributes } = this.#points.geometry;
    return (attributes[name] as BufferAttribute | undefined) ?? null;
  }

  #write(name: string, i: number, value: number): void {
    const attribute = this.#attribute(name);
    // Callers may pass -1 for "none". The range is tested in the positive, so NaN is turned away
    // as well.
    if (!attribute || !(i >= 0 && i < this.n)) return;
    attribute.setX(i, value);
    attribute.needsUpdate = true;
  }
}
