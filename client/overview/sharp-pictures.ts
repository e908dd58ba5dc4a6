// Sharper pictures of the day's snow, node by node, worn by the meshes that somebody looks at.
import type { Clock } from '../core/runtime.ts';
import type { Frame } from '../geo/frame.ts';
import { nodeBounds, worldRect } from '../geo/overview-geo.ts';
import type { WorldRect } from '../geo/rectangles.ts';
import type { CellStore } from '../ground/cells/cell-store.ts';
import { EMPTY_RGBA } from '../ground/placeholders.ts';
import type { MeshUniforms } from '../ground/shader/terrain-uniforms.ts';
import type { PictureFile } from './day-index.ts';
import type { DayPicture } from './day-picture.ts';

/** A day's pictures by node; another day is another object. */
export interface SharpList {
  readonly folder: string;
  readonly nodes: Readonly<Record<string, PictureFile>>;
}

interface Worn extends DayPicture {
  readonly rect: WorldRect;
  /** Meshes come and go all day, and hold heights and imagery. */
  readonly wearers: WeakRef<MeshUniforms>[];
}

const PARALLEL = 4;
/** A picture that could not be read rests before it is asked for again. */
const REST_MS = 30_000;

export interface SharpParts {
  readonly store: Pick<CellStore, 'animate' | 'changed'>;
  readonly frame: Frame;
  /** Pictures kept at most. */
  readonly cap: number;
  /** Null when nobody wants it any more. */
  read(url: string, file: PictureFile, isWanted: () => boolean): Promise<DayPicture | null>;
  /** Meshes may ask anew: a picture has come, or one that failed has rested. */
  changed(): void;
  readonly clock: Pick<Clock, 'after'>;
}

export class SharpPictures {
  list: SharpList | null = null;
  readonly #parts: SharpParts;
  /** In order of use, the latest last. */
  readonly #held = new Map<string, Worn>();
  /** By node, the smallest first. */
  readonly #waiting = new Map<string, number>();
  readonly #reading = new Set<string>();
  readonly #resting = new Set<string>();

  constructor(parts: SharpParts) {
    this.#parts = parts;
  }

  /** Asks for a node's picture on one mesh. */
  use(uniforms: MeshUniforms, key: string, order = 0): void {
    if (!this.list || !Object.hasOwn(this.list.nodes, key)) return;
    if (this.#held.has(key)) {
      this.wear(uniforms, key);
      return;
    }
    if (this.#reading.has(key) || this.#resting.has(key)) return;
    this.#waiting.set(key, Math.min(order, this.#waiting.get(key) ?? Infinity));
  }

  pump(): void {
    const byOrder = [...this.#waiting].sort(([, a], [, b]) => a - b);
    for (const [key] of byOrder.slice(0, PARALLEL - this.#reading.size)) {
      this.#waiting.delete(key);
      void this.#read(key);
    }
  }

  wear(uniforms: MeshUniforms, key: string, fade = true): void {
    const picture = this.#held.get(key);
    if (!picture) return;
    if (uniforms.ov1Tex.value !== picture.texture) {
      uniforms.ov1Tex.value = picture.texture;
      uniforms.ov1Rect.value.set(...picture.rect);
      if (fade) this.#parts.store.animate(uniforms.ov1On, 1, undefined, 0);
      else uniforms.ov1On.value = 1;
      picture.wearers.push(new WeakRef(uniforms));
    }
    this.#held.delete(key);
    this.#held.set(key, picture);
  }

  /** Another day's list, or none. */
  replace(list: SharpList | null): void {
    for (const key of [...this.#held.keys()]) this.#free(key);
    this.#waiting.clear();
    this.#resting.clear();
    this.#reading.clear();
    this.list = list;
  }

  #free(key: string): void {
    const picture = this.#held.get(key)!;
    this.#held.delete(key);
    for (const wearer of picture.wearers) {
      const uniforms = wearer.deref();
      if (uniforms?.ov1Tex.value !== picture.texture) continue;
      uniforms.ov1Tex.value = EMPTY_RGBA;
      this.#parts.store.animate(uniforms.ov1On, 0, undefined, 0);
    }
    picture.dispose();
    this.#parts.store.changed();
  }

  #rest(key: string, error: unknown, isWanted: () => boolean): void {
    this.#resting.add(key);
    if ((error as { status?: number }).status === 404) return;
    this.#parts.clock.after(REST_MS, () => {
      if (!isWanted()) return;
      this.#resting.delete(key);
      this.#parts.changed();
    });
  }

  async #read(key: string): Promise<void> {
    const list = this.list!;
    const file = list.nodes[key]!;
    const isWanted = () => this.list === list;
    this.#reading.add(key);
    try {
      const picture = await this.#parts.read(list.folder + file.file, file, isWanted);
      if (!picture) return;
      const rect = worldRect(this.#parts.frame, nodeBounds(key)!);
      this.#held.set(key, { ...picture, rect, wearers: [] });
      for (const oldest of [...this.#held.keys()]) {
        if (this.#held.size <= this.#parts.cap) break;
        this.#free(oldest);
      }
      this.#parts.changed();
    } catch (error) {
      // The range's own picture stays there.
      if (isWanted()) this.#rest(key, error, isWanted);
    } finally {
      if (isWanted()) {
        this.#reading.delete(key);
        this.pump();
      }
    }
  }
}
