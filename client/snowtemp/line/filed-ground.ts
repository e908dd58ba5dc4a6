// The ground along a line as its files have it. The map draws it the coarser the farther away one looks from, and
// would tell the same line other slopes each time.
import type { Clock } from '../../core/runtime.ts';
import { METRES_PER_DEGREE } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import {
  LEAST_FACING_DEG,
  slopeAspect,
  slopeStepFromRes,
} from '../../ground/readouts/slope-readout.ts';
import { densify } from '../../route/line/densify.ts';
import type { RouteTerrainStore } from '../../route/terrain/route-terrain.ts';
import { slopeGainM } from '../../shading/slope.ts';
import { CONFIG } from '../model/config.ts';
import type { Ground } from './plan.ts';

/** What is drawn answers when the files take longer. */
const PATIENCE_MS = 4000;
/** No tile is crossed unseen between two places so far apart. */
const STEP_M = 100;
/** A longer line would read more files than can be held: it has the drawn ground. */
const MOST_PLACES = 600;
const BEARINGS = Array.from({ length: 8 }, (_, i) => (i * Math.PI) / 4);

const metresEast = (lat: number) => METRES_PER_DEGREE * Math.cos((lat * Math.PI) / 180);

/** As far as the horizon is looked for. */
const around = ([lon, lat]: LonLat): LonLat[] =>
  BEARINGS.map((bearing) => [
    lon + (CONFIG.terrain.horizonRangeM * Math.sin(bearing)) / metresEast(lat),
    lat + (CONFIG.terrain.horizonRangeM * Math.cos(bearing)) / METRES_PER_DEGREE,
  ]);

export function createFiledGround(
  terrain: Pick<RouteTerrainStore, 'ensure' | 'forget' | 'heightAt' | 'resAt'>,
  drawn: Ground,
  clock: Pick<Clock, 'after'>,
): Ground {
  let isLoading = false;
  let hasMore = false;
  /** Once is enough: on a slow line the next read may be late again. */
  let wasLate = false;

  function heightAt(lon: number, lat: number): number {
    const height = terrain.heightAt(lon, lat);
    return Number.isNaN(height) ? drawn.heightAt(lon, lat) : height;
  }

  /** As the map's slope layer measures it on its finest ground. */
  function slopeOf(lon: number, lat: number) {
    const resM = terrain.resAt(lon, lat);
    const reachM = slopeStepFromRes(resM);
    if (Number.isNaN(reachM)) return null;
    const kx = metresEast(lat);
    const beside = (east: number, south: number) =>
      heightAt(lon + east / kx, lat - south / METRES_PER_DEGREE);
    return slopeAspect(beside, 0, 0, reachM, { gain: slopeGainM(resM, reachM) });
  }

  return {
    heightAt,
    slopeAt: (lon, lat) => slopeOf(lon, lat)?.slope_deg ?? drawn.slopeAt?.(lon, lat) ?? Number.NaN,
    aspectAt(lon, lat) {
      const slope = slopeOf(lon, lat);
      if (!slope) return drawn.aspectAt?.(lon, lat) ?? Number.NaN;
      return slope.slope_deg < LEAST_FACING_DEG ? Number.NaN : slope.aspect_deg;
    },

    async load(segments) {
      const places = segments.flatMap(({ lon, lat }) => {
        const line = densify(lon, lat, STEP_M);
        return Array.from(line.lon, (each, i): LonLat => [each, line.lat[i]!]);
      });
      hasMore = false;
      if (places.length > MOST_PLACES) return;
      let isLate = false;
      isLoading = true;
      const loaded = terrain.ensure(places, places.flatMap(around)).then(() => {
        isLoading = false;
        hasMore = isLate && places.some((at) => Number.isFinite(terrain.heightAt(...at)));
      });
      const patience = new Promise<void>((resolve) => {
        const cancel = clock.after(PATIENCE_MS, resolve);
        void loaded.then(cancel);
      });
      await Promise.race([loaded, patience]);
      isLate = isLoading && !wasLate;
      wasLate ||= isLoading;
    },
    hasMore: () => hasMore,
    forget() {
      if (!isLoading) terrain.forget();
    },
  };
}
