// The older catalogue of tours, for the ranges and parts of ranges that the tours' network does not reach.
import { rankOf, signed } from '../../bulletins/danger/level-here.ts';
import { asText, isNumber, isRecord, listOf } from '../../core/foreign-json.ts';
import { joined } from '../../core/joined.ts';
import { t } from '../../core/language/i18n.ts';
import { graphCovers } from '../../extras/graph/graph-files.ts';
import type { TourFeature } from '../../extras/lines/line-feature.ts';
import { decodeTour, type TourRecord } from '../../extras/lines/line-tile.ts';
import { dayLine } from '../../finder/core/day-texts.ts';
import { tourTitle } from '../../finder/core/texts.ts';
import { type DangerNow, type TourDayRecord, withDanger } from '../../finder/core/tour-day.ts';
import type { RegionId } from '../../geo/regions.ts';
import type { SearchTourRow } from '../../places/search/tour-rows.ts';

/** A bit of `flags`. */
const TRAVERSE = 1;

/** From its table, whose columns are named. Rows without a place can't be opened. */
export function olderTourRows(table: unknown, region: RegionId): SearchTourRow[] {
  const { fields, items } = isRecord(table) ? table : {};
  const columns = listOf(fields);
  const [name, terms, id, tile, lon, lat, flags, from, to] = [
    'name',
    'terms',
    'id',
    'tile',
    'lon',
    'lat',
    'flags',
    'from',
    'to',
  ].map((column) => columns.indexOf(column));
  const rows: SearchTourRow[] = [];
  for (const item of listOf(items)) {
    const cells = listOf(item);
    const [x, y] = [cells[lon], cells[lat]];
    if (!isNumber(x) || !isNumber(y)) continue;
    const ends = { from: asText(cells[from]), to: asText(cells[to]) };
    // Written in one go, as the search keeps it: there are tens of thousands.
    rows.push({
      kind: 'tour',
      id: asText(cells[id]),
      terms: asText(cells[terms]),
      tile: asText(cells[tile]),
      from: ends.from,
      to: ends.to,
      name: asText(cells[name]) || tourTitle(ends),
      lon: x,
      lat: y,
      region,
      traverse: (Number(cells[flags]) & TRAVERSE) > 0,
    });
  }
  return rows;
}

/** Those that start outside all of the networks. One that doesn't tell its extent may hold them all. */
export const beyondNetworks = (
  rows: readonly SearchTourRow[],
  networks: readonly { readonly bbox?: unknown }[],
): readonly SearchTourRow[] =>
  networks.every(({ bbox }) => bbox)
    ? rows.filter(({ lon, lat }) => !networks.some(({ bbox }) => graphCovers(bbox, lon, lat)))
    : [];

/** `now`: the highest danger around the tour. A ranking by a bulletin knows how high the tour leads, and its row does not. */
export function olderTourDay(record: TourDayRecord, now: DangerNow, date: string): string {
  const { level } = now;
  const told = withDanger(
    record,
    record.src === 'bulletin' ? { ...now, level: 0, atLeast: 0 } : now,
  );
  return joined(
    dayLine(told, date, level),
    level > 0 &&
      rankOf(now) > rankOf({ level: told.l ?? 0, sub: told.sub }) &&
      t('up to level {n} in the region', { n: signed(now) }),
  );
}

/** Out of its tile; null for a tour that the tile lacks. */
export function tourInTile(tile: unknown, id: string | undefined): TourFeature | null {
  const runs = listOf(isRecord(tile) ? tile.runs : null) as readonly TourRecord[];
  const run = runs.find((each) => String(each?.id) === id);
  return run ? decodeTour(run) : null;
}
