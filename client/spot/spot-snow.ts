// The shown day's snow at the spot. From far out the map holds none of it, or only a coarser forecast that no station
// has corrected: then it is read for the spot's cell alone.
import { pairId } from '../forecast/answers.ts';
import { FINE } from '../forecast/records.ts';
import { type CellSnow, readCell } from '../forecast/snow-at.ts';
import { cellOf } from '../geo/frame.ts';
import type { SpotHost } from './host.ts';
import {
  type GroundPoint,
  isOnItsWay,
  readingIn,
  type SpotReading,
  valueAt,
} from './spot-reading.ts';
import { createSpotReads, type Waiting } from './spot-reads.ts';

export interface SpotSnow {
  /** Null where the day has none. */
  at(hit: GroundPoint): SpotReading | Waiting | null;
  forget(): void;
}

/** `landed`: there is something else to tell, or it is time to ask again. */
export function createSpotSnow(
  host: Pick<SpotHost, 'S' | 'env' | 'map' | 'runtime'>,
  landed: () => void,
): SpotSnow {
  const { S, env, runtime } = host;
  const reads = createSpotReads<CellSnow>(runtime, landed);

  return {
    forget: reads.forget,

    at(hit) {
      const { ts } = S;
      const row = env.row();
      const reading = valueAt(S, hit);
      if (!ts || !row?.any) return reading;
      const cell = cellOf(...ts.frame.toGeo(hit.x, hit.z));
      if (reading && (reading.product === FINE || !env.hasField(S.ix?.fine, cell))) return reading;
      // Without a link the map may wait for hours, and doesn't say so.
      if (!reading && !S.offline && isOnItsWay(host, hit)) return 'loading';
      const snow = reads.want(`${pairId(row, S.dataRoot ?? '')}/${cell}`, async () => {
        const value = await readCell(env, row, cell);
        return { value, isMissing: value.isMissing };
      });
      if (typeof snow === 'string') return reading ?? snow;
      if (!snow.field) return reading;
      return readingIn(ts.frame, hit, { cell, rect: ts.rect(cell) }, snow.field);
    },
  };
}
