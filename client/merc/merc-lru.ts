// The scene's cache of textures: the least recently used goes first, unless something still draws it.

export interface Kept {
  /** Level, where levels matter. */
  readonly z?: number;
  readonly uploading?: boolean;
  dispose(): void;
}

/** Heights of laser surveys: the largest number of tiles for the smallest ground. */
const DEEP_Z = 17;

interface Rules<Value> {
  readonly deepFirst?: boolean;
  /** What each takes of `max`; else all count alike. */
  readonly sizeOf?: (value: Value) => number;
}

export class MercLRU<Value extends Kept> {
  max: number;
  readonly deepFirst: boolean;
  readonly #sizeOf: ((value: Value) => number) | undefined;
  readonly #map = new Map<string, Value>();
  #held = 0;
  inUse: ((value: Value) => boolean) | null = null;

  constructor(max: number, { deepFirst = false, sizeOf }: Rules<Value> = {}) {
    this.max = max;
    this.deepFirst = deepFirst;
    this.#sizeOf = sizeOf;
  }

  /** From least to most recently used. */
  get map(): ReadonlyMap<string, Value> {
    return this.#map;
  }

  get size(): number {
    return this.#map.size;
  }

  /** How much of `max` is taken. */
  held(): number {
    return this.#held;
  }

  has(key: string): boolean {
    return this.#map.has(key);
  }

  /** Leaves the order as it is. */
  peek(key: string): Value | undefined {
    return this.#map.get(key);
  }

  get(key: string): Value | undefined {
    const value = this.#map.get(key);
    if (value) this.#renew(key, value);
    return value;
  }

  /** A value that this one replaces stays its owner's to dispose. */
  set(key: string, value: Value): void {
    this.delete(key);
    this.#held += this.#shareOf(value);
    this.#map.set(key, value);
    this.trim(key);
  }

  /** The value stays its owner's to dispose. */
  delete(key: string): void {
    const value = this.#map.get(key);
    if (value === undefined) return;
    this.#held -= this.#shareOf(value);
    this.#map.delete(key);
  }

  trim(protect?: string): void {
    let over = this.held() - this.max;
    if (over <= 0) return;
    const mayGo = (key: string, value: Value) =>
      key !== protect && !value.uploading && !this.inUse?.(value);
    const evict = (key: string, value: Value) => {
      over -= this.#shareOf(value);
      this.delete(key);
      value.dispose();
    };
    if (this.deepFirst) {
      for (const [key, value] of this.#map) {
        if (over <= 0) return;
        if ((value.z ?? 0) >= DEEP_Z && mayGo(key, value)) evict(key, value);
      }
    }
    for (let steps = this.size; steps > 0 && over > 0; steps--) {
      const [[key, value]] = this.#map;
      if (mayGo(key, value)) evict(key, value);
      else this.#renew(key, value);
    }
  }

  clear(): void {
    const values = [...this.#map.values()];
    this.#map.clear();
    this.#held = 0;
    for (const value of values) value.dispose();
  }

  #shareOf = (value: Value): number => this.#sizeOf?.(value) ?? 1;

  #renew(key: string, value: Value): void {
    this.#map.delete(key);
    this.#map.set(key, value);
  }
}
