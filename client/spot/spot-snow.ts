// The shown day's snow at the spot. From far out the map holds none of it: then it is read for the spot's cell alone.
import { createAnswers, pairId } from '../forecast/answers.ts';
import type { DayRow } from '../forecast/records.ts';
import { ANSWER_RETRY_MS, type CellSnow, MISSING_MS, readCell } from '../forecast/snow-at.ts';
import { cellOf } from '../geo/frame.ts';
import type { SpotHost } from './host.ts';
import {
  type GroundPoint,
  isOnItsWay,
  readingIn,
  type SpotReading,
  valueAt,
} from './spot-reading.ts';

export interface SpotSnow {
  /** Null where the day has none. */
  at(hit: GroundPoint): SpotReading | 'loading' | null;
  forget(): void;
}

/** `landed`: an answer has come, or it is time to ask again. */
export function createSpotSnow(
  host: Pick<SpotHost, 'S' | 'env' | 'map' | 'runtime'>,
  landed: () => void,
): SpotSnow {
  const { S, env, runtime } = host;
  const snow = createAnswers<CellSnow>({ now: runtime.ticksMs });

  async function read(key: string, row: DayRow, cell: string): Promise<void> {
    const claim = snow.start(key);
    try {
      const found = await readCell(env, row, cell);
      snow.settle(key, claim, found, found.isMissing ? MISSING_MS : 0);
      landed();
      if (found.isMissing) runtime.after(MISSING_MS, landed);
    } catch {
      snow.settle(key, claim, undefined, ANSWER_RETRY_MS);
      runtime.after(ANSWER_RETRY_MS, landed);
    }
  }

  return {
    forget: snow.clear,

    at(hit) {
      const { ts } = S;
      const row = env.row();
      const reading = valueAt(S, hit);
      if (reading || !ts || !row?.any) return reading;
      if (isOnItsWay(host, hit)) return 'loading';
      const cell = cellOf(...ts.frame.toGeo(hit.x, hit.z));
      const key = `${pairId(row, S.dataRoot ?? '')}/${cell}`;
      const known = snow.get(key);
      if (known) {
        return known.field && readingIn(ts.frame, hit, { cell, rect: ts.rect(cell) }, known.field);
      }
      if (!snow.pending(key)) void read(key, row, cell);
      return 'loading';
    },
  };
}
