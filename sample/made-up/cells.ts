// The cells that a larger world has beside the sample's own. Nobody draws their rasters: each looks like a cell of
// the sample, whose files answer for its own.
import { cellId, cellSW } from '../../client/geo/frame.ts';
import type { LonLat } from '../../client/geo/lon-lat.ts';
import type { GeoBox } from '../../client/geo/rectangles.ts';
import { regionOfLon } from '../../client/geo/regions.ts';
import { crestKm } from '../snow/storms.ts';
import type { Size } from './size.ts';

/** Tenths of a degree around both ranges. */
const [WEST, SOUTH, EAST, NORTH] = [-24, 417, 169, 488];
const NAME_LENGTH = cellId(0, 0).length;

let last: { readonly cells: Size['cells']; readonly found: readonly string[] } | undefined;

export function madeCells({ cells }: Size): readonly string[] {
  if (cells.alps + cells.pyrenees === 0) return [];
  if (last?.cells.alps === cells.alps && last.cells.pyrenees === cells.pyrenees) return last.found;
  const near: { cell: string; lon: number; km: number }[] = [];
  for (let column = WEST; column < EAST; column++) {
    for (let row = SOUTH; row < NORTH; row++) {
      const [lon, lat] = [column / 10 + 0.05, row / 10 + 0.05];
      near.push({ cell: cellId(column, row), lon, km: Math.abs(crestKm([lon, lat])) });
    }
  }
  near.sort((a, b) => a.km - b.km);
  const found = (['alps', 'pyrenees'] as const).flatMap((range) =>
    near
      .filter(({ lon }) => regionOfLon(lon) === range)
      .slice(0, cells[range])
      .map(({ cell }) => cell),
  );
  last = { cells, found };
  return found;
}

/** Cells without odd cases. They repeat side by side, so that most neighbours fit each other. */
const PATTERN = { column: 110, row: 469, columns: 3, rows: 2 };

const wrapped = (value: number, from: number, count: number) =>
  from + ((((value - from) % count) + count) % count);

/** The cell of the sample that a made-up one looks like. */
export function lookOf(cell: string): string {
  const [column, row] = cellSW(cell).map((degrees) => Math.round(10 * degrees));
  return cellId(
    wrapped(column, PATTERN.column, PATTERN.columns),
    wrapped(row, PATTERN.row, PATTERN.rows),
  );
}

/** Every cell of the sample that made-up ones look like, if there are any. */
export const looksOf = (size: Size): string[] => [...new Set(madeCells(size).map(lookOf))].sort();

/** Files by a cell, or by a part of one, and those that lists name for made-up cells. */
export function withMadeCells<File extends { readonly key: string }>(
  files: readonly File[],
  size: Size,
): File[] {
  const known = new Set(files.map(({ key }) => key));
  const byCell = new Map<string, File[]>();
  for (const file of files) {
    const cell = file.key.slice(0, NAME_LENGTH);
    byCell.set(cell, [...(byCell.get(cell) ?? []), file]);
  }
  const made = madeCells(size).flatMap((cell) =>
    (byCell.get(lookOf(cell)) ?? []).map((file) => ({
      ...file,
      key: cell + file.key.slice(NAME_LENGTH),
    })),
  );
  return [...files, ...made.filter(({ key }) => !known.has(key))];
}

/** The part of the Alps that has a list of places and a network of tours of its own. */
export const DENSE_BOX: GeoBox = [10, 46.5, 13, 48];

export function isDense([lon, lat]: LonLat): boolean {
  const [west, south, east, north] = DENSE_BOX;
  return lon >= west && lon < east && lat >= south && lat < north;
}
