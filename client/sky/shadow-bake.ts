// Follows the light of sun or moon over a window's heights, and keeps where it reaches the ground as a
// texture. Row 0 is north in both, as in the mosaic.
import {
  BufferGeometry,
  ClampToEdgeWrapping,
  DataTexture,
  DataUtils,
  Float32BufferAttribute,
  GLSL3,
  HalfFloatType,
  LinearFilter,
  Mesh,
  OrthographicCamera,
  RawShaderMaterial,
  RedFormat,
  Scene,
  type Texture,
  Vector2,
  type WebGLRenderer,
  WebGLRenderTarget,
} from 'three';
import type { SkyPosition } from '../core/days/sun-position.ts';
import type { Frame } from '../geo/frame.ts';
import { type MosaicNode, mosaicSteps } from './shadow-mosaic.ts';
import type { ShadowWindow } from './shadow-window.ts';

/** Heights count from the middle of the window's span, where half floats are exact to half a metre. */
const NO_GROUND = -32_768;
const TEXELS_AT_ONCE = 16_384;
/** A body on the horizon would throw endless shadows. */
const LEAST_EL_DEG = 0.2;
const RAD = Math.PI / 180;

const VERTEX = `
in vec3 position;
void main() { gl_Position = vec4(position, 1.0); }`;

/**
 * Lengths are texels, heights metres. The ray starts a little above the ground, which keeps the grid's own
 * steps from shading it, and its samples spread with the distance.
 */
const FRAGMENT = `
precision highp float;
uniform highp sampler2D tH;
uniform float uN;
uniform vec2 uDir;
uniform float uRise;
uniform float uPx;
uniform float uMaxH;
out vec4 colour;
const float GROUND = -9000.0;
float visibility(vec2 p0) {
  float h0 = texture(tH, p0 / uN).r;
  if (h0 < GROUND) return 1.0;
  float clearance = 1.0;
  float t = 1.0;
  float stride = 1.0;
  for (int i = 0; i < 110; i++) {
    vec2 p = p0 + uDir * t;
    float ray = h0 + 1.5 + t * uRise;
    if (ray > uMaxH || any(lessThan(p, vec2(0.0))) || any(greaterThan(p, vec2(uN)))) break;
    float h = texture(tH, p / uN).r;
    if (h > GROUND) clearance = min(clearance, (ray - h) / (t * uPx));
    t += stride;
    stride *= 1.06;
  }
  return smoothstep(-0.012, 0.012, clearance);
}
void main() { colour = vec4(vec3(visibility(gl_FragCoord.xy)), 1.0); }`;

export class ShadowBake {
  /** Red: 1 where the light arrives. */
  readonly texture: Texture;
  readonly #renderer: WebGLRenderer;
  readonly #N: number;
  readonly #target: WebGLRenderTarget;
  readonly #heights: Float32Array;
  readonly #halves: Uint16Array<ArrayBuffer>;
  readonly #mosaic: DataTexture;
  readonly #scene = new Scene();
  readonly #camera = new OrthographicCamera();
  readonly #uniforms;
  readonly #quad: Mesh<BufferGeometry, RawShaderMaterial>;

  constructor(renderer: WebGLRenderer, N: number) {
    this.#renderer = renderer;
    this.#N = N;
    this.#target = new WebGLRenderTarget(N, N, { depthBuffer: false, generateMipmaps: false });
    this.texture = this.#target.texture;
    this.#heights = new Float32Array(N * N);
    this.#halves = new Uint16Array(N * N);
    this.#mosaic = new DataTexture(this.#halves, N, N, RedFormat, HalfFloatType);
    this.#mosaic.minFilter = LinearFilter;
    this.#mosaic.magFilter = LinearFilter;
    this.#mosaic.wrapS = ClampToEdgeWrapping;
    this.#mosaic.wrapT = ClampToEdgeWrapping;
    this.#uniforms = {
      tH: { value: this.#mosaic },
      uN: { value: N },
      uDir: { value: new Vector2() },
      uRise: { value: 0 },
      uPx: { value: 1 },
      uMaxH: { value: 0 },
    };
    const material = new RawShaderMaterial({
      glslVersion: GLSL3,
      vertexShader: VERTEX,
      fragmentShader: FRAGMENT,
      uniforms: this.#uniforms,
      depthTest: false,
      depthWrite: false,
    });
    const screen = new Float32BufferAttribute([-1, -1, 0, 3, -1, 0, -1, 3, 0], 3);
    this.#quad = new Mesh(new BufferGeometry().setAttribute('position', screen), material);
    this.#quad.frustumCulled = false;
    this.#scene.add(this.#quad);
  }

  /** Gathers a window's heights; the raster stands until `bake`, which needs the last step done. */
  *gather(w: ShadowWindow, nodes: Iterable<MosaicNode>, frame: Frame): Generator<void, void> {
    const heights = this.#heights;
    const { lo, hi } = yield* mosaicSteps(heights, this.#N, w, nodes, frame);
    const middle = (lo + hi) / 2;
    for (let i = 0; i < heights.length; i++) {
      const metres = heights[i];
      this.#halves[i] = DataUtils.toHalfFloat(Number.isNaN(metres) ? NO_GROUND : metres - middle);
      if (i % TEXELS_AT_ONCE === 0) yield;
    }
    this.#mosaic.needsUpdate = true;
    this.#uniforms.uPx.value = w.S / this.#N;
    this.#uniforms.uMaxH.value = hi - middle + 2;
  }

  bake({ az, el }: Readonly<SkyPosition>): void {
    const { uDir, uRise, uPx } = this.#uniforms;
    uDir.value.set(Math.sin(az * RAD), -Math.cos(az * RAD));
    uRise.value = Math.tan(Math.max(LEAST_EL_DEG, el) * RAD) * uPx.value;
    const before = this.#renderer.getRenderTarget();
    this.#renderer.setRenderTarget(this.#target);
    this.#renderer.render(this.#scene, this.#camera);
    this.#renderer.setRenderTarget(before);
  }

  /** The raster as it lies on the device, four bytes a texel. Slow: for measurements. */
  read(): Uint8Array {
    const bytes = new Uint8Array(4 * this.#N ** 2);
    this.#renderer.readRenderTargetPixels(this.#target, 0, 0, this.#N, this.#N, bytes);
    return bytes;
  }

  dispose(): void {
    this.#target.dispose();
    this.#mosaic.dispose();
    this.#quad.geometry.dispose();
    this.#quad.material.dispose();
  }
}
