// Shadows that mountains cast on each other, and with them the hour that the map shows.
import type { Vector3Like, WebGLRenderer } from 'three';
import type { Clock } from '../../core/runtime.ts';
import type { Frame } from '../../geo/frame.ts';
import type { SharedUniforms } from '../../ground/shader/terrain-uniforms.ts';
import type { MapTerrainScene } from '../scene/terrain-scene.ts';
import type { SkyBodies } from './sky.ts';

export interface CastShadowsOptions {
  readonly renderer: WebGLRenderer;
  /** A phone: a smaller raster. */
  readonly coarse: boolean;
  readonly clock: Clock;
  /** Minutes of the day to start at, as if somebody had set them. */
  readonly time?: number;
  /** The shown day; null before there is one. */
  date(): string | null;
  poke(): void;
}

export interface CastShadows {
  readonly on: boolean;
  /** Minutes of the day as somebody set them; null is the present time, or ten on a day ahead. */
  readonly override: number | null;
  /** Over the look point at the hour shown; null while no day is. */
  readonly bodies: SkyBodies | null;
  /** Which of them casts the shadows. */
  readonly light: 'sun' | 'moon';
  /** Minutes of the day shown, in Vienna. */
  minutes(): number;
  setOn(on: boolean): void;
  setTime(minutes: number | null): void;
  /** Calls back when the hour is set or the shadows are switched; the answer ends that. */
  listen(changed: () => void): () => void;
  /** Once a loop step; true when the picture changed. `target` is the look point, `dist` metres. */
  update(view: {
    readonly scene: MapTerrainScene;
    readonly shared: SharedUniforms;
    readonly frame: Frame;
    readonly target: Vector3Like;
    readonly dist: number;
  }): boolean;
  resetGL(): void;
  /** For tests and measurements: four bytes a texel from the north-west, the first 0 in shadow. */
  probe(): {
    readonly N: number;
    readonly window: { readonly x0: number; readonly z0: number; readonly S: number };
    readonly bytes: Uint8Array;
  } | null;
}
