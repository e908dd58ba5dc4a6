// Follows the light of sun or moon over the heights of a window, and keeps where it reaches the ground as a
// texture. Row 0 is north in both, as in the mosaic.
import {
  BufferGeometry,
  ClampToEdgeWrapping,
  DataTexture,
  Float32BufferAttribute,
  GLSL3,
  HalfFloatType,
  type IUniform,
  LinearFilter,
  Mesh,
  OrthographicCamera,
  RawShaderMaterial,
  RGFormat,
  Scene,
  type Texture,
  Vector3,
  type WebGLRenderer,
  WebGLRenderTarget,
} from 'three';
import { toHalf } from '../core/raster/to-half.ts';
import type { Frame } from '../geo/frame.ts';
import { SHADOW_REACH } from '../shading/cast-shadow.ts';
import { type MosaicTile, mosaicSteps } from './shadow-mosaic.ts';
import { type ShadowWindow, widen } from './shadow-window.ts';

/** Half floats are exact to half a metre within 2 km of their zero, which so lies amid the mountains. */
const ZERO_M = 2000;
const NO_GROUND = toHalf(-32_768);
const TEXELS_AT_ONCE = 65_536;
const EARTH_RADIUS_M = 6_371_000;

/** Unit vectors (x east, y up, z south) toward the body, seen from three places of the wide window. */
export interface LightOver {
  readonly middle: Vector3;
  readonly eastEdge: Vector3;
  readonly southEdge: Vector3;
}

const VERTEX = `
in vec3 position;
void main() { gl_Position = vec4(position, 1.0); }`;

/**
 * Lengths are texels of the window, heights metres; red is the window, green the wide one around it. A ray
 * starts a little above the ground, which keeps the grid's own steps from shading it. It may go on as far as
 * the steepest ground could rise to it, and stops once it is under ground for good.
 */
const LIGHT = `
precision highp float;
uniform highp sampler2D tH;
uniform float uN;
uniform vec3 uLight;
uniform vec3 uLightEast;
uniform vec3 uLightSouth;
uniform float uPx;
out vec4 colour;
const float REACH = ${SHADOW_REACH.toFixed(1)};
const float NO_GROUND = -2200.0;
const float HIGHEST = 2850.0;
const float SOFT = 0.012;
const float LEAST_RISE = 0.0035;
const float STEEPEST = 2.0;
float heightAt(vec2 p, bool isWide) {
  vec2 uv = p / uN;
  bool isInner = all(greaterThan(uv, vec2(0.0))) && all(lessThan(uv, vec2(1.0)));
  if (isInner && !isWide) return textureLod(tH, uv, 0.0).r;
  return textureLod(tH, (uv - 0.5) / REACH + 0.5, 0.0).g;
}
float visibility(vec2 from, bool isWide) {
  float start = heightAt(from, isWide);
  if (start < NO_GROUND) return 1.0;
  vec2 place = (from / uN - 0.5) * 2.0 / REACH;
  vec3 light = uLight + place.x * uLightEast + place.y * uLightSouth;
  float level = length(light.xz);
  vec2 way = light.xz / level;
  float rise = uPx * max(LEAST_RISE, light.y / level);
  float bend = uPx * uPx / ${(2 * EARTH_RADIUS_M).toFixed(1)};
  float unit = isWide ? REACH : 1.0;
  float margin = 0.5 * (REACH - 1.0) * uN;
  float clearance = 1.0;
  float t = unit;
  for (int i = 0; i < 160; i++) {
    vec2 p = from + way * t;
    float ray = start + 1.5 + t * (rise + t * bend);
    if (ray > HIGHEST || any(lessThan(p, vec2(-margin))) || any(greaterThan(p, vec2(uN + margin)))) break;
    float stride = unit + 0.02 * t;
    float h = heightAt(p, isWide);
    if (h > NO_GROUND) {
      clearance = min(clearance, (ray - h) / (t * uPx));
      if (clearance < -SOFT) break;
      stride = max(stride, (ray - h) / (STEEPEST * uPx));
    }
    t += stride;
  }
  return smoothstep(-SOFT, SOFT, clearance);
}
void main() {
  vec2 at = gl_FragCoord.xy;
  colour = vec4(visibility(at, false), visibility((at - 0.5 * uN) * REACH + 0.5 * uN, true), 0.0, 1.0);
}`;

/** Edges as wide as a texel would show its corners. */
const SMOOTH = `
precision highp float;
uniform sampler2D tLit;
uniform float uN;
out vec4 colour;
void main() {
  vec2 at = gl_FragCoord.xy;
  colour = 0.25 * (texture(tLit, (at + vec2(-0.5, -0.5)) / uN) + texture(tLit, (at + vec2(0.5, -0.5)) / uN)
    + texture(tLit, (at + vec2(-0.5, 0.5)) / uN) + texture(tLit, (at + 0.5) / uN));
}`;

const pass = (fragmentShader: string, uniforms: Record<string, IUniform>) =>
  new RawShaderMaterial({
    glslVersion: GLSL3,
    vertexShader: VERTEX,
    fragmentShader,
    uniforms,
    depthTest: false,
    depthWrite: false,
  });

export class ShadowBake {
  /** 1 where the light arrives: red in the window, green in the wide one. */
  readonly texture: Texture;
  readonly #renderer: WebGLRenderer;
  readonly #N: number;
  readonly #lit: WebGLRenderTarget;
  readonly #smooth: WebGLRenderTarget;
  readonly #metres: Float32Array;
  readonly #halves: Uint16Array<ArrayBuffer>;
  readonly #mosaic: DataTexture;
  readonly #scene = new Scene();
  readonly #camera = new OrthographicCamera();
  readonly #uniforms;
  readonly #light: RawShaderMaterial;
  readonly #smoothing: RawShaderMaterial;
  readonly #quad: Mesh<BufferGeometry, RawShaderMaterial>;

  constructor(renderer: WebGLRenderer, N: number) {
    this.#renderer = renderer;
    this.#N = N;
    const target = () =>
      new WebGLRenderTarget(N, N, { depthBuffer: false, generateMipmaps: false });
    this.#lit = target();
    this.#smooth = target();
    this.texture = this.#smooth.texture;
    this.#metres = new Float32Array(N * N);
    this.#halves = new Uint16Array(2 * N * N);
    this.#mosaic = new DataTexture(this.#halves, N, N, RGFormat, HalfFloatType);
    this.#mosaic.minFilter = LinearFilter;
    this.#mosaic.magFilter = LinearFilter;
    this.#mosaic.wrapS = ClampToEdgeWrapping;
    this.#mosaic.wrapT = ClampToEdgeWrapping;
    this.#uniforms = {
      tH: { value: this.#mosaic },
      uN: { value: N },
      uLight: { value: new Vector3() },
      uLightEast: { value: new Vector3() },
      uLightSouth: { value: new Vector3() },
      uPx: { value: 1 },
    };
    this.#light = pass(LIGHT, this.#uniforms);
    this.#smoothing = pass(SMOOTH, { tLit: { value: this.#lit.texture }, uN: { value: N } });
    const screen = new Float32BufferAttribute([-1, -1, 0, 3, -1, 0, -1, 3, 0], 3);
    this.#quad = new Mesh(new BufferGeometry().setAttribute('position', screen), this.#light);
    this.#quad.frustumCulled = false;
    this.#scene.add(this.#quad);
  }

  /** Gathers the heights around a window; the raster stands until `bake`, which needs the last step done. */
  *gather(w: ShadowWindow, tiles: readonly MosaicTile[], frame: Frame): Generator<void, void> {
    const metres = this.#metres;
    for (const [channel, window] of [w, widen(w)].entries()) {
      yield* mosaicSteps(metres, this.#N, window, tiles, frame);
      for (let i = 0; i < metres.length; i++) {
        const m = metres[i];
        this.#halves[2 * i + channel] = Number.isNaN(m) ? NO_GROUND : toHalf(m - ZERO_M);
        if (i % TEXELS_AT_ONCE === 0) yield;
      }
    }
    this.#mosaic.needsUpdate = true;
    this.#uniforms.uPx.value = w.S / this.#N;
  }

  bake({ middle, eastEdge, southEdge }: LightOver): void {
    const { uLight, uLightEast, uLightSouth } = this.#uniforms;
    uLight.value.copy(middle);
    uLightEast.value.subVectors(eastEdge, middle);
    uLightSouth.value.subVectors(southEdge, middle);
    const before = this.#renderer.getRenderTarget();
    this.#draw(this.#light, this.#lit);
    this.#draw(this.#smoothing, this.#smooth);
    this.#renderer.setRenderTarget(before);
  }

  #draw(material: RawShaderMaterial, target: WebGLRenderTarget): void {
    this.#quad.material = material;
    this.#renderer.setRenderTarget(target);
    this.#renderer.render(this.#scene, this.#camera);
  }

  /** The raster as it lies on the device, four bytes a texel. Slow: for measurements. */
  read(): Uint8Array {
    const bytes = new Uint8Array(4 * this.#N ** 2);
    this.#renderer.readRenderTargetPixels(this.#smooth, 0, 0, this.#N, this.#N, bytes);
    return bytes;
  }

  dispose(): void {
    this.#lit.dispose();
    this.#smooth.dispose();
    this.#mosaic.dispose();
    this.#quad.geometry.dispose();
    this.#light.dispose();
    this.#smoothing.dispose();
  }
}
