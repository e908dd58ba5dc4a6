// What the page gives the views of lines.
import type { Clock } from '../../core/runtime.ts';
import type { SeenParts } from '../../core/while-seen.ts';
import type { SharedInstant } from '../../neighbours/shared-instant.ts';
import type { ComputeClient } from '../compute/compute-client.ts';
import type { ForcingCache } from '../forcing/cache.ts';
import type { Ground } from '../line/plan.ts';
import type { Results } from './results.ts';

export interface PisteTempApi
  extends Pick<SharedInstant, 'when'>,
    Partial<Omit<SharedInstant, 'when'>> {
  source(): Ground;
  /** The dot that marks a place of the line on the map; degrees. */
  cursor?(point: readonly [lon: number, lat: number] | null): void;
}

export interface PisteTempParts {
  readonly clock: Clock;
  readonly page?: SeenParts['page'];
  yieldTick(): Promise<unknown>;
  whenOnline(callback: () => void): () => void;
  /** Null where the site has no ensemble weather. */
  readonly forcing: ForcingCache | null;
  readonly compute: ComputeClient;
  readonly results: Results;
}
