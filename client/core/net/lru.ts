// A bounded cache that owns its values: the least recently used goes first, unless something still
// draws it, and what goes is disposed. One load runs for a key at a time.

/**
 * How many values in use one more passes over, to find some to let go. A far view holds thousands, and to look
 * through all of them each time takes seconds.
 */
const MOST_PASSED = 8;

interface Disposable {
  dispose?(): void;
}

/** A load whose cache no longer wants it when it lands. */
function staleLoad(key: string): Error {
  return Object.assign(new Error(`stale ${key}`), { stale: true as const, key });
}

export class LRU<Value extends object> {
  readonly max: number;
  /** From least to most recently used. */
  readonly map = new Map<string, Value>();
  /** Loads in flight; an owner that deletes a mark disowns its load. */
  readonly pending = new Map<string, Promise<Value>>();
  /** Whether something still draws or holds a value. */
  inUse: ((value: Value, key: string) => boolean) | undefined;
  /** Whether the cache may still hold a key when its load lands. */
  keep: ((key: string) => boolean) | undefined;

  constructor(max = 24) {
    this.max = max;
  }

  get(key: string): Value | undefined {
    const value = this.map.get(key);
    if (value !== undefined) this.#touch(key, value);
    return value;
  }

  has(key: string): boolean {
    return this.map.has(key);
  }

  /** A value that this one replaces stays its owner's to dispose. */
  set(key: string, value: Value): void {
    this.#touch(key, value);
    let passed = 0;
    for (const [oldest, old] of this.map) {
      if (this.map.size <= this.max || oldest === key) return;
      if (!this.inUse?.(old, oldest)) this.delete(oldest);
      else if (passed++ < MOST_PASSED) this.#touch(oldest, old);
      else return;
    }
  }

  load(
    key: string,
    factory: () => Promise<Value>,
    keep: ((key: string) => boolean) | undefined = this.keep,
  ): Promise<Value> {
    const held = this.get(key);
    if (held !== undefined) return Promise.resolve(held);
    const running = this.pending.get(key);
    if (running) return running;
    const load: Promise<Value> = factory().then(
      (value) => {
        const isMine = this.pending.get(key) === load;
        if (isMine) this.pending.delete(key);
        if (!isMine || (keep && !keep(key))) {
          (value as Disposable).dispose?.();
          throw staleLoad(key);
        }
        this.set(key, value);
        return value;
      },
      (error: unknown) => {
        if (this.pending.get(key) === load) this.pending.delete(key);
        throw error;
      },
    );
    this.pending.set(key, load);
    return load;
  }

  delete(key: string): void {
    const value = this.map.get(key);
    this.map.delete(key);
    (value as Disposable | undefined)?.dispose?.();
  }

  clear(): void {
    const values = [...this.map.values()];
    this.map.clear();
    this.pending.clear();
    for (const value of values) (value as Disposable).dispose?.();
  }

  #touch(key: string, value: Value): void {
    this.map.delete(key);
    this.map.set(key, value);
  }
}
