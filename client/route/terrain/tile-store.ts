// Decoded heights of cells or quarters: each read once, kept by a number, and read again after a failure.

import type { Clock } from '../../core/runtime.ts';

/** While a stand-in answers, the tile's own file is asked for again, */
const RETRY_MS = 30_000;
/** and on a silent link the next one to need it waits no longer than this. */
const PATIENCE_MS = 4000;

export interface HeldTile<Heights> {
  readonly heights: Heights;
  /** Degrees between the samples that the heights were made from. */
  readonly step: number;
  /** Coarser heights or the map's drawn ground, for want of the tile's own file. */
  readonly isStandIn?: boolean;
}

export interface TileReader<Heights> {
  /** Null where there is no terrain model. Rejects when it could not be read. */
  read(key: string): Promise<HeldTile<Heights> | null>;
  /** Changes when a tile may have come that was not there, or that another one stands in for. */
  epoch(): unknown;
  /** For those that have stand-ins. */
  readonly after?: Clock['after'];
  /** Lets go of the memory of heights that `clear` drops, or that come after it. */
  free?(heights: Heights): void;
}

export class TileStore<Heights> {
  readonly #reader: TileReader<Heights>;
  readonly #most: number;
  /** In order of use, the latest last. */
  readonly #held = new Map<string, HeldTile<Heights>>();
  /** With the epoch in which a tile was missing, or had a stand-in. */
  readonly #loads = new Map<string, { promise: Promise<void>; epoch?: unknown }>();
  readonly #failed = new Set<string>();
  #generation = 0;
  /** Moves whenever a tile has come, or is known to be missing. */
  revision = 0;

  constructor(reader: TileReader<Heights>, most = Infinity) {
    this.#reader = reader;
    this.#most = most;
  }

  /** Not a use: see `touch`. */
  peek(key: string): HeldTile<Heights> | undefined {
    return this.#held.get(key);
  }

  /** Nothing better is to come: it was read as it is published, or there is none. */
  isSettled(key: string): boolean {
    const tile = this.#held.get(key);
    return tile ? !tile.isStandIn : 'epoch' in (this.#loads.get(key) ?? {});
  }

  /** Nothing answers for it, or a stand-in does. */
  hasFailed(key: string): boolean {
    return this.#failed.has(key) || this.#held.get(key)?.isStandIn === true;
  }

  touch(key: string): void {
    const tile = this.#held.get(key);
    if (!tile) return;
    this.#held.delete(key);
    this.#held.set(key, tile);
  }

  /** Never rejects. */
  load(key: string): Promise<void> {
    const known = this.#loads.get(key);
    const isPoor = known && 'epoch' in known;
    if (known && !(isPoor && known.epoch !== this.#reader.epoch())) {
      this.touch(key);
      return known.promise;
    }
    const reading = this.#read(key);
    const isAgain = !known && this.#held.has(key);
    const promise = isAgain ? Promise.race([reading, this.#patience()]) : reading;
    this.#loads.set(key, { promise });
    return promise;
  }

  clear(): void {
    this.#generation++;
    this.revision++;
    for (const { heights } of this.#held.values()) this.#reader.free?.(heights);
    this.#held.clear();
    this.#loads.clear();
    this.#failed.clear();
  }

  #patience(): Promise<void> {
    return new Promise((end) => void this.#reader.after?.(PATIENCE_MS, end));
  }

  async #read(key: string): Promise<void> {
    const generation = this.#generation;
    const epoch = this.#reader.epoch();
    let tile: HeldTile<Heights> | null = null;
    let isFailed = false;
    try {
      tile = await this.#reader.read(key);
    } catch {
      isFailed = true;
    }
    if (generation !== this.#generation) {
      if (tile) this.#reader.free?.(tile.heights);
      return;
    }
    if (isFailed) {
      this.#loads.delete(key);
      this.#failed.add(key);
      return;
    }
    this.#failed.delete(key);
    this.revision++;
    if (!tile || tile.isStandIn) Object.assign(this.#loads.get(key) ?? {}, { epoch });
    if (!tile) return;
    this.#held.delete(key);
    this.#held.set(key, tile);
    if (tile.isStandIn) {
      this.#reader.after?.(RETRY_MS, () => {
        if (this.#held.get(key) === tile) this.#loads.delete(key);
      });
    }
    for (const oldest of this.#held.keys()) {
      if (this.#held.size <= this.#most) break;
      this.#held.delete(oldest);
      this.#loads.delete(oldest);
    }
  }
}
