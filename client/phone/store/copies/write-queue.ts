// Writes answers onto the phone as they pass by, at moments when nobody waits.
import { MAX_CACHE_BYTES, MB } from '../../index/budget.ts';
import type { StoreEnv, StoreStats } from '../store-env.ts';

export interface Body {
  readonly key: string;
  readonly bytes: Uint8Array;
  readonly ct: string | null;
  readonly mut: boolean;
}

const AT_ONCE = 2;
const MOST_WAITING = 32 * MB;

export class WriteQueue {
  readonly #env: Pick<StoreEnv, 'whenIdle' | 'note'>;
  readonly #stats: StoreStats;
  readonly #write: (body: Body) => Promise<void>;
  /** In the order in which they came. */
  readonly #waiting: Map<string, Body>;
  #running: number;
  #bytes: number;
  #isDue: boolean;

  constructor(
    env: Pick<StoreEnv, 'whenIdle' | 'note'>,
    stats: StoreStats,
    write: (body: Body) => Promise<void>,
  ) {
    this.#env = env;
    this.#stats = stats;
    this.#write = write;
    this.#waiting = new Map();
    this.#running = 0;
    this.#bytes = 0;
    this.#isDue = false;
  }

  add(body: Body): void {
    const { length } = body.bytes;
    if (!length || length > MAX_CACHE_BYTES) return;
    const earlier = this.#waiting.get(body.key);
    if (earlier && !body.mut) return;
    if (this.#bytes - (earlier?.bytes.length ?? 0) + length > MOST_WAITING) {
      this.#stats.writeDropped++;
      return;
    }
    this.#bytes += length - (earlier?.bytes.length ?? 0);
    this.#waiting.set(body.key, body);
    if (!earlier) this.#stats.writeQueued++;
    this.#schedule();
  }

  /** Of a body that waits. */
  bytesOf(key: string): number | undefined {
    return this.#waiting.get(key)?.bytes.length;
  }

  /** Forgets what waits. */
  clear(): void {
    this.#waiting.clear();
    this.#bytes = 0;
  }

  #schedule(): void {
    if (this.#isDue || !this.#waiting.size || this.#running >= AT_ONCE) return;
    this.#isDue = true;
    this.#env.whenIdle(() => {
      this.#isDue = false;
      this.#pump();
    });
  }

  #pump(): void {
    for (const [key, body] of this.#waiting) {
      if (this.#running >= AT_ONCE) return;
      this.#waiting.delete(key);
      this.#bytes -= body.bytes.length;
      this.#running++;
      void this.#write(body)
        .catch((error) => this.#env.note(`write-through failed for ${key}: ${error}`))
        .finally(() => {
          this.#running--;
          this.#schedule();
        });
    }
  }
}
