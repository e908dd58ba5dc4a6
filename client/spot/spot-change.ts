// How much the snow at the spot has changed since the base day. The map's cells hold that day only while
// the change itself is shown; at other times it is read for the spot's cell alone.
import { pairId } from '../forecast/answers.ts';
import { readCell } from '../forecast/snow-at.ts';
import type { GroundHit } from '../ground/ground-questions.ts';
import type { SpotHost } from './host.ts';
import { type Change, changeAtUV, type SpotReading } from './spot-reading.ts';
import { createSpotReads, type Waiting } from './spot-reads.ts';

export type SpotChange = Change | Waiting | 'not published';

export interface SpotChanges {
  spotChange(hit: GroundHit, reading: SpotReading | null): SpotChange;
  forget(): void;
}

/** `landed`: there is something else to tell, or it is time to ask again. */
export function createSpotChanges(
  { S, env, runtime }: Pick<SpotHost, 'S' | 'env' | 'runtime'>,
  landed: () => void,
): SpotChanges {
  const reads = createSpotReads<SpotChange>(runtime, landed);

  return {
    forget: reads.forget,

    spotChange({ x, z }, reading) {
      const { change: metres = Number.NaN, changeRes: res = '30 m' } = reading ?? {};
      if (Number.isFinite(metres)) return { metres, res };
      const row = env.row();
      const base = env.prevRowOf();
      if (!base?.any) return 'not published';
      if (!row || !reading || !Number.isFinite(reading.depth)) return { metres, res };
      const root = S.dataRoot ?? '';
      const { product, cell, u, v } = reading;
      const key = [
        pairId(row, root),
        pairId(base, root),
        product,
        reading.field.isCorrected,
        cell,
        x.toFixed(1),
        z.toFixed(1),
      ].join('/');
      return reads.want(key, async () => {
        const { field, isPublished, isMissing } = await readCell(env, base, cell, product);
        const change = changeAtUV(reading.field, field, u, v);
        return { value: isPublished ? change : 'not published', isMissing };
      });
    },
  };
}
