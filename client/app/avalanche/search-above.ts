// Searches the ground above a single point as tours have it searched above their whole way, so that both tell the same.
import { searchLeg } from '../../editor/checks/leg-search.ts';
import { ROUTE_FINDER } from '../../route/search/finder.ts';
import { qAt } from '../../route/terrain/lattice.ts';
import { createRouteTerrain } from '../../route/terrain/route-terrain.ts';
import { createRouteClient } from '../../route/worker/route-client.ts';
import type { ShellContext } from '../shell-context.ts';

type Search = Parameters<typeof searchLeg>;

export function createAboveSearch({ S, runtime }: Pick<ShellContext, 'S' | 'runtime'>) {
  const terrain = createRouteTerrain({
    ts: () => S.ts,
    frame: () => S.frame,
    after: runtime.after,
  });
  const router = createRouteClient(ROUTE_FINDER);
  let heldAround = '';

  return (point: Search[1], regions: Search[2], signal: AbortSignal) => {
    // Cards are opened all over the map, and a quarter's heights take megabytes.
    const { key } = qAt(point.lon[0], point.lat[0]);
    if (key !== heldAround) {
      terrain.forget();
      router.forget();
    }
    heldAround = key;
    return searchLeg({ terrain, router }, point, regions, { signal });
  };
}
