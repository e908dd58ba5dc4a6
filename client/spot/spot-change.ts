// How much the snow at the spot has changed since the base day. The map's cells hold that day only while
// the change itself is shown; at other times it is read for the spot's cell alone.
import { pairId } from '../forecast/answers.ts';
import { type CellSnow, readCell } from '../forecast/snow-at.ts';
import { areAlike } from '../ground/cells/snow-change.ts';
import type { SpotHost } from './host.ts';
import { type Change, changeAtUV, type SpotReading } from './spot-reading.ts';
import { createSpotReads, type Waiting } from './spot-reads.ts';

export type SpotChange = Change | Waiting | 'not published';

export interface SpotChanges {
  /** Up to the depth that `reading` tells: over a weak link, that may be an earlier run's for a while. */
  spotChange(reading: SpotReading | null): SpotChange;
  forget(): void;
}

/** `landed`: there is something else to tell, or it is time to ask again. */
export function createSpotChanges(
  { S, env, runtime }: Pick<SpotHost, 'S' | 'env' | 'runtime'>,
  landed: () => void,
): SpotChanges {
  const reads = createSpotReads<CellSnow>(runtime, landed);

  return {
    forget: reads.forget,

    spotChange(reading) {
      const { change: metres = Number.NaN, changeRes: res = '30 m' } = reading ?? {};
      if (Number.isFinite(metres)) return { metres, res };
      const base = env.prevRowOf();
      if (!base?.any) return 'not published';
      if (!reading || !Number.isFinite(reading.depth)) return { metres, res };
      const { product, cell, field, u, v } = reading;
      // Only another corrected day tells of a change, so that one is worth a read of its own.
      const key = [pairId(base, S.dataRoot ?? ''), product, field.isCorrected, cell].join('/');
      const snow = reads.want(key, async () => {
        const value = await readCell(env, base, cell, product);
        // Plain snow that stands in for corrected tells of no change.
        if (value.failure && value.field && !areAlike(field, value.field)) throw value.failure;
        return { value, isMissing: value.isMissing };
      });
      if (typeof snow === 'string') return snow;
      return snow.isPublished ? changeAtUV(field, snow.field, u, v) : 'not published';
    },
  };
}
