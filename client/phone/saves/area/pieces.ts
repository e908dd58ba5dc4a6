// The pieces of the published files that lie near an area: cells of a tenth of a degree with their quarters,
// blocks of cells, and tiles of the map's pyramid.
import { cellId, cellSW } from '../../../geo/frame.ts';
import { childrenOf, lat2v, lon2u, type Tile, tileBounds } from '../../../geo/mercator.ts';
import type { GeoBox } from '../../../geo/rectangles.ts';
import { quartersOf } from '../../../ground/cells/terrain-release.ts';
import type { OfflineArea } from './area.ts';

const QUARTER_DEG = 0.05;

/** Column and row in tenths of a degree. */
function colRow(cell: string): [column: number, row: number] {
  const [lon, lat] = cellSW(cell);
  return [Math.round(10 * lon), Math.round(10 * lat)];
}

export function cellBox(cell: string): GeoBox {
  const [column, row] = colRow(cell);
  return [column / 10, row / 10, (column + 1) / 10, (row + 1) / 10];
}

/** Column by column from the west, each from the south. */
export function cellsNear(area: OfflineArea, extraM = 0): string[] {
  const [west, south, east, north] = area.bboxPlus(extraM).map((deg) => Math.floor(10 * deg));
  const cells: string[] = [];
  for (let column = west; column <= east; column++) {
    for (let row = south; row <= north; row++) cells.push(cellId(column, row));
  }
  return cells.filter((cell) => area.near(...cellBox(cell), extraM));
}

function quarterBox(quarter: string): GeoBox {
  const [column, row] = colRow(quarter.slice(0, -3));
  const k = Number(quarter.at(-1));
  const west = column / 10 + (k % 2) * QUARTER_DEG;
  const south = row / 10 + (k < 2 ? QUARTER_DEG : 0);
  return [west, south, west + QUARTER_DEG, south + QUARTER_DEG];
}

export function quartersNear(area: OfflineArea, cells: readonly string[]): string[] {
  return cells.flatMap(quartersOf).filter((quarter) => area.near(...quarterBox(quarter)));
}

/** Blocks of `side` by `side` cells, each under the key of its south-western one. */
export function blocksOf(cells: readonly string[], side: number): string[] {
  const floor = (index: number) => Math.floor(index / side) * side;
  return [
    ...new Set(
      cells.map((cell) => {
        const [column, row] = colRow(cell);
        return cellId(floor(column), floor(row));
      }),
    ),
  ];
}

/** Each tile, then those inside it. `extraAt` never grows with the level: what isn't near has no near part. */
export function tilesNear(
  area: OfflineArea,
  zMin: number,
  zMax: number,
  extraAt: (z: number) => number = () => 0,
): Tile[] {
  const found: Tile[] = [];
  const walk = (tile: Tile) => {
    const { w, s, e, n } = tileBounds(...tile);
    if (!area.near(w, s, e, n, extraAt(tile[0]))) return;
    found.push(tile);
    if (tile[0] < zMax) for (const child of childrenOf(...tile)) walk(child);
  };
  for (const tile of tilesIn(area.bboxPlus(extraAt(zMin)), zMin)) walk(tile);
  return found;
}

/** Column by column from the west, each from the north. */
export function tilesIn([west, south, east, north]: GeoBox, z: number): Tile[] {
  const side = 2 ** z;
  const tiles: Tile[] = [];
  for (let x = Math.floor(lon2u(west) * side); x <= Math.floor(lon2u(east) * side); x++) {
    for (let y = Math.floor(lat2v(north) * side); y <= Math.floor(lat2v(south) * side); y++) {
      tiles.push([z, x, y]);
    }
  }
  return tiles;
}
