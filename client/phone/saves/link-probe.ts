// Looks whether a link that was poor has become good, when nothing else is read that would tell.
import type { SavesEnv } from './saves-env.ts';

const PROBE_MS = 30_000;

/** Asks for a small file, now and then; settles when the link's state is known anew. */
export function createLinkProbe({ store, clock, roots, isOnline }: SavesEnv): () => Promise<void> {
  let probedAt = -Infinity;
  return async () => {
    const { data } = roots();
    const now = clock.nowMs();
    if (!data || store.forced || !isOnline() || now - probedAt < PROBE_MS) return;
    probedAt = now;
    const sample = await timed(clock, () =>
      store.netFetch(`${data}/current.json`, { cache: 'no-cache' }),
    ).catch(() => null);
    store.link.record(sample ? sampleOf(sample) : { startMs: clock.nowMs() - now, ok: false });
  };
}

export interface TimedAnswer {
  readonly answer: Response;
  /** Until the answer began. */
  readonly startMs: number;
}

export async function timed(
  clock: SavesEnv['clock'],
  ask: () => Promise<Response>,
): Promise<TimedAnswer> {
  const start = clock.nowMs();
  const answer = await ask();
  return { answer, startMs: clock.nowMs() - start };
}

/** A link that brings the news that a file is missing works. */
export const sampleOf = ({ answer, startMs }: TimedAnswer) => ({
  startMs,
  bytes: Number(answer.headers.get('content-length')) || 0,
  ok: answer.status < 500,
});
