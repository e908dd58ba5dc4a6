// Aerial pictures, and winter ones while they are on.
import { key, type Tile, u2lon, v2lat } from '../../../geo/mercator.ts';
import type { GeoBox } from '../../../geo/rectangles.ts';
import { tileUrl } from '../../../merc/pictures/tile-file.ts';
import { cellBox, tilesIn, tilesNear } from '../area/pieces.ts';
import type { PlanDraft } from './plan-draft.ts';

const COARSEST = 10;
const FINEST = 16;
/** Of whole cells: the map draws a cell's pictures up to its edges. */
const CELL_LEVELS = [11, 12, 13];
/** Of a degree: a tile that only touches a cell's east or south edge isn't its own. */
const EDGE = 1e-9;
const WORLD: GeoBox = [-180, -90, 180, 90];

/** Metres beyond the radius. */
function reachM(z: number): number {
  if (z <= 13) return 3000;
  return z === 14 ? 1000 : 0;
}

export function planPictures({ roots, area, nearCells, add }: PlanDraft): void {
  const { bing, winter } = roots;
  if (!bing && !winter?.url) return;
  const tiles = new Map<string, Tile>();
  const ofCells = nearCells.flatMap((cell) => {
    const [west, south, east, north] = cellBox(cell);
    const inside: GeoBox = [west, south + EDGE, east - EDGE, north];
    return CELL_LEVELS.flatMap((z) => tilesIn(inside, z));
  });
  for (const tile of [...tilesNear(area, COARSEST, FINEST, reachM), ...ofCells]) {
    tiles.set(key(...tile), tile);
  }

  if (bing) {
    const source = { id: 'aerial', url: bing, addressing: 'quadkey' } as const;
    for (const tile of tiles.values()) add(tileUrl(source, ...tile), 'picture');
  }
  if (!winter?.url) return;
  const { url, index, bbox = WORLD, minZoom = COARSEST, maxZoom = FINEST } = winter;
  if (index) add(index, 'index');
  for (const tile of tiles.values()) {
    const isServed = tile[0] >= minZoom && tile[0] <= maxZoom && isCentreIn(tile, bbox);
    if (isServed) add(tileUrl({ id: 'winter', url }, ...tile), 'picture');
  }
}

function isCentreIn([z, x, y]: Tile, [west, south, east, north]: GeoBox): boolean {
  const lon = u2lon((x + 0.5) / 2 ** z);
  const lat = v2lat((y + 0.5) / 2 ** z);
  return lon >= west && lon <= east && lat >= south && lat <= north;
}
