// Reads whole files on a link that may die meanwhile.
import { readPieces } from '../../core/net/fetches.ts';
import { LONGEST_SILENCE_MS, watchSilence } from '../../core/net/silence.ts';
import type { SavesEnv } from './saves-env.ts';

export interface WholeAnswer {
  readonly answer: Response;
  readonly body: Uint8Array<ArrayBuffer>;
  /** Until the answer began. */
  readonly startMs: number;
}

export async function untilSilent(
  clock: SavesEnv['clock'],
  ask: (signal: AbortSignal) => Promise<Response>,
): Promise<WholeAnswer> {
  const startedAt = clock.nowMs();
  const { signal, heard, end } = watchSilence(LONGEST_SILENCE_MS, null, clock);
  try {
    const answer = await ask(signal);
    const startMs = clock.nowMs() - startedAt;
    return { answer, startMs, body: await readPieces(answer, heard) };
  } finally {
    end();
  }
}

/** Past the phone's copies. Notes how good the link was. */
export async function readPast(
  { store, clock }: Pick<SavesEnv, 'store' | 'clock'>,
  url: string,
  init: RequestInit,
): Promise<WholeAnswer> {
  const startedAt = clock.nowMs();
  try {
    const whole = await untilSilent(clock, (signal) => store.netFetch(url, { ...init, signal }));
    const { answer, startMs, body } = whole;
    // A link that brings the news that a file is missing works.
    store.link.record({ startMs, bytes: body.length, ok: answer.status < 500 });
    return whole;
  } catch (error) {
    store.link.record({ startMs: clock.nowMs() - startedAt, ok: false });
    throw error;
  }
}
