// What a day's overview folder holds, as published.
import type { FieldStats } from '../core/raster/nq1.ts';
import type { GeoBox } from '../geo/rectangles.ts';
import type { RegionId } from '../geo/regions.ts';

export interface PictureFile {
  readonly file: string;
  readonly bytes?: number;
}

/** The whole range in one picture. */
export interface RangePicture extends PictureFile {
  /** The picture reaches from edge to edge of it. Degrees. */
  readonly bounds: GeoBox;
  readonly texel_m?: number;
  readonly stats?: FieldStats;
  /** Sharper pictures, one for each node of the relief. */
  readonly l1?: { readonly nodes?: Readonly<Record<string, PictureFile>> };
  /** The same day in whole centimetres. */
  readonly precise?: PictureFile;
}

export interface OverviewDayIndex {
  readonly date: string;
  readonly encoding?: { readonly dmax_m?: number };
  readonly regions: Partial<Record<RegionId, RangePicture>>;
}

/** Metres that the greatest code of a picture stands for. */
export const dmaxOf = ({ encoding }: OverviewDayIndex): number => encoding?.dmax_m ?? 8;

/** The folder of an index file, with its slash. */
export const folderOf = (url: string): string => url.slice(0, url.lastIndexOf('/') + 1);

export const sameBounds = (a: GeoBox, b: GeoBox): boolean => a.every((deg, i) => deg === b[i]);
