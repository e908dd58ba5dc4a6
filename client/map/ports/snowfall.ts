// Falling snow, drawn over the picture of the ground.
import type { Camera, Object3D, Scene, WebGLRenderer, WebGLRenderTarget } from 'three';
import type { SkyBg } from './sky.ts';

export interface SnowfallOptions {
  /** Flakes. */
  readonly count: number;
  /** Samples a pixel, 0 for no antialiasing. */
  readonly msaa: number;
  /** Frames a second at most while nothing but the snow moves. */
  readonly fps: number;
  readonly sky: Pick<SkyBg, 'uniforms' | 'defines'>;
  /** `linked` is told before the next frame in which the object can be drawn without a wait for the driver. */
  link(object: Object3D, linked: () => void): void;
  /** The pass gave up, with the median frame time that made it, and came back. */
  onDisabled(medianMs: number): void;
  onRestored(): void;
}

export type MakeSnowfall = (renderer: WebGLRenderer, options: SnowfallOptions) => Snowfall;

export interface Snowfall {
  /** The user's switch, kept by the map. */
  wanted: boolean;
  /** 0 to 1, written by the map in every loop step. */
  strength: number;
  /** The pass gave up on a slow device. */
  disabled: boolean;
  readonly active: boolean;
  /** Seconds on the snow's own clock, by which the clouds drift too. */
  readonly time: number;
  /** Milliseconds between two frames while nothing else moves. */
  readonly interval: number;
  /** The picture without flakes, which panels blur. */
  readonly target: WebGLRenderTarget | null;
  readonly blit: { needsUpdate: boolean };
  readonly flakes: {
    readonly geometry: { setDrawRange(start: number, count: number): void };
  };
  /** Draws to the screen; `beforeCompose` runs when `target` holds the frame. */
  frame(
    scene: Scene,
    camera: Camera,
    sceneDirty: boolean,
    now: number,
    plain?: boolean,
    beforeCompose?: (() => void) | null,
  ): void;
  /** Frees the GPU memory until the next frame. */
  release(): void;
  setHold(on: boolean): void;
}
