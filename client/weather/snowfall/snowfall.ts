// Snow falling between the camera and the mountains. The ground is drawn into a picture of its own, and
// only when it has changed: all other frames copy that picture and draw some thousand points over it.
import {
  type Camera,
  DepthTexture,
  LinearFilter,
  Scene,
  UnsignedIntType,
  Vector2,
  type WebGLRenderer,
  WebGLRenderTarget,
} from 'three';
import { browserRuntime, type Clock } from '../../core/runtime.ts';
import type {
  MakeSnowfall,
  SnowfallOptions,
  Snowfall as SnowfallPort,
} from '../../map/ports/snowfall.ts';
import { Flakes } from './flakes.ts';
import { FrameWatch } from './frame-watch.ts';
import { GroundCopy } from './ground-copy.ts';

const ONE = new Vector2(1, 1);
export const RETRY_MS = 30_000;
const FIRST_FRAME_MS = 16;
/** A stall never makes the snow jump. */
const LONGEST_STEP_MS = 100;
/** Slower frames are those of a throttled page and tell nothing about the device. */
const THROTTLED_MS = 150;
/** Just under 30 frames a second. */
const BUDGET_MS = 34;
const BUDGET_INTERVALS = 1.6;

export interface SnowfallHost {
  readonly clock: Pick<Clock, 'after'>;
  readonly page: Pick<Document, 'hidden' | 'addEventListener'>;
}

type DrawingRenderer = Pick<
  WebGLRenderer,
  'autoClear' | 'clear' | 'getDrawingBufferSize' | 'render' | 'setRenderTarget'
>;

export class Snowfall implements SnowfallPort {
  wanted = false;
  disabled = false;
  hold = false;
  time = 0;
  readonly interval: number;
  readonly target: WebGLRenderTarget;
  readonly flakes: Flakes;
  readonly #copy: GroundCopy;
  readonly #overlay = new Scene();
  readonly #renderer: DrawingRenderer;
  readonly #options: SnowfallOptions;
  readonly #host: SnowfallHost;
  readonly #watch = new FrameWatch();
  readonly #size = new Vector2();
  #strength = 0;
  /** The driver links its programs once some is to fall. */
  #isAsked = false;
  #isLinked = false;
  #isAllocated = true;
  #lastMs = 0;
  #cancelRetry: (() => void) | undefined;

  constructor(renderer: DrawingRenderer, options: SnowfallOptions, host: SnowfallHost) {
    this.#renderer = renderer;
    this.#options = options;
    this.#host = host;
    this.interval = 1000 / options.fps;
    this.#readSize();
    const { x, y } = this.#size;
    this.target = new WebGLRenderTarget(x, y, {
      samples: options.msaa,
      minFilter: LinearFilter,
      magFilter: LinearFilter,
      depthTexture: new DepthTexture(x, y, UnsignedIntType),
    });
    this.#copy = new GroundCopy(this.target, options.sky);
    this.flakes = new Flakes(options.count, options.sky.uniforms.haze, this.target.depthTexture);
    this.#overlay.add(this.#copy, this.flakes);
    host.page.addEventListener('visibilitychange', () => this.#watch.restart());
  }

  get strength(): number {
    return this.#strength;
  }

  set strength(to: number) {
    this.#strength = to;
    if (to === 0 || this.#isAsked) return;
    this.#isAsked = true;
    this.#options.link(this.#overlay, () => {
      this.#isLinked = true;
    });
  }

  get active(): boolean {
    return this.strength > 0 && this.#isLinked && !this.disabled && !this.hold;
  }

  get blit(): GroundCopy['material'] {
    return this.#copy.material;
  }

  frame(
    scene: Scene,
    camera: Camera,
    sceneDirty: boolean,
    now: number,
    plain = false,
    beforeCompose: (() => void) | null = null,
  ): void {
    const renderer = this.#renderer;
    const isDirty = this.#fitTarget() || sceneDirty;
    const sinceMs = this.#lastMs ? now - this.#lastMs : FIRST_FRAME_MS;
    this.#lastMs = now;
    const sinceS = Math.min(sinceMs, LONGEST_STEP_MS) / 1000;
    this.time += sinceS;

    if (isDirty) this.#drawGround(scene, camera);
    beforeCompose?.();

    const { time, strength } = this;
    this.#copy.update(camera, time, !plain);
    this.flakes.update({ camera, time, sinceS, strength, size: this.#size });
    this.flakes.visible = !plain && strength > 0;
    const { autoClear } = renderer;
    renderer.autoClear = false;
    renderer.clear(true, false, false);
    renderer.render(this.#overlay, camera);
    renderer.autoClear = autoClear;
    if (!plain) this.#measure(sinceMs, isDirty);
  }

  release(): void {
    if (!this.#isAllocated) return;
    this.#isAllocated = false;
    this.target.dispose();
  }

  setHold(on: boolean): void {
    this.hold = on;
    this.#cancelRetry?.();
    if (on) return;
    this.disabled = false;
    this.#watch.restart();
    this.#show(this.#options.count);
  }

  dispose(): void {
    this.target.dispose();
    this.#copy.dispose();
    this.flakes.dispose();
  }

  #readSize(): void {
    this.#renderer.getDrawingBufferSize(this.#size).floor().max(ONE);
  }

  #drawGround(scene: Scene, camera: Camera): void {
    const renderer = this.#renderer;
    renderer.setRenderTarget(this.target);
    renderer.render(scene, camera);
    renderer.setRenderTarget(null);
  }

  /** True when the target has lost its picture. */
  #fitTarget(): boolean {
    this.#readSize();
    const { x, y } = this.#size;
    const isResized = x !== this.target.width || y !== this.target.height;
    if (isResized) this.target.setSize(x, y);
    const isEmpty = isResized || !this.#isAllocated;
    this.#isAllocated = true;
    return isEmpty;
  }

  /** Only frames that drew nothing but the snow tell what the snow costs. */
  #measure(frameMs: number, isDirty: boolean): void {
    const watch = this.#watch;
    if (isDirty || !this.active) watch.warmUp();
    else if (frameMs > THROTTLED_MS || this.#host.page.hidden) watch.restart();
    else {
      const medianMs = watch.add(frameMs) ?? 0;
      const budgetMs = Math.max(BUDGET_MS, BUDGET_INTERVALS * this.interval);
      if (medianMs > budgetMs) this.#saveWork(medianMs);
    }
  }

  /** Half the flakes, and none when a quarter is too many. */
  #saveWork(medianMs: number): void {
    const { count, onDisabled } = this.#options;
    const shown = this.#shown();
    if (shown > count / 4) {
      this.#show(Math.floor(shown / 2));
      return;
    }
    this.disabled = true;
    this.strength = 0;
    onDisabled(medianMs);
    this.#retryLater();
  }

  #retryLater(): void {
    this.#cancelRetry?.();
    if (this.hold) return;
    this.#cancelRetry = this.#host.clock.after(RETRY_MS, () => {
      // The reader may have switched the snow back on.
      if (!this.disabled || this.hold) return;
      this.disabled = false;
      this.#watch.restart();
      this.#show(2 * this.#shown());
      this.#options.onRestored();
    });
  }

  /** The map shows all of them again by the same range. */
  #shown(): number {
    return Math.min(this.#options.count, this.flakes.geometry.drawRange.count);
  }

  #show(count: number): void {
    this.flakes.geometry.setDrawRange(0, count < this.#options.count ? count : Infinity);
  }
}

export const makeSnowfall: MakeSnowfall = (renderer, options) =>
  new Snowfall(renderer, options, { clock: browserRuntime, page: document });
