// Has the route worker search one leg for avalanche danger.
import type { RouteHazards } from '../../avalanche/route/hazards.ts';
import type { RegionsAround } from '../../avalanche/route/regions-around.ts';
import { cellOf, rectBetween } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { RoutePlan, RouteTerrainStore } from '../../route/terrain/route-terrain.ts';
import type { SampledRoute } from '../legs/leg-desk.ts';
import type { EditorContext } from '../rooms.ts';

export interface FoundDanger {
  /** Null while there is no ground to search. */
  readonly hazards: RouteHazards | null;
  /** Metres between the heights that it was found on, where they are farthest apart. */
  readonly groundM: number;
  /** False while heights are missing: more of them may tell of more danger. */
  readonly isWhole: boolean;
  /** Grows with each tile that has heights, and where finer ones take the place of stand-ins. */
  readonly density: number;
}

const BOX_SAMPLES = 200;
/** Slopes so far from the way are searched too. */
const MARGIN_M = 520;
const AROUND_M = [-MARGIN_M, 0, MARGIN_M];

/**
 * Null for a leg that cannot be searched at all. The answer is `before` for as long as no more of the ground has
 * come. Rejects when the search fails, and once `signal` is aborted.
 */
export async function searchLeg(
  { router, terrain }: Pick<EditorContext, 'router' | 'terrain'>,
  { lon, lat }: Pick<SampledRoute, 'lon' | 'lat'>,
  regions: RegionsAround,
  { before, signal }: { readonly before?: FoundDanger; readonly signal: AbortSignal },
): Promise<FoundDanger | null> {
  const step = Math.max(1, Math.floor(lon.length / BOX_SAMPLES));
  const points: LonLat[] = [];
  for (let i = 0; i < lon.length; i += step) points.push([lon[i], lat[i]]);
  points.push([lon[lon.length - 1], lat[lat.length - 1]]);
  await terrain.ensure(points);

  let found: FoundDanger | null = null;
  for (const isCoarse of [false, true]) {
    const plan = await terrain.plan(points, MARGIN_M, isCoarse).catch((error: unknown) => {
      console.warn('a leg is not searched for avalanche danger', error);
    });
    signal.throwIfAborted();
    if (!plan) return null;
    const { job, isSettled: isWhole } = plan;
    const spacings = [...(job.qres?.values() ?? []), ...(job.cres?.values() ?? [])];
    const density = spacings.reduce((sum, spacingM) => sum + 1 / spacingM, 0);
    if (before && !isWhole && density <= before.density) return before;

    const world = Array.from(lon, (x, i) => plan.toWorld(x, lat[i]));
    const xs = Float64Array.from(world, ([x]) => x);
    const zs = Float64Array.from(world, ([, z]) => z);
    const placed = { ...regions, rect: rectBetween(plan, ...regions.box) };
    const search = router.hazard({ ...job, xs, zs, regions: placed }, terrain.sources(plan));
    signal.addEventListener('abort', () => search.cancel(signal.reason));
    const answer = await search.promise;

    const hazards = 'on' in answer ? answer : null;
    found = { hazards, groundM: spacingAround(points, plan, terrain), isWhole, density };
    if ('on' in answer || !answer.nofine) break;
  }
  return found?.hazards || !found?.isWhole ? found : null;
}

/** The fine lattice has a cell's own heights only where no finer ones lie over them. */
function spacingAround(
  points: readonly LonLat[],
  { job, toGeo, toWorld }: RoutePlan,
  { resAt }: Pick<RouteTerrainStore, 'resAt'>,
): number {
  const spacingAt = (lon: number, lat: number) =>
    (job.box.kind === 10 ? resAt(lon, lat) : job.cres?.get(cellOf(lon, lat))) || 0;
  let widest = 0;
  for (const [x, z] of points.map((at) => toWorld(...at))) {
    for (const east of AROUND_M) {
      for (const south of AROUND_M) {
        widest = Math.max(widest, spacingAt(...toGeo(x + east, z + south)));
      }
    }
  }
  return widest;
}
