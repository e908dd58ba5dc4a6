// The queue through which everything reaches the GPU, a few milliseconds' worth a frame.
import type { Texture, WebGLRenderer } from 'three';

/**
 * The smallest goes first: 0 is what the page waits for most. 2 is done only while the page is idle. A
 * function is asked anew whenever the next job is chosen.
 */
export type UploadPriority = number | (() => number);

/** `add` as the cell store and the terrain scene are handed it. */
export type Upload = (
  texture: Texture,
  alive: () => boolean,
  options?: { onFail?: () => void; prio?: UploadPriority },
) => Promise<boolean>;

export interface UploadQueue {
  /** Jobs that wait. */
  readonly q: { readonly length: number };
  /** Jobs of the last frame that were not idle work. */
  readonly lastFrameFg: number;
  /** Whether anything waits that is no idle work. */
  hasForeground(): boolean;
  /** Set with the renderer; without one every job is done at once. */
  renderer: WebGLRenderer | null;
  /** Draws the next frame; `wake` only lets the loop run. */
  poke: (() => void) | null;
  wake: (() => void) | null;

  /**
   * False when the upload failed or `alive` said no at its turn. A compressed texture may fail later:
   * `onFail` is told. Its `mipmaps` are let go after a while; `userData.bytes` tells their size.
   */
  add(
    texture: Texture,
    onFail?: (() => void) | null,
    alive?: (() => boolean) | null,
    prio?: UploadPriority,
  ): Promise<boolean>;

  /** Runs the task in a frame's share of time, or answers false when `alive` says no at its turn. */
  prepare<Value>(
    task: () => Value | Promise<Value>,
    alive?: (() => boolean) | null,
    prio?: UploadPriority,
  ): Promise<Value | false>;

  /** A frame's share of the work; answers how many jobs ran. `allowLow` (true) lets idle work run. */
  pump(renderer?: WebGLRenderer | null, options?: { allowLow?: boolean }): number;

  /** Counts and rounded milliseconds, for diagnosis. */
  stat(): Readonly<Record<string, number>>;
}
