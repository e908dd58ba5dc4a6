// The day's danger of all regions as one small texture, which colours the avalanche layer.
import type { AvalancheDayFile } from '../day-file.ts';
import { FLAG } from '../inputs-row.ts';
import { regionRows } from './bulletin-inputs.ts';

export interface TableSummary {
  /** Regions with a row. */
  readonly rated: number;
  /** All flags of the rows written. */
  readonly flags: number;
  /** Ids of the services, and "estimate". */
  readonly srcs: ReadonlySet<string>;
  /** Regions with our own estimate; absent for none. */
  readonly estimated?: number;
}

export interface BulletinTable {
  /**
   * A texture as wide as `ids` and as high as the most rows of a region, of `dl`, `ce`, `aspMask`, `flags`. A
   * region's first row is its riskiest, and a level of 0 ends them.
   */
  readonly table: Float32Array<ArrayBuffer>;
  readonly summary: TableSummary;
}

export interface TableOptions {
  readonly period?: string | null;
  /** A region's own treeline in metres. */
  regionTl?(regionId: string): number | null | undefined;
}

/** `ids` are the regions by number, with nothing at 0. */
export function bulletinTable(
  daily: AvalancheDayFile | null | undefined,
  ids: readonly (string | null)[],
  { period, regionTl }: TableOptions = {},
): BulletinTable {
  const regions = ids.map((id) =>
    id ? regionRows(daily, id, { period, regionTl: regionTl?.(id) }) : [],
  );
  const height = Math.max(1, ...regions.map((rows) => rows.length));
  const table = new Float32Array(height * ids.length * 4);
  const srcs = new Set<string>();
  let rated = 0;
  let flags = 0;
  let estimated = 0;
  regions.forEach((rows, column) => {
    rows.forEach((row, line) => {
      table.set([row.dl, row.ce, row.aspMask, row.flags], (line * ids.length + column) * 4);
      flags |= row.flags;
      srcs.add(row.src);
    });
    if (rows.length) rated++;
    if (rows.length && rows[0].flags & FLAG.ESTIMATED) estimated++;
  });
  return { table, summary: { rated, flags, srcs, ...(estimated && { estimated }) } };
}
