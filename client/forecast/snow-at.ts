// The snow at a place on any day, whatever the map shows: read quietly, and through the caches that the map
// itself draws from.
import { median } from '../core/quantile.ts';
import { cellEdges, cellOf } from '../geo/frame.ts';
import type { LonLat } from '../geo/lon-lat.ts';
import { pairRow } from './calendar.ts';
import { fieldAtUV } from './field-at.ts';
import type { Forecast } from './forecast.ts';
import { type DayRow, FINE, type FieldEntry } from './records.ts';
import type { ForecastState } from './state.ts';

/** A failed read is not tried again for so long, and shown as still reading. */
export const ANSWER_RETRY_MS = 15_000;
/** That listed files are missing is an answer for so long: they may be on their way to the server. */
export const MISSING_MS = 60_000;

const SILENT = { silent: true };
/** So many of several places must have a depth for a day to have one. */
const LEAST_SHARE = 0.25;

type CellReads = Pick<Forecast, 'loadIndex' | 'loadField'>;

export interface CellSnow {
  /** Whether the day has any files: the calendar may list a day whose files are gone. */
  readonly isPublished: boolean;
  /** Null where no product of the day has the cell. */
  readonly field: FieldEntry | null;
  /** There is none, or maybe not the best, since files are missing which may soon be there. */
  readonly isMissing: boolean;
  /** Why better snow than this could not be read. */
  readonly failure?: unknown;
}

/** The preferred product's when it has the cell, else the other's. Rejects when only a failed read may have it. */
export async function readCell(
  { loadIndex, loadField }: CellReads,
  { fine, coarse }: Pick<DayRow, 'fine' | 'coarse'>,
  cell: string,
  preferred = FINE,
): Promise<CellSnow> {
  let isPublished = false;
  let isMissing = false;
  /** Of the list of corrected snow, while the plain one stands in. */
  let unread: unknown;
  /** Of a read that may soon succeed. */
  let failure: unknown;
  const unlessLost = <Read>(reading: Promise<Read>): Promise<Read | null> =>
    reading.catch((error: { status?: number }) => {
      if (error.status === 404) isMissing = true;
      else failure = error;
      return null;
    });
  for (const entry of preferred === FINE ? [fine, coarse] : [coarse, fine]) {
    const index = await unlessLost(loadIndex(entry, SILENT));
    if (!index) continue;
    isPublished = true;
    unread ??= index.unread;
    const field = index.cellSet?.has(cell)
      ? await unlessLost(loadField(index, cell, SILENT))
      : null;
    if (field) {
      failure ??= unread;
      return { isPublished, field, isMissing: failure !== undefined, failure };
    }
  }
  if (failure !== undefined) throw failure;
  return { isPublished, field: null, isMissing: isMissing || unread !== undefined };
}

/** On each day: NaN where the forecast gives none, and undefined where it could not be read. */
export type Depths = readonly (number | undefined)[];

/** Metres. The other product's depth is taken rather than none. */
async function spotDepths(
  reads: CellReads,
  rows: readonly (DayRow | undefined)[],
  [lon, lat]: LonLat,
): Promise<Depths> {
  const cell = cellOf(lon, lat);
  const fields: (FieldEntry | null | undefined)[] = [];
  for (const row of rows) {
    const lost = () => ({ field: undefined });
    const snow = row?.any ? await readCell(reads, row, cell).catch(lost) : { field: null };
    fields.push(snow.field);
  }
  // Without a network, some days may only be there with the stations' corrections, and others without: most win.
  const known = fields.filter((field) => field != null);
  const isCorrected = known.filter((field) => field.isCorrected).length > known.length / 2;
  const { w, e, s, n } = cellEdges(cell);
  return fields.map((field) => {
    if (field === undefined) return undefined;
    return field?.isCorrected === isCorrected
      ? fieldAtUV(field, (lon - w) / (e - w), (n - lat) / (n - s))
      : Number.NaN;
  });
}

/**
 * Stations correct a day some hours after it is published. Until then the whole series is the plain forecast: from
 * one to the other, the snow would seem to grow or melt overnight.
 */
function rowsOf(all: readonly DayRow[], days: readonly string[]): (DayRow | undefined)[] {
  const rows = days.map((iso) => all.find(({ date }) => date === iso));
  const plain = rows.find((row) => row?.fine && !row.fine.root);
  return plain ? rows.map((row) => pairRow(row, plain)) : rows;
}

/** Centimetres on each day, in the middle of all places. */
export async function depthSeries(
  forecast: CellReads & { readonly S: Pick<ForecastState, 'rows'> },
  places: readonly LonLat[],
  days: readonly string[],
): Promise<Depths> {
  const rows = rowsOf(forecast.S.rows, days);
  const series = await Promise.all(places.map((place) => spotDepths(forecast, rows, place)));
  return rows.map((_, day) => {
    const depths = series.map((each) => each[day]);
    const known = depths.filter((metres) => metres !== undefined && Number.isFinite(metres));
    const isEnough = known.length >= Math.max(1, LEAST_SHARE * places.length);
    if (isEnough) return 100 * median(known as number[]);
    return depths.includes(undefined) ? undefined : Number.NaN;
  });
}
