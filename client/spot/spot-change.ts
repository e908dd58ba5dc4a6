// How much the snow at the spot has changed since the base day. The map's cells hold that day only while
// the change itself is shown; at other times it is read for the spot's cell alone.
import { failWords } from '../core/net/netcache.ts';
import { createAnswers, pairId } from '../forecast/answers.ts';
import type { DayRow } from '../forecast/records.ts';
import { ANSWER_RETRY_MS, MISSING_MS, readCell } from '../forecast/snow-at.ts';
import type { GroundHit } from '../ground/ground-questions.ts';
import type { SpotHost } from './host.ts';
import { type Change, changeAtUV, type SpotReading } from './spot-reading.ts';

const UNREACHED = 'no connection';

export type SpotChange = Change | 'loading' | 'not published' | typeof UNREACHED;

export interface SpotChanges {
  spotChange(hit: GroundHit, reading: SpotReading | null): SpotChange;
  forget(): void;
}

/** `landed`: an answer has come, or it is time to ask again. */
export function createSpotChanges(
  { S, env, runtime }: Pick<SpotHost, 'S' | 'env' | 'runtime'>,
  landed: () => void,
): SpotChanges {
  const spotPrev = createAnswers<SpotChange>({ now: runtime.ticksMs });
  let newest = '';
  /** Of the last read that found no network: it may be long until there is one. */
  let unreached = '';

  async function read(key: string, reading: SpotReading, base: DayRow) {
    const claim = spotPrev.start(key);
    const again = () => {
      if (newest === key) landed();
    };
    try {
      const { field, isPublished, isMissing } = await readCell(
        env,
        base,
        reading.cell,
        reading.product,
      );
      const change = changeAtUV(reading.field, field, reading.u, reading.v);
      const answer = isPublished ? change : 'not published';
      spotPrev.settle(key, claim, answer, isMissing ? MISSING_MS : 0);
      if (isMissing) runtime.after(MISSING_MS, again);
    } catch (error) {
      spotPrev.settle(key, claim, undefined, ANSWER_RETRY_MS);
      const wasTold = unreached === key;
      unreached = failWords(error) === UNREACHED ? key : '';
      if (unreached && !wasTold && newest === key) landed();
      runtime.after(ANSWER_RETRY_MS, again);
      return;
    }
    landed();
  }

  return {
    forget: spotPrev.clear,

    spotChange({ x, z }, reading) {
      const { change: metres = Number.NaN, changeRes: res = '30 m' } = reading ?? {};
      if (Number.isFinite(metres)) return { metres, res };
      const row = env.row();
      const base = env.prevRowOf();
      if (!base?.any) return 'not published';
      if (!row || !reading || !Number.isFinite(reading.depth)) return { metres, res };
      const root = S.dataRoot ?? '';
      const key = [
        pairId(row, root),
        pairId(base, root),
        reading.product,
        reading.cell,
        x.toFixed(1),
        z.toFixed(1),
      ].join('/');
      newest = key;
      const known = spotPrev.get(key);
      if (known !== undefined) return known;
      if (!spotPrev.pending(key)) void read(key, reading, base);
      return unreached === key ? UNREACHED : 'loading';
    },
  };
}
