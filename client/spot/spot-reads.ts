// What is read for the spot alone. It is asked for again for as long as the spot wants it, and until then it is told
// what it waits for.
import { failWords } from '../core/net/netcache.ts';
import type { Runtime } from '../core/runtime.ts';
import { createAnswers } from '../forecast/answers.ts';
import { ANSWER_RETRY_MS, MISSING_MS } from '../forecast/snow-at.ts';

const UNREACHED = 'no connection';

export type Waiting = 'loading' | typeof UNREACHED;

export interface SpotAnswer<Value> {
  readonly value: Value;
  /** A file that is listed was not there yet. */
  readonly isMissing: boolean;
}

export interface SpotReads<Value> {
  want(key: string, read: () => Promise<SpotAnswer<Value>>): Value | Waiting;
  forget(): void;
}

/** `landed`: there is something else to tell, or it is time to ask again. */
export function createSpotReads<Value>(
  runtime: Pick<Runtime, 'ticksMs' | 'after'>,
  landed: () => void,
): SpotReads<Value> {
  const answers = createAnswers<Value>({ now: runtime.ticksMs });
  let newest = '';
  /** Of the last read that found no network: it may be long until there is one. */
  let unreached = '';

  async function read(key: string, ask: () => Promise<SpotAnswer<Value>>): Promise<void> {
    const claim = answers.start(key);
    const again = () => {
      if (newest === key) landed();
    };
    try {
      const { value, isMissing } = await ask();
      answers.settle(key, claim, value, isMissing ? MISSING_MS : 0);
      if (isMissing) runtime.after(MISSING_MS, again);
    } catch (error) {
      answers.settle(key, claim, undefined, ANSWER_RETRY_MS);
      const wasTold = unreached === key;
      unreached = failWords(error) === UNREACHED ? key : '';
      if (unreached && !wasTold) again();
      runtime.after(ANSWER_RETRY_MS, again);
      return;
    }
    landed();
  }

  return {
    forget: answers.clear,

    want(key, ask) {
      newest = key;
      if (answers.get(key) === undefined && !answers.pending(key)) void read(key, ask);
      return answers.get(key) ?? (unreached === key ? UNREACHED : 'loading');
    },
  };
}
