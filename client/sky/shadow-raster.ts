// The shadows on the ground around the look point: gathers its heights piece by piece while the camera moves,
// and follows the light over them anew when it has changed. Read only once shadows are switched on.
import { type Texture, Vector3, type WebGLRenderer } from 'three';
import type { SkyPosition } from '../core/days/sun-position.ts';
import type { Clock } from '../core/runtime.ts';
import { createSlices, type IsLate, type Slices, whenLate } from '../core/slices.ts';
import type { Frame } from '../geo/frame.ts';
import type { CastShadows } from '../map/ports/cast-shadows.ts';
import { towards } from './bodies.ts';
import { ShadowBake } from './shadow-bake.ts';
import { mercMosaicSignature } from './shadow-mosaic.ts';
import { type ShadowWindow, tilesUnder, wantWindow, widen } from './shadow-window.ts';

type View = Pick<Parameters<CastShadows['update']>[0], 'scene' | 'frame' | 'target' | 'dist'>;

/** Texels a side, and how often new ground in an unchanged window is taken in. */
const RASTER = { coarse: { N: 512, everyMs: 700 }, fine: { N: 1024, everyMs: 450 } };

export interface CastingLight {
  /** Changes with the hour and the body. */
  readonly key: string;
  from(lat: number, lon: number): Readonly<SkyPosition>;
}

export interface ShadowRasterOptions {
  readonly renderer: WebGLRenderer;
  readonly coarse: boolean;
  readonly clock: Clock;
  poke(): void;
}

export class ShadowRaster {
  readonly N: number;
  readonly texture: Texture;
  /** Of the raster; null until there is one. */
  window: ShadowWindow | null = null;
  readonly #options: ShadowRasterOptions;
  readonly #everyMs: number;
  readonly #slices: Slices;
  readonly #bake: ShadowBake;
  readonly #light = { middle: new Vector3(), eastEdge: new Vector3(), southEdge: new Vector3() };
  #scene: View['scene'] | null = null;
  /** Of the heights gathered last, and how often any were. */
  #gathered: ShadowWindow | null = null;
  #gatherings = 0;
  #gatheredMs = Number.NEGATIVE_INFINITY;
  /** Of the heights gathered last, or of those being gathered. */
  #signature = '';
  /** What the signature was last worked out for. */
  #seen = '';
  #bakedFor = '';
  #cancelRetry: (() => void) | undefined;

  constructor(options: ShadowRasterOptions) {
    const { N, everyMs } = options.coarse ? RASTER.coarse : RASTER.fine;
    this.N = N;
    this.#options = options;
    this.#everyMs = everyMs;
    this.#slices = createSlices(options.clock);
    this.#bake = new ShadowBake(options.renderer, N);
    this.texture = this.#bake.texture;
  }

  /** Once a loop step; true when the shadows changed. */
  update(view: View, light: CastingLight): boolean {
    if (view.scene !== this.#scene) {
      this.forget();
      this.#scene = view.scene;
    }
    const hasChanged = this.#followLight(view.frame, light);
    // After the light: what has been gathered goes to the device there, before it is written over.
    if (view.scene.cov) this.#followView(view);
    return hasChanged;
  }

  /** The raster's content is lost, or belongs to other ground. */
  forget(): void {
    this.#slices.cancel();
    this.#gathered = null;
    this.window = null;
    this.#signature = '';
    this.#seen = '';
    this.#bakedFor = '';
  }

  read = () => this.#bake.read();

  dispose(): void {
    this.forget();
    this.#cancelRetry?.();
    this.#scene?.keepHeights([]);
    this.#bake.dispose();
  }

  #followLight(frame: Frame, light: CastingLight): boolean {
    const w = this.#gathered;
    const key = `${this.#gatherings} ${light.key}`;
    if (!w || key === this.#bakedFor) return false;
    this.#bakedFor = key;
    this.window = w;
    this.#bake.bake(this.#lightOver(w, frame, light));
    return true;
  }

  /** Sees to the heights of the view's window; they come in a later step. */
  #followView(view: View): void {
    if (this.#slices.isBusy) return;
    const { scene, frame } = view;
    const w = wantWindow(view.target, view.dist);
    const place = [w.x0, w.z0, w.S].join();
    const seen = `${place},${scene.heightsRevision}`;
    if (seen === this.#seen) return;
    const tiles = [...scene.heightTiles()];
    const wide = widen(w);
    const signature = [w, wide].map((each) => mercMosaicSignature(tiles, each, this.N)).join(' ');
    const hasMoved = !this.#signature.startsWith(`${place},`);
    if (signature !== this.#signature) {
      const { clock, poke } = this.#options;
      const waitMs = this.#gatheredMs + this.#everyMs - clock.ticksMs();
      if (!hasMoved && waitMs > 0) {
        this.#cancelRetry ??= clock.after(waitMs, () => {
          this.#cancelRetry = undefined;
          poke();
        });
        return;
      }
      if (hasMoved) {
        scene.keepHeights([w, wide].flatMap((each) => tilesUnder(each, this.N, frame)));
      }
      this.#signature = signature;
      this.#gatheredMs = clock.ticksMs();
      this.#slices.run(
        (isLate) => this.#gather(this.#bake.gather(w, tiles, frame), w, isLate),
        true,
      );
    }
    this.#seen = seen;
  }

  /** The raster stands until all heights are there. */
  *#gather(steps: Iterator<void>, w: ShadowWindow, isLate: IsLate): Generator<void> {
    yield; // the frame goes first
    yield* whenLate(steps, isLate);
    this.#gathered = w;
    this.#gatherings++;
    this.#options.poke();
  }

  /** Every place has its own sun: seen from the look point, shadows would creep as the camera moves. */
  #lightOver(w: ShadowWindow, frame: Frame, light: CastingLight) {
    const { x0, z0, S } = widen(w);
    const { middle, eastEdge, southEdge } = this.#light;
    const look = (x: number, z: number, out: Vector3) => {
      const [lon, lat] = frame.toGeo(x, z);
      towards(light.from(lat, lon), out);
    };
    look(x0 + S / 2, z0 + S / 2, middle);
    look(x0 + S, z0 + S / 2, eastEdge);
    look(x0 + S / 2, z0 + S, southEdge);
    return this.#light;
  }
}
