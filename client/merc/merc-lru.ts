// The scene's cache of textures: the least recently used goes first, unless something still draws it.

export interface Kept {
  /** Level, where levels matter. */
  readonly z?: number;
  readonly uploading?: boolean;
  dispose(): void;
}

/** Heights of laser surveys: the largest number of tiles for the smallest ground. */
const DEEP_Z = 17;

export class MercLRU<Value extends Kept> {
  max: number;
  readonly deepFirst: boolean;
  /** From least to most recently used. */
  readonly map = new Map<string, Value>();
  inUse: ((value: Value) => boolean) | null = null;

  constructor(max: number, { deepFirst = false } = {}) {
    this.max = max;
    this.deepFirst = deepFirst;
  }

  get size(): number {
    return this.map.size;
  }

  has(key: string): boolean {
    return this.map.has(key);
  }

  /** Leaves the order as it is. */
  peek(key: string): Value | undefined {
    return this.map.get(key);
  }

  get(key: string): Value | undefined {
    const value = this.map.get(key);
    if (value) this.#renew(key, value);
    return value;
  }

  /** A value that this one replaces stays its owner's to dispose. */
  set(key: string, value: Value): void {
    this.#renew(key, value);
    this.trim(key);
  }

  trim(protect?: string): void {
    if (this.size <= this.max) return;
    const mayGo = (key: string, value: Value) =>
      key !== protect && !value.uploading && !this.inUse?.(value);
    if (this.deepFirst) {
      for (const [key, value] of this.map) {
        if (this.size <= this.max) return;
        if ((value.z ?? 0) >= DEEP_Z && mayGo(key, value)) this.#evict(key, value);
      }
    }
    for (let steps = this.size; steps > 0 && this.size > this.max; steps--) {
      const [[key, value]] = this.map;
      if (mayGo(key, value)) this.#evict(key, value);
      else this.#renew(key, value);
    }
  }

  clear(): void {
    const values = [...this.map.values()];
    this.map.clear();
    for (const value of values) value.dispose();
  }

  #renew(key: string, value: Value): void {
    this.map.delete(key);
    this.map.set(key, value);
  }

  #evict(key: string, value: Value): void {
    this.map.delete(key);
    value.dispose();
  }
}
