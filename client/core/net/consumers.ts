// Who still wants a shared read. It lives as long as any of them does.

/** None stands for a consumer that wants the read whenever it lands. */
export type Alive = (() => boolean) | undefined;

const MOST_KEYS = 2048;

export class Consumers {
  readonly #byKey = new Map<string, Set<Alive>>();
  readonly #isRead: (key: string) => boolean;

  /** `isRead` tells whether a read of the key is waiting or running. */
  constructor(isRead: (key: string) => boolean) {
    this.#isRead = isRead;
  }

  /** Adds one, and answers whether any of the key's consumers still wants it. */
  add(key: string, alive: Alive): () => boolean {
    if (this.#byKey.size > MOST_KEYS) for (const old of [...this.#byKey.keys()]) this.end(old);
    const all = this.#byKey.get(key) ?? new Set<Alive>();
    this.#byKey.set(key, all.add(alive));
    return () => [...all].some(isWanting);
  }

  /** Forgets a key's consumers, unless it is being read again by now. */
  end(key: string): void {
    if (!this.#isRead(key)) this.#byKey.delete(key);
  }
}

function isWanting(alive: Alive): boolean {
  if (!alive) return true;
  try {
    return alive();
  } catch {
    return false;
  }
}
