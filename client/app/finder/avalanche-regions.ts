// Which warning region a point lies in, for who asks without the map's own avalanche cover.

import type { RegionOutlines } from '../../bulletins/danger/region-index.ts';
import { indexRegions, OUTLINES_FILE, regionAt } from '../../bulletins/danger/region-index.ts';
import { loadOnce } from '../../core/load-once.ts';
import { fetchJSON } from '../../core/net/fetches.ts';

/** Null outside all regions, and while their outlines cannot be read. `root` is where the bulletins lie. */
export function createSnowRegion(
  root: string,
): (lon: number, lat: number) => Promise<string | null> {
  const load = loadOnce(async () => {
    const outlines = await fetchJSON(`${root}/${OUTLINES_FILE}`, 'avalanche regions');
    return indexRegions(outlines as RegionOutlines);
  });
  return async (lon, lat) => {
    const regions = await load().catch(() => null);
    return regions ? (regionAt(regions, lon, lat)?.id ?? null) : null;
  };
}
