// The map's picture, blurred by up to 24 pixels, from which every panel takes what it needs. Each level blurs the
// one before further.
import type { Texture, WebGLRenderTarget } from 'three';
import { passMaterial, picture, type ScreenPass } from './screen-pass.ts';

/** CSS pixels to one of each level. The first is their mean, in which no thin line is missed. */
const LEVEL_PX = [4, 8, 8, 16];
const [MEAN_PX] = LEVEL_PX;
/** Reading between a level's pixels blurs it too: what that adds to the square of a sigma, on average. */
const readingBlur = (px: number) => px ** 2 / 6;
/** CSS pixels, as the levels are read. */
export const LEVEL_SIGMA = [Math.sqrt(MEAN_PX ** 2 / 12 + readingBlur(MEAN_PX)), 6, 12, 24];
/** Of a sigma, from one tap to the next. */
const STEP = 0.75;
const bell = [0, 1, 2].map((steps) => Math.exp(-((steps * STEP) ** 2) / 2));
const WEIGHTS = bell.map((weight) => weight / (bell[0] + 2 * bell[1] + 2 * bell[2]));

const MEAN_FRAG = `
precision highp float;
uniform sampler2D src;
uniform vec2 stepUv;
uniform int taps;
in vec2 at;
out vec4 drawn;
void main() {
  vec3 sum = vec3(0.0);
  vec2 first = at - 0.5 * float(taps - 1) * stepUv;
  for (int y = 0; y < taps; y++) {
    for (int x = 0; x < taps; x++) {
      sum += textureLod(src, first + vec2(x, y) * stepUv, 0.0).rgb;
    }
  }
  drawn = vec4(sum / float(taps * taps), 1.0);
}`;

const PYR_FRAG = `
precision highp float;
uniform sampler2D src;
uniform vec2 stepUv;
in vec2 at;
out vec4 drawn;
const float w[3] = float[](${WEIGHTS.map((weight) => weight.toFixed(6))});
void main() {
  vec3 sum = vec3(0.0);
  for (int y = -2; y <= 2; y++) {
    for (int x = -2; x <= 2; x++) {
      sum += w[abs(x)] * w[abs(y)] * textureLod(src, at + vec2(x, y) * stepUv, 0.0).rgb;
    }
  }
  drawn = vec4(sum, 1.0);
}`;

/** Lays a share of one picture over another. */
const MIX_FRAG = `
precision highp float;
uniform sampler2D src;
uniform float k;
in vec2 at;
out vec4 drawn;
void main() {
  drawn = vec4(texture(src, at).rgb, k);
}`;

export interface ScreenSize {
  /** CSS pixels. */
  readonly width: number;
  readonly height: number;
  /** Device pixels to one of them. */
  readonly dpr: number;
}

interface Level {
  /** As it was last blurred, and with what came before still in it. */
  readonly a: WebGLRenderTarget;
  readonly o2: WebGLRenderTarget;
  /** `o2` holds a picture. */
  isSeeded: boolean;
}

export class BlurPyramid {
  readonly #pass: ScreenPass;
  /** The coarse levels follow every so many changed pictures. */
  readonly #refresh: number;
  /** Pictures that go on showing in the coarse levels, for a blur of the motion. */
  readonly #trail: number;
  readonly #levels: Level[] = LEVEL_SIGMA.map(() => ({
    a: picture(),
    o2: picture(),
    isSeeded: false,
  }));
  readonly #mean = passMaterial(MEAN_FRAG, {
    uniforms: { src: { value: null }, stepUv: { value: [0, 0] }, taps: { value: 1 } },
  });
  readonly #blur = passMaterial(PYR_FRAG, {
    uniforms: { src: { value: null }, stepUv: { value: [0, 0] } },
  });
  readonly #mix = passMaterial(MIX_FRAG, {
    transparent: true,
    uniforms: { src: { value: null }, k: { value: 1 } },
  });
  readonly materials = [this.#mean, this.#blur, this.#mix];
  #changes = 0;
  #isStale = false;
  #trailLeft = 0;

  constructor(pass: ScreenPass, { refresh, trail }: { refresh: number; trail: number }) {
    this.#pass = pass;
    this.#refresh = refresh;
    this.#trail = trail;
  }

  /** It has more to draw, though the map's picture stays. */
  get isDue(): boolean {
    return this.#isStale || this.#trailLeft > 0;
  }

  /** From the finest. */
  get pictures(): readonly Texture[] {
    return this.#levels.map(({ a, o2 }, at) => (this.#trails(at) ? o2 : a).texture);
  }

  /** `changed`: the picture is another one than before. */
  update(source: Texture, changed: boolean, size: ScreenSize): void {
    const isResized = this.#fit(size);
    const isNew = changed || isResized;
    if (isNew) this.#changes++;
    if (isNew || this.#isStale) {
      const isWhole = isResized || this.#isStale || this.#changes % this.#refresh === 0;
      this.#build(source, isWhole ? this.#levels.length : 1, size);
      this.#isStale = !isWhole;
      this.#trailLeft = this.#trail > 1 ? 3 * this.#trail : 0;
    } else if (this.#trailLeft > 0) {
      this.#trailLeft--;
      this.#follow(this.#levels.length);
    }
  }

  /** The graphics card has lost the pictures. */
  reset(): void {
    this.#isStale = true;
    for (const level of this.#levels) level.isSeeded = false;
  }

  /** The finest level always shows the map as it is. */
  #trails(level: number): boolean {
    return level > 0 && this.#trail > 1;
  }

  #fit({ width, height }: ScreenSize): boolean {
    let isResized = false;
    for (const [at, level] of this.#levels.entries()) {
      const [w, h] = [width, height].map((px) => Math.max(1, Math.ceil(px / LEVEL_PX[at])));
      if (level.a.width === w && level.a.height === h) continue;
      level.a.setSize(w, h);
      if (this.#trails(at)) level.o2.setSize(w, h);
      level.isSeeded = false;
      isResized = true;
    }
    return isResized;
  }

  #build(source: Texture, count: number, { width, height, dpr }: ScreenSize): void {
    // A tap between four pixels reads their mean.
    const taps = Math.max(1, Math.round((MEAN_PX * dpr) / 2));
    const mean = this.#mean.uniforms;
    mean.src.value = source;
    mean.taps.value = taps;
    mean.stepUv.value = [MEAN_PX / taps / width, MEAN_PX / taps / height];
    this.#pass.draw(this.#mean, this.#levels[0].a);
    const { src, stepUv } = this.#blur.uniforms;
    for (let at = 1; at < count; at++) {
      const square = LEVEL_SIGMA[at] ** 2 - LEVEL_SIGMA[at - 1] ** 2 - readingBlur(LEVEL_PX[at]);
      const stepPx = STEP * Math.sqrt(square);
      stepUv.value = [stepPx / width, stepPx / height];
      src.value = this.#levels[at - 1].a.texture;
      this.#pass.draw(this.#blur, this.#levels[at].a);
    }
    this.#follow(count);
  }

  #follow(count: number): void {
    const { src, k } = this.#mix.uniforms;
    for (const [at, level] of this.#levels.slice(0, count).entries()) {
      if (!this.#trails(at)) continue;
      src.value = level.a.texture;
      k.value = level.isSeeded ? 1 / this.#trail : 1;
      this.#pass.draw(this.#mix, level.o2);
      level.isSeeded = true;
    }
  }
}
