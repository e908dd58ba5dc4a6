// Reads the ski areas of the range on the map, and finds one by what it is known by.
import type { fetchVec } from '../../core/net/downloads.ts';
import { whenOnline } from '../../core/net/netcache.ts';
import { addressOf } from '../../core/published.ts';
import type { Clock } from '../../core/runtime.ts';
import type { RegionId } from '../../geo/regions.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import { assignSlugs, slugify } from './area-slugs.ts';
import { decodeArea, distToAreaKm, type SkiArea, type SkiAreaRecord } from './ski-area.ts';

/** Nobody asks again so soon after a read that failed. */
const WAIT_MS = 30_000;
/** As far as a name may stand from its area. */
const NAME_KM = 3;

export interface AreaFileOptions {
  readonly root: string;
  readonly clock: Pick<Clock, 'ticksMs'>;
  readonly read: typeof fetchVec;
  region(): RegionId | null;
}

type NamedPlace = Pick<PlaceRow, 'name' | 'sid' | 'lon' | 'lat'>;

export interface AreaFile {
  /** Of the range on the map; none while they are not there. */
  readonly areas: readonly SkiArea[];
  /** Settles when they are there, or can't be had now. Never rejects. */
  load(): Promise<void>;
  bySlug(slug: string): SkiArea | null;
  /** Of those that share an id, the one of that name. */
  byPlace(place: NamedPlace): SkiArea | null;
}

const liftCount = ({ lifts }: SkiArea) => Object.values(lifts).reduce((sum, n) => sum + n, 0);

export function createAreaFile({ root, clock, read, region }: AreaFileOptions): AreaFile {
  const loaded = new Map<RegionId, readonly SkiArea[]>();
  const loading = new Map<RegionId, Promise<void>>();
  let restsUntilMs = Number.NEGATIVE_INFINITY;
  whenOnline(() => {
    restsUntilMs = Number.NEGATIVE_INFINITY;
  });

  const areasNow = () => loaded.get(region() as RegionId) ?? [];

  async function readAreas(id: RegionId): Promise<void> {
    try {
      const file = await read(`${root}/${addressOf('skiAreas', id)}`, 'ski areas', {
        layer: 'pistes',
      });
      const { areas = [] } = file as { readonly areas?: readonly SkiAreaRecord[] };
      loaded.set(id, assignSlugs(areas.map(decodeArea)));
    } catch (error) {
      console.warn('ski areas unavailable', error);
      restsUntilMs = clock.ticksMs() + WAIT_MS;
    }
    loading.delete(id);
  }

  return {
    get areas() {
      return areasNow();
    },

    async load() {
      const id = region();
      if (!id || loaded.has(id) || clock.ticksMs() < restsUntilMs) return;
      const under = loading.get(id) ?? readAreas(id);
      loading.set(id, under);
      await under;
    },

    bySlug: (slug) => areasNow().find((area) => area.slug === slug) ?? null,

    byPlace(place) {
      const areas = areasNow();
      const name = slugify(place.name);
      const isNear = (area: SkiArea) => distToAreaKm(area, place.lon, place.lat) < NAME_KM;
      const named = areas.find(
        (area) => slugify(area.name) === name && (area.sid === place.sid || isNear(area)),
      );
      const [largest] = areas
        .filter(({ sid }) => sid === place.sid)
        .sort((a, b) => liftCount(b) - liftCount(a));
      return named ?? largest ?? null;
    },
  };
}
