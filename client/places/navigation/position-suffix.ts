// Where a place lies, in a few letters at the end of its address: what tells it from its namesakes.
import { OV_REGIONS } from '../../geo/overview-geo.ts';
import type { PlaceRow } from '../../map/ports/places.ts';

export type Point = Pick<PlaceRow, 'lat' | 'lon'>;

interface Grid {
  readonly cellsPerDegree: number;
  /** From one row of cells to the next. */
  readonly factor: number;
  /** Of the suffix. */
  readonly length: number;
}

const COARSE: Grid = { cellsPerDegree: 100, factor: 36_007, length: 4 };
/** Cells of about 11 m. */
const FINE: Grid = { cellsPerDegree: 10_000, factor: 3_600_007, length: 6 };

function hash({ lat, lon }: Point, { cellsPerDegree, factor, length }: Grid): string {
  const row = Math.round((lat + 90) * cellsPerDegree);
  const column = Math.round((lon + 180) * cellsPerDegree);
  return ((row * factor + column) % 36 ** length).toString(36).padStart(length, '0');
}

/** Of a cell of 0.01°. */
export const coordHash = (place: Point): string => hash(place, COARSE);
export const coordHashFine = (place: Point): string => hash(place, FINE);

export const isFine = (suffix: string | null): boolean => suffix?.length === FINE.length;

export const answers = (place: Point, suffix: string): boolean =>
  suffix === (isFine(suffix) ? coordHashFine(place) : coordHash(place));

/** The few cells of the ranges that share a fine suffix. */
export function pointsOf(suffix: string): Point[] {
  const { cellsPerDegree, factor, length } = FINE;
  const count = 36 ** length;
  const value = Number.parseInt(suffix, 36);
  return Object.values(OV_REGIONS).flatMap(({ area: [west, south, east, north], has }) => {
    const points: Point[] = [];
    const lastRow = Math.round((north + 90) * cellsPerDegree);
    for (let row = Math.round((south + 90) * cellsPerDegree); row <= lastRow; row++) {
      const column = (((value - row * factor) % count) + count) % count;
      const lon = column / cellsPerDegree - 180;
      if (lon < west || lon > east || !has(lon)) continue;
      points.push({ lat: row / cellsPerDegree - 90, lon });
    }
    return points;
  });
}
