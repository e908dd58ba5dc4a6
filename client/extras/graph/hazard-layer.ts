// Outlines of the hazards that a tour crosses. They are drawn for as long as that tour is.
import { t } from '../../core/language/i18n.ts';
import { fetchVec } from '../../core/net/downloads.ts';
import { parseKey, tileBounds } from '../../geo/mercator.ts';
import type { GeoBox } from '../../geo/rectangles.ts';
import { type RegionId, regionOfLon } from '../../geo/regions.ts';
import type { TileIndex } from '../files/tile-files.ts';
import type { LineLayerApi } from '../lines/line-layer-api.ts';
import { LineOverlay } from '../lines/line-overlay.ts';
import type { LineStyle } from '../lines/line-style.ts';
import { graphFile } from './graph-files.ts';
import { decodeHazards, type HazardOutline, tilesCovering } from './hazard-files.ts';
import { CORE_PX } from './ribbon-style.ts';
import { sharing } from './shared-reads.ts';

const STYLE: LineStyle = { color: 0xf97316, wmul: 1, dash: true };

interface OpenTour {
  readonly box: GeoBox;
  /** Null for all that reach the box. */
  readonly ids: ReadonlySet<string> | null;
  readonly index: TileIndex;
}

export class HazardLayer extends LineOverlay<HazardOutline> {
  #tour: OpenTour | null = null;

  constructor(api: LineLayerApi) {
    super({
      kind: 'hazards',
      extra: 'tours',
      label: 'hazards on this tour',
      width: CORE_PX,
      api: { read: sharing(fetchVec), ...api },
      tileUrl: (region, key) => graphFile(region, `hazards/${key}`),
    });
  }

  /** In place of those shown before, which stay until then. `ids`: the hazards that the tour's line crosses. */
  showHazardsFor(box: GeoBox, ids?: readonly (string | number)[]): void {
    const boxes = new Map(
      tilesCovering(box).map((key): [string, GeoBox] => {
        const { w, s, e, n } = tileBounds(...parseKey(key));
        return [key, [w, s, e, n]];
      }),
    );
    this.#tour = { box, ids: ids ? new Set(ids.map(String)) : null, index: { meta: {}, boxes } };
    this.files.relocate(); // its tiles hold the outlines of the tour before
    this.setOn(true);
    this.restyle();
  }

  hideHazards(): void {
    this.#tour = null;
    this.setOn(false);
    this.relocate();
  }

  /** None in another range: the tour may still be open when its own one is back. */
  override async loadIndex(region: RegionId): Promise<TileIndex | null> {
    const tour = this.#tour;
    return tour && regionOfLon(tour.box[0]) === region ? tour.index : null;
  }

  /** All of the tour's, wherever the map looks. */
  override wantedTiles({ boxes }: TileIndex): string[] {
    return [...boxes.keys()];
  }

  override decodeTile(json: unknown): readonly HazardOutline[] {
    if (!this.#tour) return [];
    const { box, ids } = this.#tour;
    return decodeHazards(json, box).filter(({ hid }) => !ids || ids.has(hid));
  }

  override styleOf(): LineStyle {
    return STYLE;
  }

  override labelOf(): string {
    return t('Extra caution section');
  }
}
