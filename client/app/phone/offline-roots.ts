// Where the running page reads its files, for whoever brings them onto the phone.
import type { PlanRoots } from '../../phone/records.ts';
import type { ShellContext } from '../shell-context.ts';

/** The route search's compiled module, as the page loads it. */
const ROUTE_MODULE = new URL('../../route/search/route-search.wasm', import.meta.url);

export type RootsContext = Pick<ShellContext, 'S' | 'roots'> & {
  readonly env: Pick<ShellContext['env'], 'row'>;
};

/** A save that is planned before the map knows its heights and snow would lack them. */
export function offlineCtx(
  { S, roots, env }: RootsContext,
  base: string = document.baseURI,
): PlanRoots {
  const absolute = (root: string) => new URL(root, base).href.replace(/\/+$/, '');
  const { dataRoot } = S;
  const hasStarted = S.terrainIndex && S.merc?.cov;
  const imagery = S.imagery?.winter ? S.imagery.winterRow : null;
  const hasStations = S.rows.some(({ fineSt }) => fineSt);
  return {
    ...(hasStarted &&
      dataRoot && {
        terrain: absolute(roots.TERRAIN),
        merc: absolute(roots.MERC_ROOT),
        data: absolute(dataRoot),
      }),
    avalanche: absolute(roots.AVALANCHE),
    avyDay: S.avy ? (env.row()?.date ?? null) : null,
    ...(roots.COVERAGE && { coverage: `${absolute(roots.COVERAGE)}/` }),
    places: absolute(`${roots.SITE}/places`),
    status: absolute(`${roots.SITE}/status`),
    wasm: ROUTE_MODULE.href.replace(/\?.*/, ''),
    winter: imagery?.url
      ? {
          url: imagery.url,
          index: imagery.indexUrl,
          bbox: imagery.bbox ?? undefined,
          minZoom: imagery.minZoom,
          maxZoom: imagery.maxZoom,
        }
      : null,
    ...(hasStations && { stations: absolute(roots.DATA_ST) }),
    resting: [
      ...(imagery ? [] : [`${absolute(roots.TERRAIN)}/winter`]),
      ...(hasStations ? [] : [`${absolute(roots.DATA_ST)}/`]),
    ],
  };
}
