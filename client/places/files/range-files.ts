// The places of each range, read from its files once and kept as long as the page lives.
import { REGIONS, type RegionId } from '../../geo/regions.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import { mapPlaceRows, mapSkiRows, mergeSkiHutTwins } from './place-table.ts';

/** `fetchJSON`, for one. */
export type ReadFile = (url: string, label: string) => Promise<unknown>;

export interface RangeFiles {
  /** Rejects when the range's own list cannot be read. */
  fetchRegionBase(id: RegionId): Promise<readonly PlaceRow[]>;
  /** What has come so far. */
  loaded(id: RegionId): readonly PlaceRow[] | null;
  /** Every file of these places has been read. */
  isWhole(id: RegionId): boolean;
}

export function createRangeFiles(read: ReadFile): RangeFiles {
  const regionBase = new Map<RegionId, { rows: readonly PlaceRow[]; isWhole: boolean }>();
  const regionBaseP = new Map<RegionId, Promise<readonly PlaceRow[]>>();

  async function load(id: RegionId): Promise<readonly PlaceRow[]> {
    const { core, ski } = REGIONS[id].places;
    const orNull = (reading: Promise<unknown>) => reading.catch(() => null);
    const [coreFile, skiFile] = await Promise.all([
      core ? orNull(read(core, 'places')) : null,
      orNull(read(ski, 'ski areas')),
    ]);
    const isWhole = skiFile !== null && (!core || coreFile !== null);
    const known = regionBase.get(id);
    if (known && !isWhole) return known.rows;
    if (core && !coreFile) throw new Error(`${id}: ${core} did not load`);
    const own = mapPlaceRows(coreFile, id);
    const areas = mapSkiRows(skiFile, id);
    const rows = mergeSkiHutTwins(
      areas.length ? [...own.filter(({ kind }) => kind !== 'ski'), ...areas] : own,
    );
    regionBase.set(id, { rows, isWhole });
    return rows;
  }

  return {
    async fetchRegionBase(id) {
      const base = regionBase.get(id);
      if (base?.isWhole) return base.rows;
      let loading = regionBaseP.get(id);
      if (!loading) {
        loading = load(id).finally(() => regionBaseP.delete(id));
        regionBaseP.set(id, loading);
      }
      return loading;
    },
    loaded: (id) => regionBase.get(id)?.rows ?? null,
    isWhole: (id) => regionBase.get(id)?.isWhole ?? false,
  };
}
