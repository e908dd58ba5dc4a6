// Decoded terrain, least recently used first, within a cap of bytes. The page keeps a mirror of its
// worker's cache and applies the same jobs to both, so it knows which tiles the worker still has.

export interface CacheEntry<T> {
  readonly v: T;
  readonly bytes: number;
}

export class SourceCache<T> {
  readonly #maxBytes: number;
  /** In order of use, the latest last. */
  readonly #entries = new Map<string, CacheEntry<T>>();
  #bytes = 0;

  constructor(maxBytes: number) {
    this.#maxBytes = maxBytes;
  }

  get bytes(): number {
    return this.#bytes;
  }

  has(key: string): boolean {
    return this.#entries.has(key);
  }

  get(key: string): T | null {
    return this.#entries.get(key)?.v ?? null;
  }

  clear(): void {
    this.#entries.clear();
    this.#bytes = 0;
  }

  /** Takes in what is new of a job's tiles; none of them goes to make room for the others. */
  apply(keys: readonly string[], fresh: ReadonlyMap<string, CacheEntry<T>>): void {
    for (const key of keys) {
      const entry = fresh.get(key) ?? this.#entries.get(key);
      this.#drop(key);
      if (!entry) continue;
      this.#entries.set(key, entry);
      this.#bytes += entry.bytes;
    }
    const inUse = new Set(keys);
    for (const key of [...this.#entries.keys()]) {
      if (this.#bytes <= this.#maxBytes) break;
      if (!inUse.has(key)) this.#drop(key);
    }
  }

  #drop(key: string): void {
    this.#bytes -= this.#entries.get(key)?.bytes ?? 0;
    this.#entries.delete(key);
  }
}
