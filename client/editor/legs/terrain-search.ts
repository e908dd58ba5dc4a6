// Finds the way over open ground from one point to another, through waypoints and inside the paint.
import type { LonLat } from '../../geo/lon-lat.ts';
import type { RouteSearchAnswer, RouteSearchJob } from '../../route/job/route-job.ts';
import { metresApart } from '../../route/line/polyline.ts';
import type { RouteTerrainStore } from '../../route/terrain/route-terrain.ts';
import { VAR } from '../../route/variants/variant-rules.ts';
import type { RouteClient } from '../../route/worker/route-client.ts';
import type { LegDesk } from './leg-desk.ts';

/** How much the search shuns steep ground: 0 not at all, 3 hard. The same for everybody. */
export const STEEP_RISK = 1;
const MOST_NODES = 900_000;
/** Around the points, for ways around obstacles: a share of their distance, within bounds. */
const MARGIN = { share: 0.45, leastM: 500, mostM: 2500 };

export type SearchProfile = 'skin' | 'ski' | 'boot';

/** Where a stretch may run. */
export interface CorridorBrush {
  readonly pts: readonly LonLat[];
  /** Metres to either side: one for all points, or one for each. */
  readonly radius: number | readonly number[];
  /** The main line, from which a variant keeps away but in the `free` circles. */
  readonly avoid?: {
    readonly lines: readonly (readonly LonLat[])[];
    readonly free: readonly (readonly [at: LonLat, radiusM: number])[];
  };
}

/** `c0` to `c1`: its first and last point in the chain. */
export interface RoutedPiece {
  readonly c0: number;
  readonly c1: number;
  readonly profile: SearchProfile;
  /** 0 leads to the first waypoint, or to the end. */
  readonly viaIndex: number;
}

export interface RoutedChain {
  readonly coords: readonly LonLat[];
  readonly pieces: readonly RoutedPiece[];
}

export interface ChainWish {
  readonly via?: readonly LonLat[];
  readonly profile: SearchProfile;
  readonly brush?: CorridorBrush | null;
  /** Each piece may go up or down as the ground does. */
  readonly isFree?: boolean;
}

const radiiOf = ({ pts, radius }: CorridorBrush): readonly number[] =>
  typeof radius === 'number' ? pts.map(() => radius) : radius;

export interface TerrainSearch {
  /** Null where no way leads. `left` is called when the search had to leave the paint. */
  chain(
    desk: LegDesk,
    from: LonLat,
    to: LonLat,
    wish: ChainWish,
    left?: () => void,
  ): Promise<RoutedChain | null>;
}

export function createTerrainSearch(
  terrain: RouteTerrainStore,
  router: Pick<RouteClient, 'route'>,
): TerrainSearch {
  /** Throws in words for the person. */
  async function search(
    desk: LegDesk,
    a: LonLat,
    b: LonLat,
    profile: SearchProfile,
    brush: CorridorBrush | null,
    left?: () => void,
  ): Promise<LonLat[] | null> {
    desk.alive();
    const radii = brush && radiiOf(brush);
    const points = [a, b, ...(brush?.pts ?? [])];
    await terrain.ensure(points);
    desk.alive();
    const share = MARGIN.share * metresApart(a, b);
    const widest = (radii ?? []).reduce((most, radius) => Math.max(most, radius), 0);
    const marginM = Math.max(MARGIN.leastM, Math.min(MARGIN.mostM, share)) + widest;

    for (const isCoarse of [false, true]) {
      const plan = await terrain.plan(points, marginM, isCoarse);
      desk.alive();
      const world = ([lon, lat]: LonLat) => plan.toWorld(lon, lat);
      const job: RouteSearchJob = {
        ...plan.job,
        a: world(a),
        b: world(b),
        line: brush?.pts.map(world) ?? null,
        radii,
        ...(brush?.avoid && {
          avoid: {
            lines: brush.avoid.lines.map((line) => line.map(world)),
            r: VAR.AVOID_R_M,
            k: VAR.AVOID_K,
            free: brush.avoid.free.map(([at, radius]) => [...world(at), radius] as const),
          },
        }),
        prof: profile,
        risk: STEEP_RISK,
        maxExpand: MOST_NODES,
      };
      const answer = await desk.wait(router.route(job, terrain.sources(plan)));
      if ('nofine' in answer && !isCoarse) continue;
      if ('error' in answer) throw new Error(answer.error);
      if (!('pts' in answer)) return null;
      desk.reading?.terrain.add(terrainWords(answer));
      if (!answer.pts) return null;
      if (answer.t.retry) left?.();
      const { pts } = answer;
      return Array.from({ length: pts.length / 2 }, (_, i) =>
        plan.toGeo(pts[2 * i], pts[2 * i + 1]),
      );
    }
    return null;
  }

  return {
    async chain(desk, from, to, { via = [], profile, brush = null, isFree = true }, left) {
      const coords: LonLat[] = [];
      const pieces: RoutedPiece[] = [];
      const stops = [from, ...via, to];
      for (let viaIndex = 0; viaIndex + 1 < stops.length; viaIndex++) {
        const [p, q] = [stops[viaIndex], stops[viaIndex + 1]];
        if (metresApart(p, q) < 1) {
          if (!coords.length) coords.push(p);
          continue;
        }
        const isDown = terrain.heightAt(...q) < terrain.heightAt(...p);
        const own = isFree && via.length ? (isDown ? 'ski' : 'skin') : profile;
        const part = await search(desk, p, q, own, brush, left);
        if (!part || part.length < 2) return null;
        const c0 = Math.max(0, coords.length - 1);
        // The lattice's points lie a little beside those that were asked for.
        coords.push(...(coords.length ? [] : [p]), ...part.slice(1, -1), q);
        pieces.push({ c0, c1: coords.length - 1, profile: own, viaIndex });
      }
      return coords.length > 1 ? { coords, pieces } : null;
    },
  };
}

function terrainWords({ res, src }: Extract<RouteSearchAnswer, { pts: unknown }>): string {
  if (!res) return 'none';
  return src ? `${src} source, ${res} grid` : `${res} grid`;
}
