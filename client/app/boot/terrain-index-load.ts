// Loads the index of the terrain release, for as long as it takes: the map runs without it meanwhile.
import { fetchJSON } from '../../core/net/fetches.ts';
import type { TerrainIndex } from '../../ground/terrain-index.ts';
import type { ShellContext } from '../shell-context.ts';
import { takeEarly } from './early.ts';

const TIMEOUT_MS = 15_000;
const LONGEST_WAIT_MS = 60_000;

export async function loadTerrainIndex(
  ctx: Pick<ShellContext, 'roots' | 'map' | 'runtime'>,
  attempt = 0,
): Promise<void> {
  const url = `${ctx.roots.TERRAIN}/index.json`;
  const response = attempt === 0 ? takeEarly('terrain', url) : undefined;
  const signal = AbortSignal.timeout(TIMEOUT_MS);
  // An early request has no deadline of its own.
  const late = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason));
  });
  try {
    const read = fetchJSON(url, 'terrain index', { response, signal });
    ctx.map.setTerrainIndex((await Promise.race([read, late])) as TerrainIndex);
  } catch (error) {
    console.warn('terrain index unavailable:', error);
    const waitMs = Math.min(LONGEST_WAIT_MS, 1000 * 2 ** attempt);
    ctx.runtime.after(waitMs, () => void loadTerrainIndex(ctx, attempt + 1));
  }
}
