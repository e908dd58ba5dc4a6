// Loads the terrain release, for as long as it takes.
import { loadMercRelease } from '../release/release.ts';
import type { SceneState } from './state.ts';

const FIRST_WAIT_MS = 1000;
const LONGEST_WAIT_MS = 60_000;

export async function loadMeta(s: SceneState, failures = 0): Promise<void> {
  const { clock } = s.options;
  const abort = new AbortController();
  s.cancelMeta = () => abort.abort();
  try {
    const { heightRoot, heightCodec, cov, manifest } = await loadMercRelease(
      s.heightRoot,
      abort.signal,
    );
    if (s.disposed) return;
    Object.assign(s, { heightRoot, heightCodec, cov, manifest });
    s.tellRelease();
    s.changed();
  } catch (error) {
    if (s.disposed) return;
    console.warn('merc metadata failed:', error);
    s.tellGround(error);
    const firstMs = Math.min(FIRST_WAIT_MS, s.retryMs);
    const waitMs = Math.min(LONGEST_WAIT_MS, firstMs * 2 ** failures);
    const again = () => {
      s.cancelMeta?.();
      s.hurryMeta = undefined;
      void loadMeta(s, failures + 1);
    };
    s.cancelMeta = clock.after(waitMs, again);
    s.hurryMeta = again;
  }
}
