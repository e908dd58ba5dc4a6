// Where one reading writes its legs, and how a newer one ends it.
import type { Clock } from '../../core/runtime.ts';
import { createRests } from '../../core/yield-tick.ts';
import type { RouteRequest } from '../../route/worker/route-client.ts';
import { type LegDesk, STALE } from '../legs/leg-desk.ts';

/** Counts readings and edits: what began before the last of them is void. */
export class Generations {
  #current = 0;
  #search: RouteRequest<unknown> | null = null;

  get current(): number {
    return this.#current;
  }

  /** Ends what runs. */
  next(): number {
    this.#search?.cancel(STALE);
    this.#search = null;
    return ++this.#current;
  }

  /** Throws `STALE` for another generation than the present one. */
  check(generation: number): void {
    if (generation !== this.#current) throw STALE;
  }

  async wait<Answer>(generation: number, search: RouteRequest<Answer>): Promise<Answer> {
    this.#search = search;
    try {
      return await search.promise;
    } finally {
      if (this.#search === search) this.#search = null;
      this.check(generation);
    }
  }
}

export function createReadingDesk(
  generations: Generations,
  generation: number,
  clock: Pick<Clock, 'ticksMs'>,
  { doc, vid, after }: Pick<LegDesk, 'doc' | 'vid'> & { readonly after: number },
): LegDesk & { readonly reading: NonNullable<LegDesk['reading']> } {
  const rests = createRests(clock);
  const alive = () => generations.check(generation);
  return {
    doc,
    vid,
    alive,
    start: null,
    samples: new Map(),
    reading: { after, from: null, terrain: new Set() },
    wait: (search) => generations.wait(generation, search),
    async slice() {
      if (!rests.isDue()) return;
      await rests.pause();
      alive();
    },
  };
}
