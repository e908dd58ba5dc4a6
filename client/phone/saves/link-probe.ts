// Looks whether a link that was poor has become good, when nothing else is read that would tell.
import { readPast } from './read-whole.ts';
import type { SavesEnv } from './saves-env.ts';

const PROBE_MS = 30_000;

/** Asks for a small file, now and then; settles when the link's state is known anew. */
export function createLinkProbe(env: SavesEnv): () => Promise<void> {
  const { store, clock, roots, isOnline } = env;
  let probedAt = -Infinity;
  return async () => {
    const { data } = roots();
    const now = clock.nowMs();
    if (!data || store.forced || !isOnline() || now - probedAt < PROBE_MS) return;
    probedAt = now;
    await readPast(env, `${data}/current.json`, { cache: 'no-cache' }).catch(() => {});
  };
}
