// Reads the indexes that tell which files a save needs.
import { isUnpublished } from './download.ts';
import { HttpError, type PatientLink } from './patient-link.ts';
import type { Parse, PlanReader } from './plan/save-plan.ts';
import { readPast, untilSilent, type WholeAnswer } from './read-whole.ts';
import type { SavesEnv } from './saves-env.ts';

type ReaderEnv = Pick<SavesEnv, 'store' | 'clock'>;

/**
 * From the phone's copy where there is one, so that a plan can be made without a network. `weighed` hears how large it
 * is.
 */
export async function fetchJSONVia(
  { store, clock }: ReaderEnv,
  url: string,
  parse?: Parse,
  weighed?: (bytes: number) => void,
): Promise<unknown> {
  const ask = (signal: AbortSignal) => store.fetch(url, { cache: 'no-cache', signal });
  const whole = await untilSilent(clock, ask);
  weighed?.(whole.body.length);
  return jsonOf(whole, parse);
}

function jsonOf({ answer, body }: WholeAnswer, parse: Parse = JSON.parse): unknown {
  if (answer.ok) return parse(new TextDecoder().decode(body));
  throw new HttpError(answer.status);
}

export interface CountingReader extends PlanReader {
  /** Indexes that could not be read, or only as they were: files that they list now are not in the plan. */
  readonly unread: number;
}

export function countingReader(fetchJSON: PlanReader['fetchJSON']): CountingReader {
  let unread = 0;
  return {
    get unread() {
      return unread;
    },
    fetchJSON: (url, parse) =>
      fetchJSON(url, parse).catch((error) => {
        if (!isUnpublished(error.status ?? 0)) unread++;
        throw error;
      }),
  };
}

/** Yesterday's copy of an index doesn't know today's files: those that change are asked for anew. */
export function freshReader(env: ReaderEnv, link: Pick<PatientLink, 'read'>): CountingReader {
  const { store } = env;
  const copies = countingReader((url, parse) => link.read(() => fetchJSONVia(env, url, parse)));
  const network = countingReader((url, parse) =>
    link.read(async () => jsonOf(await readPast(env, url, { cache: 'no-cache' }), parse)),
  );
  return {
    get unread() {
      return copies.unread + network.unread;
    },
    fetchJSON(url, parse) {
      const hasOlder = store.get(url)?.mut && !store.forced;
      if (!hasOlder) return copies.fetchJSON(url, parse);
      return network.fetchJSON(url, parse).catch(() => fetchJSONVia(env, url, parse));
    },
  };
}
