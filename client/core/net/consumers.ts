// Who still wants a shared read. It lives as long as any of them does.

/** None stands for a consumer that wants the read whenever it lands. */
export type Alive = (() => boolean) | undefined;

export class Consumers {
  readonly #byKey = new Map<string, Set<Alive>>();
  readonly #isRead: (key: string) => boolean;

  /** `isRead` tells whether a read of the key is waiting or running. */
  constructor(isRead: (key: string) => boolean) {
    this.#isRead = isRead;
  }

  /** Adds one, and answers whether any of the key's consumers still wants it. */
  add(key: string, alive: Alive): () => boolean {
    // Consumers of a read that has just ended may still stand here, and don't want the next one.
    const all = (this.#isRead(key) && this.#byKey.get(key)) || new Set<Alive>();
    this.#byKey.set(key, all.add(alive));
    return () => {
      for (const each of all) if (isWanting(each)) return true;
      return false;
    };
  }

  /**
   * Forgets a key's consumers, unless it is being read again by now. Whoever asks for a read calls
   * this at its end, so that there are never more keys than reads.
   */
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
