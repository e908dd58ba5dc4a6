// Avalanche danger along the legs: searched by the route worker once a route has settled, and kept for the day.

import type { BulletinStanding } from '../../avalanche/day/shown-bulletin.ts';
import type { RouteHazards } from '../../avalanche/route/hazards.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { legStats } from '../../route/stats/leg-stats.ts';
import { isRide } from '../../route/stats/pace.ts';
import type { HazardAnswer } from '../../route/worker/protocol.ts';
import type { RouteRequest } from '../../route/worker/route-client.ts';
import { type SampledRoute, STALE } from '../legs/leg-desk.ts';
import type { DangerChecks, EditorContext } from '../rooms.ts';

/** The bulletin along a line, as `BulletinInputsRow`s: four numbers a sample. */
export interface DangerInputs {
  readonly rows: Float32Array;
  /** How many samples go by an estimate. */
  readonly estimated: number;
}

export interface DangerSource {
  /** Null while no bulletin of the day has been read, or none holds. */
  inputsAlong(lon: ArrayLike<number>, lat: ArrayLike<number>): DangerInputs | null;
  /** Another text for another issue, and for its other half of the day. */
  issueKey(): string;
  bulletinState(): BulletinStanding;
}

const SETTLED_MS = 600;
const MOST_KEPT = 64;
const BOX_SAMPLES = 200;
const MARGIN_M = 520;

interface Found {
  readonly hazards: RouteHazards;
  readonly isEstimated: boolean;
  /** Metres between the heights, where they are farthest apart. */
  readonly groundM: number;
}

export function createDangerChecks(ctx: EditorContext, source: DangerSource): DangerChecks {
  const { host, rooms, router, state, terrain } = ctx;
  const kept = new Map<string, Found>();
  let generation = 0;
  let cancelWait: (() => void) | undefined;
  let search: RouteRequest<HazardAnswer> | null = null;

  const keyOf = ({ geomSig }: SampledRoute) => `${geomSig}|${source.issueKey()}`;

  function put(leg: SampledRoute, key: string, { hazards, isEstimated, groundM }: Found): void {
    const { on, under } = hazards;
    Object.assign(leg, { hazards, avyOn: on, avyUnder: under });
    Object.assign(leg, { avyKey: key, avyEstimated: isEstimated, groundM, isUnsearched: false });
    leg.stats = legStats(leg);
  }

  function keep(key: string, found: Found): void {
    kept.set(key, found);
    const [eldest] = kept.keys();
    if (kept.size > MOST_KEPT) kept.delete(eldest);
  }

  async function scan(leg: SampledRoute, isVoid: () => boolean): Promise<Found | null> {
    const { lon, lat } = leg;
    const inputs = source.inputsAlong(lon, lat);
    if (!inputs) throw STALE;
    const step = Math.max(1, Math.floor(lon.length / BOX_SAMPLES));
    const points: LonLat[] = [];
    for (let i = 0; i < lon.length; i += step) points.push([lon[i], lat[i]]);
    points.push([lon[lon.length - 1], lat[lat.length - 1]]);
    await terrain.ensure(points);
    for (const isCoarse of [false, true]) {
      const plan = await terrain.plan(points, MARGIN_M, isCoarse);
      if (isVoid()) throw STALE;
      const world = Array.from(lon, (x, i) => plan.toWorld(x, lat[i]));
      const job = {
        ...plan.job,
        xs: Float64Array.from(world, ([x]) => x),
        zs: Float64Array.from(world, ([, z]) => z),
        rows: inputs.rows,
      };
      search = router.hazard(job, terrain.sources(plan));
      const answer = await search.promise;
      if (isVoid()) throw STALE;
      const groundM = Math.max(0, ...(plan.job.cres?.values() ?? []));
      if ('on' in answer) return { hazards: answer, isEstimated: inputs.estimated > 0, groundM };
      if (!answer.nofine) return null;
    }
    return null;
  }

  async function check(legs: readonly SampledRoute[], own: number): Promise<void> {
    const isVoid = () => own !== generation || !(state.active || state.viewing);
    let hasNews = false;
    for (const leg of legs) {
      if (isVoid()) return;
      const key = keyOf(leg);
      if (isRide(leg) || leg.lon.length < 2 || leg.avyKey === key) continue;
      try {
        const found = kept.get(key) ?? (await scan(leg, isVoid));
        if (!found) throw new Error('no terrain to search');
        keep(key, found);
        put(leg, key, found);
        hasNews = true;
      } catch (error) {
        if (error === STALE) break;
        // One leg that is too long for a search says nothing of the others.
        console.warn('the avalanche danger of a leg could not be searched', error);
        hasNews ||= !leg.isUnsearched;
        Object.assign(leg, { isUnsearched: true });
      }
    }
    if (hasNews && !isVoid()) rooms.panel.render();
  }

  function cancel(): void {
    generation++;
    cancelWait?.();
    search?.cancel(STALE);
    search = null;
  }

  return {
    cancel,
    forget: () => kept.clear(),

    run(legs) {
      cancel();
      const own = generation;
      cancelWait = host.runtime.after(SETTLED_MS, () => void check(legs, own));
    },

    recall(leg) {
      const key = keyOf(leg);
      const found = kept.get(key);
      if (found) put(leg, key, found);
    },
  };
}
