// Finds the line of a tour that only the older catalogue knows: its tiles name tours by number.
import { isRecord, listOf } from '../../core/foreign-json.ts';
import { addressOf } from '../../core/published.ts';
import type { TourRecord } from '../../extras/lines/line-tile.ts';
import { idsIn } from '../../extras/lines/tour-layer.ts';
import type { FinderTour } from '../../finder/core/finder-tour.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { tileBox, tileKey } from '../../geo/overlay-tiles.ts';
import type { RegionId } from '../../geo/regions.ts';

/** A crowded tile is split, and its parts stand in the index under their own keys. */
export function runTileOf(tiles: readonly string[], [lon, lat]: LonLat): string | null {
  const whole = tileKey(lon, lat);
  if (tiles.includes(whole)) return whole;
  const holds = (key: string) => {
    const [west, south, east, north] = tileBox(key) ?? [0, 0, 0, 0];
    return lon >= west && lon < east && lat >= south && lat < north;
  };
  return tiles.find((key) => key.startsWith(`${whole}-`) && holds(key)) ?? null;
}

export interface RankedRun {
  readonly run: TourRecord;
  readonly region: RegionId;
  readonly tile: string;
}

/** Null for a tour whose line is nowhere, or known to be wrong. Rejects when a file cannot be read. */
export async function rankedRun(
  { id, r, lon, lat }: Pick<FinderTour, 'id' | 'r' | 'lon' | 'lat'>,
  /** Null for a file that is not there. */
  read: (url: string) => Promise<unknown>,
): Promise<RankedRun | null> {
  const region = r === 'p' ? 'pyrenees' : 'alps';
  const found = await read(addressOf('overlay', 'tours', region, 'index'));
  const index = isRecord(found) ? found : {};
  if (idsIn(index, 'denied').has(id)) return null;
  const tiles = isRecord(index.tiles) ? Object.keys(index.tiles) : [];
  const tile = runTileOf(tiles, [lon, lat]);
  if (!tile) return null;
  const file = await read(addressOf('overlay', 'tours', region, tile));
  const runs = isRecord(file) ? (listOf(file.runs) as readonly TourRecord[]) : [];
  const run = runs.find((each) => each?.id === id);
  return run && (run.line?.length ?? 0) >= 4 ? { run, region, tile } : null;
}
