// Mapped ski tours: those of a day, or those of several.
import { t } from '../../core/language/i18n.ts';
import {
  type IndexFile,
  OUTSIDE,
  type TileAddresses,
  type TileIndex,
} from '../files/tile-files.ts';
import type { TourFeature } from './line-feature.ts';
import type { LineLayerApi } from './line-layer-api.ts';
import { LineOverlay } from './line-overlay.ts';
import { type LineStyle, TOUR_STYLE } from './line-style.ts';
import { decodeTour, type LineTile, type TourRecord } from './line-tile.ts';

export interface TourLayerOptions extends Partial<TileAddresses> {
  readonly api: LineLayerApi;
  /** Only the tours of several days; else only the others. */
  readonly set?: 'traverses';
}

/** Of the tours that a range's index lists apart: those of several days, and those that are not to be shown. */
export const idsIn = (meta: IndexFile, list: 'traverses' | 'denied'): ReadonlySet<unknown> => {
  const { ids } = (meta[list] ?? {}) as { ids?: unknown };
  return new Set(Array.isArray(ids) ? ids : []);
};

export class TourLayer extends LineOverlay<TourFeature> {
  readonly set: TourLayerOptions['set'];
  readonly #includeFallback: TileAddresses['includeFallback'];

  constructor({ api, set, ...addresses }: TourLayerOptions) {
    const label = set ?? 'ski tours';
    super({ kind: 'tours', extra: set, label, width: 2.6, api, ...addresses });
    this.set = set;
    this.#includeFallback = addresses.includeFallback;
  }

  override decodeTile(json: unknown, key: string, index: TileIndex): readonly TourFeature[] {
    const { runs = [] } = json as LineTile;
    const isOutside = key.startsWith(OUTSIDE);
    const meta = (isOutside && index.outside) || index.meta;
    const [traverses, denied] = [idsIn(meta, 'traverses'), idsIn(meta, 'denied')];
    const isWanted = ({ id }: TourRecord) =>
      traverses.has(id) === (this.set === 'traverses') && !denied.has(id);
    const tours = runs.filter(isWanted).flatMap((run) => decodeTour(run) ?? []);
    const isFilledIn = ({ lon, lat }: TourFeature) =>
      this.#includeFallback?.(index.meta, lon[0] as number, lat[0] as number);
    return isOutside ? tours.filter(isFilledIn) : tours;
  }

  override styleOf(): LineStyle {
    return TOUR_STYLE;
  }

  override labelOf(): string {
    return t(this.set ? 'Ski traverse' : 'Ski tour route');
  }

  /** The whole course in degrees, as fine as any loaded tile has it. Null for none there. */
  tourLine(index: number): { lon: number[]; lat: number[] } | null {
    const drawn = this.feats[index];
    if (!drawn) return null;
    let finest = drawn;
    for (const tile of this.files.tiles.values()) {
      const copy = tile.find(({ id }) => id === drawn.id);
      if (copy && copy.lon.length > finest.lon.length) finest = copy;
    }
    return { lon: [...finest.lon], lat: [...finest.lat] };
  }
}
