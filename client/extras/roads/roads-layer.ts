// Roads and forest tracks, or marked hiking paths. Both come in the same tiles, of which each draws its part.
import { t } from '../../core/language/i18n.ts';
import { roadCellBox } from '../../geo/overlay-tiles.ts';
import type { TileFiles } from '../files/tile-files.ts';
import type { DrawnLine } from '../lines/line-feature.ts';
import type { LineLayerApi } from '../lines/line-layer-api.ts';
import { LineOverlay } from '../lines/line-overlay.ts';
import type { LineStyle } from '../lines/line-style.ts';
import { type RoadClass, roadClassInfo } from './road-class.ts';
import { chooseWays, isPath, levelAt, wayStyle } from './road-style.ts';
import {
  decodeParkingTile,
  decodeRoadTile,
  type ParkingRecord,
  type RoadRecord,
} from './road-tile.ts';

/** Its id is that of the mapped way, after a "w". */
export interface RoadFeature extends DrawnLine, Omit<RoadRecord, 'id'> {
  readonly type: 'road';
  readonly info: RoadClass;
}

/** A tile's ways, and the car parks that came with them. */
export type RoadTile = readonly RoadFeature[] & { readonly parking: readonly ParkingRecord[] };

export interface RoadsLayerOptions {
  readonly api: LineLayerApi;
  readonly mode: 'roads' | 'paths';
  /** Of the other one, so that no tile is read twice. */
  readonly files?: RoadsLayer['files'];
}

/** They are gone before one sees more than a few valleys. */
const FADE = { d0: 15_000, d1: 23_000 };

export class RoadsLayer extends LineOverlay<RoadFeature> {
  readonly mode: RoadsLayerOptions['mode'];
  declare readonly files: TileFiles<RoadTile>;

  constructor({ api, mode, files }: RoadsLayerOptions) {
    super({
      kind: 'roads',
      label: mode === 'roads' ? 'roads' : 'hiking paths',
      extra: mode,
      width: 2,
      api: { ...api, fade: FADE },
      files,
      boxOf: roadCellBox,
    });
    this.mode = mode;
  }

  override decodeTile(json: unknown): RoadTile {
    const ways = decodeRoadTile(json).map(
      (way): RoadFeature => ({
        ...way,
        id: `w${way.id}`,
        type: 'road',
        info: roadClassInfo(way.cls),
      }),
    );
    return Object.assign(ways, { parking: decodeParkingTile(json) });
  }

  override reach(d: number): number {
    return Math.max(4500, Math.min(13_000, 1.05 * d));
  }

  /** Paths are drawn from as far as the layer is. */
  level(d: number): number {
    return this.mode === 'paths' ? 2 : levelAt(d);
  }

  override sigExtra(d: number): string {
    return String(this.level(d));
  }

  override select(ways: readonly RoadFeature[], d: number): readonly RoadFeature[] {
    const own = ways.filter(({ cls }) => isPath(cls) === (this.mode === 'paths'));
    return chooseWays(own, this.level(d));
  }

  override styleOf({ cls, restricted }: RoadFeature): LineStyle {
    return wayStyle(cls, restricted);
  }

  override labelOf({ info }: RoadFeature): string {
    return t(info.label);
  }
}
