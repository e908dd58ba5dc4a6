// Loads the index of the terrain release, for as long as it takes: the map runs without it meanwhile.

import { takeEarly } from '../../core/net/early.ts';
import { fetchJSON } from '../../core/net/fetches.ts';
import { pause } from '../../core/net/until-answered.ts';
import type { TerrainIndex } from '../../ground/cells/terrain-index.ts';
import type { ShellContext } from '../shell-context.ts';

const LONGEST_WAIT_MS = 60_000;

async function readIndex(url: string, response?: Promise<Response>): Promise<TerrainIndex> {
  const index = (await fetchJSON(url, 'terrain', { response })) as TerrainIndex | null;
  // A null answer or one without coarse becomes an error here, so the loop below tries again as
  // after a failed request.
  if (typeof index?.coarse !== 'object') throw new Error('the terrain index lists no cells');
  return index;
}

/** Settles when it has come. */
export async function loadTerrainIndex({
  S,
  roots,
  map,
  runtime,
}: Pick<ShellContext, 'S' | 'roots' | 'map' | 'runtime'>): Promise<void> {
  const url = `${roots.TERRAIN}/index.json`;
  let response = takeEarly('terrain', url);
  // The pauses are 1, 2, 4, 8, 16 and 32 s, then 60 s each, as twice 32 would pass the cap. Only
  // success leaves the loop.
  for (let waitMs = 1000; ; waitMs = Math.min(LONGEST_WAIT_MS, 2 * waitMs)) {
    try {
      const index = await readIndex(url, response);
      S.terrainFailure = null;
      map.setTerrainIndex(index);
      return;
    } catch (error) {
      S.terrainFailure = error;
      console.warn('terrain index unavailable:', error);
    }
    // An early answer serves the first attempt alone. Kept, the same failed promise would be read
    // again each time.
    response = undefined;
    await pause(runtime, waitMs);
  }
}
