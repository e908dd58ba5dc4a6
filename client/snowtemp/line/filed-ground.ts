// The ground along a line as its files have it. The map draws it the coarser the farther away one looks from, and
// would tell the same line other slopes each time.
import type { Clock } from '../../core/runtime.ts';
import { METRES_PER_DEGREE, metresPerLon } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { densify } from '../../route/line/densify.ts';
import type { RouteTerrainStore } from '../../route/terrain/route-terrain.ts';
import type { Ground } from './plan.ts';

/** What is drawn answers when the files take longer. */
const PATIENCE_MS = 4000;
/** Metres between the places that a line is read at. */
const STEP_M = 25;
/** A longer line would read more files than can be held: it has the drawn ground. */
const MOST_PLACES = 2400;
/**
 * From one place in so many the ground around is read, as many metres away. A horizon reaches farther, where the drawn
 * ground is fine enough.
 */
const AROUND_EVERY = 8;
const AROUND_M = 4000;
const BEARINGS = Array.from({ length: 8 }, (_, i) => (i * Math.PI) / 4);

const around = ([lon, lat]: LonLat): LonLat[] =>
  BEARINGS.map((bearing) => [
    lon + (AROUND_M * Math.sin(bearing)) / metresPerLon(lat),
    lat + (AROUND_M * Math.cos(bearing)) / METRES_PER_DEGREE,
  ]);

export function createFiledGround(
  terrain: Pick<
    RouteTerrainStore,
    'aspectAt' | 'ensure' | 'ensureUnder' | 'forget' | 'heightAt' | 'slopeAt'
  >,
  drawn: Ground,
  clock: Pick<Clock, 'after'>,
): Ground {
  let isLoading = false;
  let hasMore = false;
  /** Once is enough: on a slow line the next read may be late again. */
  let wasLate = false;

  const orDrawn =
    (what: 'aspectAt' | 'heightAt' | 'slopeAt') =>
    (lon: number, lat: number): number => {
      const filed = terrain[what](lon, lat);
      return Number.isNaN(filed) ? (drawn[what]?.(lon, lat) ?? filed) : filed;
    };

  return {
    heightAt: orDrawn('heightAt'),
    slopeAt: orDrawn('slopeAt'),
    aspectAt: orDrawn('aspectAt'),

    async load(segments) {
      const lines = segments.map(({ lon, lat }) => densify(lon, lat, STEP_M));
      const places = lines.flatMap(({ lon, lat }) =>
        Array.from(lon, (each, i): LonLat => [each, lat[i]!]),
      );
      hasMore = false;
      if (places.length > MOST_PLACES) return;
      let isLate = false;
      isLoading = true;
      const loaded = Promise.all([
        terrain.ensureUnder(lines),
        terrain.ensure([], places.filter((_, i) => i % AROUND_EVERY === 0).flatMap(around)),
      ]).then(() => {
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
